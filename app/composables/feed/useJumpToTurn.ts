/*
 * Takes a turn id, an optional part and a search text from the route query, strips them from the
 * address, pages back through the history until the turn is in the list, then scrolls to its
 * element and marks it. Following the end of the list is suspended before the loading and released
 * once the scroll is over or no element is found. A watcher starts the same path when another turn
 * appears in the address.
 */
import { afterScrolling } from '~/composables/feed/useStickToBottom'
import { scrollBehavior } from '~/composables/kit/springs'
import type { ChatMessage } from '~/utils/chat/records'
import { findTextRange } from '~/utils/feed/text-range'

const LONGEST_SEARCH = 30
const LOAD_PATIENCE = 15_000
const HIGHLIGHT = 'chat-search-hit'
const HIGHLIGHT_STAYS = 2500

/** A message list that a jump moves in place of the session's own. */
export interface JumpView { scroll: () => HTMLElement | null; stick: Ref<boolean>; refresh: () => void }

export interface JumpOptions {
  scroll: Ref<HTMLElement | null>
  messages: () => ChatMessage[]
  holdStick: () => () => void
  reachedStart: Ref<boolean>
  loadingOlder: Ref<boolean>
  loadOlder: () => Promise<void>
}

let highlightTimer: ReturnType<typeof setTimeout> | undefined

/** Follows an address that names a turn: loads as far back as needed, scrolls there and marks what was looked for. */
export function useJumpToTurn(list: JumpOptions) {
  const route = useRoute()
  const router = useRouter()
  /** A screen with a scroller of its own lends it here. */
  const jumpView = shallowRef<JumpView | null>(null)
  const scroller = () => jumpView.value?.scroll() ?? list.scroll.value

  async function consumeQuery(): Promise<void> {
    const { turn: turnText, in: part, hl, ...query } = route.query
    const turn = Number(turnText)
    // Text such as abc, 1.5 or 0 is ignored and stays in the address.
    if (!turnText || !Number.isInteger(turn) || turn <= 0) return
    // Done before the jump, so the same link can be followed again; the watcher then sees no turn
    // and stays quiet.
    await router.replace({ query, hash: route.hash })
    const arrived = jumpView.value ? leaveEnd(jumpView.value) : list.holdStick()
    await loadUntil(turn)
    await nextTick()
    for (let frame = 0; frame < 3; frame++) await new Promise((resolve) => requestAnimationFrame(resolve))
    const element = scroller()
    const place = part === 'question' || part === 'answer' ? `[data-turn-part="${part}"]` : ''
    const target = element?.querySelector<HTMLElement>(`[data-turn-id="${turn}"]${place}`)
    if (!element || !target) return arrived()
    // Listens before the scroll starts, so its end can't be missed.
    afterScrolling(element, arrived)
    show(element, target, typeof hl === 'string' ? hl : '')
  }

  async function loadUntil(turn: number): Promise<void> {
    for (let round = 0; round < LONGEST_SEARCH; round++) {
      if (list.reachedStart.value || list.messages().some(({ turnId }) => turnId === turn)) return
      const count = list.messages().length
      const hasGrown = () => list.messages().length !== count
      await list.loadOlder()
      // loadOlder can return without adding anything, for instance while another load runs: wait
      // for that one, then ask once more. A count that still hasn't changed ends the search.
      if (!hasGrown()) await loadingEnds()
      if (!hasGrown()) await list.loadOlder()
      if (!hasGrown()) return
    }
  }

  /** Somebody else may be loading already. */
  async function loadingEnds(): Promise<void> {
    if (!list.loadingOlder.value) return
    await new Promise<void>((resolve) => {
      const finish = () => {
        clearTimeout(timer)
        stop()
        resolve()
      }
      const timer = setTimeout(finish, LOAD_PATIENCE)
      const stop = watch(list.loadingOlder, (isLoading) => { if (!isLoading) finish() })
    })
  }

  function show(element: HTMLElement, target: HTMLElement, text: string): void {
    const range = text ? findTextRange(target, text) : null
    if (range && highlight(range)) {
      const [match, view] = [range.getBoundingClientRect(), element.getBoundingClientRect()]
      // Centres the match: at 700 in a view that starts at 100 and is 600 high, a match 20 high
      // needs 700 - 100 - 290 = 310 pixels of scrolling.
      element.scrollBy({ top: match.top - view.top - (view.height - match.height) / 2, behavior: scrollBehavior() })
    } else {
      target.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
      target.animate([{ backgroundColor: 'rgb(251 191 36 / 0.22)' }, { backgroundColor: 'transparent' }], { duration: 2200, easing: 'ease-out' })
    }
  }

  watch(() => route.query.turn, (turn) => { if (turn) void consumeQuery() })

  return { consumeQuery, jumpView }
}

function leaveEnd({ stick, refresh }: JumpView): () => void {
  stick.value = false
  return refresh
}

/** False where the web view has no named highlights. */
function highlight(range: Range): boolean {
  if (typeof CSS === 'undefined' || !CSS.highlights) return false
  CSS.highlights.set(HIGHLIGHT, new Highlight(range))
  // The timer is shared by all callers, so one left from an earlier jump would remove the new mark
  // too soon.
  clearTimeout(highlightTimer)
  highlightTimer = setTimeout(() => CSS.highlights.delete(HIGHLIGHT), HIGHLIGHT_STAYS)
  return true
}
