/*
 * Keeps what is known of a chat's cloud computer and decides when to ask for it again. Each
 * trigger, be it a new chat, the end of a reply, activity during a reply or the open view, ends in
 * the same refresh, which replaces the state whole. Activity is throttled through a shared timer
 * and the time of the last look, while the other triggers ask at once. A change of chat or of
 * `enabled` first clears everything, so nothing of one chat shows in another.
 */
import { useChatRequests } from '~/composables/service/chatServiceRequests'
import type { PreviewDocument } from '~/utils/files/preview-document'

/** A chat's own computer in the cloud. */
export interface ChatComputerState {
  location: 'archive' | (string & {})
  running: boolean
  /** How many jobs run. */
  jobs: number
  /** False when the chat never needed it. */
  used?: boolean
}

export interface ComputerEntry { path: string; type: 'dir' | 'file'; size?: number }

export interface ComputerCheckpoint {
  id: string
  /** `restore`: from before an earlier return. */
  kind: string
  turnId?: number | null
  createdAt: string
  /** Files that were too large. */
  skipped?: string[]
}

const ACTIVITY_PAUSE = 2000
const OPEN_POLL = 15_000

/** `activity` changes whenever the assistant does something on the computer. */
export function useChatComputer(chatId: () => string | null | undefined, enabled: () => boolean, streaming: () => boolean, activity: () => number) {
  const { ask, urlOf } = useChatRequests()
  const state = ref<ChatComputerState | null>(null)
  // A missing `used` counts as used; only an explicit false hides the computer.
  const visible = computed(() => Boolean(state.value?.location) && state.value?.used !== false)
  const open = ref(false)
  const tab = ref<'shared' | 'folder' | 'history'>('shared')
  const cwd = ref('.')
  let refreshedAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const cloudChat = () => (enabled() && chatId()) || null

  async function refresh(): Promise<void> {
    // Set before the request, so the pause counts from when a look starts, not from when it is
    // answered.
    refreshedAt = Date.now()
    const chat = cloudChat()
    // A failed request gives null, the same as no computer, so the state empties and `visible`
    // turns false.
    const next = chat === null ? null : await ask<ChatComputerState>(chat, 'computer').catch(() => null)
    // The chat may have changed during the request; a late answer must not land in the next one.
    if (chat === cloudChat()) state.value = next
  }

  function fileDocument({ path, size }: ComputerEntry): PreviewDocument {
    return { url: urlOf(chatId()!, `computer/file?path=${encodeURIComponent(path)}`), name: path.split('/').at(-1)!, mime_type: '', size, auth: 'chat' }
  }

  async function restore(id: string): Promise<void> {
    // A failure here reaches the caller and skips the refresh.
    await ask(chatId()!, `computer/checkpoints/${encodeURIComponent(id)}/restore`, 'POST')
    await refresh()
  }

  watch([chatId, enabled], () => {
    state.value = null
    open.value = false
    tab.value = 'shared'
    cwd.value = '.'
    void refresh()
  }, { immediate: true })
  watch(streaming, (isStreaming) => { if (!isStreaming) void refresh() })
  watch(activity, () => {
    // A pending timer already covers this change, as its look comes later.
    if (!streaming() || timer !== undefined) return
    // With the last look 600 ms ago this waits 1400 ms; after more than two seconds it runs
    // without delay.
    timer = setTimeout(() => {
      timer = undefined
      void refresh()
    }, Math.max(0, refreshedAt + ACTIVITY_PAUSE - Date.now()))
  })
  watch(open, (isOpen, _, onCleanup) => {
    if (!isOpen) return
    void refresh()
    const poll = setInterval(() => { if (document.visibilityState === 'visible') void refresh() }, OPEN_POLL)
    onCleanup(() => clearInterval(poll))
  })
  // The poll is cleared by its watcher's cleanup, but this timer belongs to no watcher cleanup and
  // would still ask after the screen is gone.
  onScopeDispose(() => clearTimeout(timer))

  return {
    state, visible, open, tab, cwd, refresh, fileDocument, restore,
    list: (path: string) => ask<{ entries: ComputerEntry[]; truncated: boolean }>(chatId()!, `computer/files?path=${encodeURIComponent(path)}`),
    checkpoints: async () => (await ask<{ checkpoints: ComputerCheckpoint[] }>(chatId()!, 'computer/checkpoints')).checkpoints,
  }
}
