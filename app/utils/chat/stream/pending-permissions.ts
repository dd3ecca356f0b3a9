import type { ChatMessage, PermissionRequest } from '~/utils/chat/records'
import { reopenReply } from '~/utils/chat/reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'

/** Questions of permission. Each belongs to the reply that waits for it, and stays open until the service has moved on. */
export function createPendingPermissions({ store, shared }: Pick<StreamDependencies, 'store' | 'shared'>) {
  /** The waiting reply goes on in its place. */
  function resumeReply(chat: string): ChatMessage | undefined {
    const reply = store.messages(chat).findLast(({ interrupted }) => interrupted)
    if (!reply || !shared.pendingPermissions.get(chat)) return undefined
    store.setActivity(chat, 'running')
    reopenReply(reply)
    return reply
  }

  /** The permission was given elsewhere. */
  function releasePending(chat: string) {
    if (resumeReply(chat)) dropPending(chat)
  }

  function dropPending(chat: string) {
    if (!shared.pendingPermissions.get(chat)) return
    shared.pendingPermissions.set(chat, undefined)
    for (const reply of store.messages(chat)) if (reply.interrupted) reply.interrupted = false
  }

  function seedPending(chat: string, requests: PermissionRequest[] | null | undefined) {
    if (requests?.length && !shared.pendingPermissions.get(chat)) shared.pendingPermissions.set(chat, { requests })
  }

  return { resumeReply, releasePending, dropPending, seedPending }
}
