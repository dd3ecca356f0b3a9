import { personasApi } from '~/composables/personas/personasApi'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { PersonaDialog, PersonaLastMessage } from '~/utils/personas/records'
import { type ChatActivity, isChatActivityDone } from '~/utils/chat/constants'

const RELOAD_AFTER = 700

// One for the whole app: a burst of events, whatever their chats, ends in one reload.
let reload: ReturnType<typeof setTimeout> | undefined

// Loads may overlap: an older answer never takes the place of a newer one.
let lastAsked = 0
let lastShown = 0

/** The user's conversations with personas, the latest first; none until some screen has asked for them. */
export function usePersonaDialogs() {
  const dialogs = useState<PersonaDialog[] | null>('personaDialogs', () => null)
  const loading = useState('personaDialogsLoading', () => false)
  /** Chats with news that no screen has read yet. */
  const stale = useState<string[]>('personaDialogsStale', () => [])
  const unread = computed(() => dialogs.value?.filter((dialog) => dialog.unread) ?? [])

  async function refresh(): Promise<void> {
    const turn = ++lastAsked
    loading.value = true
    try {
      const next = await personasApi.dialogs()
      if (turn < lastShown) return
      lastShown = turn
      dialogs.value = next
    } catch {
      dialogs.value ??= []
    } finally {
      if (turn === lastAsked) loading.value = false
    }
  }

  async function resync(): Promise<void> {
    if (dialogs.value) await refresh()
  }

  /** `force` tells the service even when the list knows nothing unread. */
  async function markRead(chatId: string, force = false): Promise<void> {
    const dialog = find(chatId)
    if (!dialog?.unread && !force) return
    if (dialog) dialog.unread = false
    await $fetch(`/chats/${chatId}/read`, buildApiOptions({ method: 'POST' })).catch(() => {})
  }

  /** A message was written: its conversation moves to the top. */
  function bump(chatId: string, last?: PersonaLastMessage): void {
    const dialog = find(chatId)
    if (!dialogs.value || !dialog) return
    const others = dialogs.value.filter((other) => other !== dialog)
    dialogs.value = [{ ...dialog, last: last ?? dialog.last, activity_at: new Date().toISOString() }, ...others]
  }

  /** What the service tells of a persona's chat; `open`: the user is looking at it. */
  function onActivity(chatId: string, activity: ChatActivity | null, open: boolean): void {
    if (!stale.value.includes(chatId)) stale.value = [...stale.value, chatId]
    const dialog = find(chatId)
    const isDone = isChatActivityDone(activity)
    if (dialog && isDone && open) void markRead(chatId, true)
    else if (dialog && (isDone || activity === null)) dialog.unread = isDone
    if (!dialogs.value) return
    clearTimeout(reload)
    reload = setTimeout(refresh, RELOAD_AFTER)
  }

  /** Whether the chat had news; they count as taken. */
  function takeStale(chatId: string): boolean {
    if (!stale.value.includes(chatId)) return false
    stale.value = stale.value.filter((id) => id !== chatId)
    return true
  }

  function drop(chatId: string): void {
    if (dialogs.value) dialogs.value = dialogs.value.filter((dialog) => dialog.chat_id !== chatId)
  }

  function find(chatId: string): PersonaDialog | undefined {
    return dialogs.value?.find((dialog) => dialog.chat_id === chatId)
  }

  return { dialogs, loading, unread, refresh, resync, markRead, bump, onActivity, takeStale, drop }
}
