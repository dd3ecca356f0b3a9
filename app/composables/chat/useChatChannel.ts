/*
 * Turns the events of a chat's private channel into calls on the turn notices, and sets the read
 * mark when a turn ends. After a lost subscription returns, the history is synchronised, because
 * events may have been missed. subscribe and leave form a pair and can be repeated.
 */
import { usePresence } from '~/composables/chat/usePresence'
import type { useVeskStream } from '~/composables/chat/useVeskStream'
import { listenPrivately } from '~/composables/service/realtime'
import { useChatsStore } from '~/stores/chats'
import { createTurnNotices } from '~/utils/chat/stream/turn-notices'

/** Follows what other windows and devices do in an open chat, and marks it read once the user looks. */
export function useChatChannel(chat: string, stream: ReturnType<typeof useVeskStream>) {
  const { whenPresent } = usePresence()
  const { markRead } = useChatsStore()
  const turns = createTurnNotices(chat, stream.dependencies, stream)
  let leaveChannel: (() => void) | undefined
  let cancelWait = () => {}

  function markReadWhenPresent() {
    // A newer wait replaces the older one, so several finished turns do not pile up read marks.
    cancelWait()
    cancelWait = whenPresent(() => void markRead(chat))
  }

  function ended() {
    markReadWhenPresent()
    turns.ended()
  }

  function subscribe() {
    // A second subscribe keeps the existing channel; leave clears the variable, so that
    // subscribing works again afterwards.
    leaveChannel ??= listenPrivately(`chat.${chat}`, {
      events: {
        '.turn.created': turns.created,
        '.turn.streaming': turns.streaming,
        '.turn.completed': ended,
        '.turn.failed': ended,
      },
      resubscribed: () => void stream.syncWithHistory(chat),
    })
  }

  function leave() {
    cancelWait()
    leaveChannel?.()
    leaveChannel = undefined
  }

  return { subscribe, leave, markReadWhenPresent }
}
