import { desktopInvoke } from '~/composables/service/desktop'
import { useDesktopNotifications } from '~/composables/shell/useDesktopNotifications'
import { useChatsStore } from '~/stores/chats'
import { type ChatActivity, isChatActivityDone } from '~/utils/chat/constants'

/** The user may be back by then, or the chat may have gone on. */
const DELAY = 5000

type Kind = 'waiting' | 'done'

/** Lets the system tell when a chat has finished or waits for a decision. */
export function notifyOfChats(): void {
  const { enabled } = useDesktopNotifications()
  const store = useChatsStore()
  const timers = new Map<string, ReturnType<typeof setTimeout>>()

  watch(() => new Map(store.chats.map(({ id, activity }) => [id, activity])), (now, before) => {
    if (!enabled.value) return
    for (const [id, activity] of now) {
      const kind = kindOf(activity)
      if (before.get(id) !== 'running' || !kind) continue
      clearTimeout(timers.get(id))
      timers.set(id, setTimeout(notify, DELAY, id, kind))
    }
  })

  function notify(id: string, kind: Kind) {
    timers.delete(id)
    const chat = store.chats.find((listed) => listed.id === id)
    // A task tells of its runs itself.
    if (!enabled.value || !chat || chat.schedule || kindOf(chat.activity) !== kind) return
    desktopInvoke('notify_chat', { chatId: id, title: chat.name || 'Vesk Ai', kind }).catch(() => {})
  }
}

function kindOf(activity: ChatActivity | null | undefined): Kind | undefined {
  if (activity === 'waiting') return 'waiting'
  return isChatActivityDone(activity) ? 'done' : undefined
}
