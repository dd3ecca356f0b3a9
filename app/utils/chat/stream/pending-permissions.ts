import type { ChatMessage, PermissionRequest } from '~/utils/chat/records'
import { reopenReply } from '~/utils/chat/reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'

/** Replies that wait until the user allows something. */
export function createPendingPermissions({ store, shared }: Pick<StreamDependencies, 'store' | 'shared'>) {
  /** The permission was given elsewhere. */
  function releasePending(chat: string) {
    if (!shared.pendingPermissions.get(chat)) return
    resumeReply(chat)
    shared.pendingPermissions.set(chat, undefined)
  }

  /** The chat has gone on without an answer to the question. */
  function dropPending(chat: string) {
    if (!shared.pendingPermissions.get(chat)) return
    shared.pendingPermissions.set(chat, undefined)
    for (const reply of store.messages(chat)) if (reply.interrupted) reply.interrupted = false
  }

  /** The reply goes on in its place. */
  function resumeReply(chat: string): ChatMessage | undefined {
    const messages = store.messages(chat)
    const reply = messages.findLast(({ role, interrupted }) => role === 'assistant' && interrupted) ?? messages.findLast(({ role }) => role === 'assistant')
    store.setActivity(chat, 'running')
    if (reply) reopenReply(reply)
    return reply
  }

  function seedPending(chat: string, requests: PermissionRequest[] | null | undefined) {
    if (requests?.length && !shared.pendingPermissions.get(chat)) shared.pendingPermissions.set(chat, { requests })
  }

  return { releasePending, dropPending, resumeReply, seedPending }
}
