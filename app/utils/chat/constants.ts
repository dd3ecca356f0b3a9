/** Who wrote a message. */
export type MessageRole = 'user' | 'assistant' | 'system'

/** How many messages a chat's buffer keeps by itself; older ones are read from the service on request. */
export const CHAT_BUFFER_LIMIT = 40

/** What a chat is doing; none means idle. */
export type ChatActivity = 'running' | 'jobs' | 'waiting' | 'unread' | 'failed' | 'offline'

/** A finished run that left something to see. */
export function isChatActivityDone(activity: ChatActivity | null | undefined): boolean {
  return activity === 'unread' || activity === 'failed'
}
