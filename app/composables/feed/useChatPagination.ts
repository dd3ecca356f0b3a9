/*
 * Fetches the turns before the first message's turn and prepends them to the chat store. A load
 * starts when the sampled scroll position comes within 200 pixels of the top, or when the caller
 * asks; one runs at a time, and a failure blocks further loads for five seconds. Once the messages
 * have rendered, the scroll offset grows by the height added above, so the same text stays in
 * view.
 */
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useChatsStore } from '~/stores/chats'
import type { ChatMessage, ChatRecord, ChatTurn } from '~/utils/chat/records'
import { turnsToMessages } from '~/utils/chat/turns'

const NEAR_TOP = 200
const RETRY = 5000

/** Loads older turns page by page as the reader scrolls up, and keeps the reader's place. */
export function useChatPagination(chat: Pick<ChatRecord, 'id' | 'first_turn_id'>, scroll: Ref<HTMLElement | null>, scrollY: Ref<number>, messages: () => ChatMessage[]) {
  const chats = useChatsStore()
  const loadingOlder = ref(false)
  /** Nothing is older than this turn. The list may lose its oldest messages later, and then there is more to load again. */
  const oldestOfAll = ref<number>()
  const hasLoaded = ref(false)
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  const firstTurn = () => messages()[0]?.turnId
  const isExhausted = computed(() => oldestOfAll.value !== undefined && oldestOfAll.value === firstTurn())
  const reachedStart = computed(() => isExhausted.value || (hasLoaded.value && firstTurn() !== undefined && firstTurn() === chat.first_turn_id))

  async function loadOlder(): Promise<void> {
    const oldest = firstTurn()
    if (loadingOlder.value || isExhausted.value || retryTimer !== undefined || oldest === undefined || oldest === chat.first_turn_id) return
    const heightBefore = scroll.value?.scrollHeight ?? 0
    loadingOlder.value = true
    try {
      await loadBefore(oldest)
    } catch (failure) {
      console.error('[useChatPagination]', failure)
      retryTimer = setTimeout(retry, RETRY)
    }
    await nextTick()
    // With scrollY at 150 and a height going from 4000 to 5200, scrollTop becomes 1350. scrollY is
    // read after the load, so scrolling done meanwhile counts.
    if (scroll.value) scroll.value.scrollTop = scrollY.value + scroll.value.scrollHeight - heightBefore
    await nextTick()
    loadingOlder.value = false
  }

  async function loadBefore(oldest: number): Promise<void> {
    const { data } = await $fetch<{ data: ChatTurn[] }>(`/chats/${chat.id}/turns`, buildApiOptions({ query: { from_id: oldest } }))
    const known = new Set(messages().map(({ turnId }) => turnId))
    const older = turnsToMessages(data).filter(({ turnId }) => !turnId || !known.has(turnId))
    // A page with only known turns counts as the end too; otherwise the same request would repeat
    // at each approach to the top.
    if (!older.length) {
      oldestOfAll.value = oldest
      return
    }
    hasLoaded.value = true
    chats.prepend(chat.id, ...older)
  }

  function retry() {
    retryTimer = undefined
    // A reader who has left the top meanwhile starts the next load by coming back.
    if (scrollY.value <= NEAR_TOP) void loadOlder()
  }

  /** After the list was trimmed there is history to load again. */
  function resetHistory() {
    oldestOfAll.value = undefined
  }

  watch(scrollY, (top) => { if (top <= NEAR_TOP) void loadOlder() })
  onScopeDispose(() => clearTimeout(retryTimer))

  return { loadingOlder, reachedStart, loadOlder, resetHistory }
}
