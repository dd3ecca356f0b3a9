import type { ChatSummary } from '~/utils/sidebar/chat-list'

/** The chat list itself: the chats store changes it, the groups store looks chats up in it. */
export function useChatList() {
  return useState<ChatSummary[]>('chatList', () => [])
}
