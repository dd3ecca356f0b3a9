import { scrollBehavior } from '~/composables/kit/springs'
import type { ChatMessage } from '~/utils/chat/records'

const NEAR = 140
const SAMPLE = 50
const SCROLL_PATIENCE = 800

/** Lets a message list follow its end, until the reader scrolls away from it. */
export function useStickToBottom(messages: () => ChatMessage[]) {
  const scroll = ref<HTMLElement | null>(null)
  const scrollY = ref(0)
  const stickToBottom = ref(true)
  /** Our own scrolling says nothing about what the reader wants. */
  let isScrolling = false
  let isHeld = false

  function refreshStick() {
    stickToBottom.value = isNearBottom(scroll.value)
  }

  function onScrollList() {
    if (!isScrolling && !isHeld) refreshStick()
  }

  /** Leaves the end alone until released: the list is being taken somewhere else, past its end perhaps. */
  function holdStick(): () => void {
    stickToBottom.value = false
    isHeld = true
    return () => {
      isHeld = false
      refreshStick()
    }
  }

  function scrollToBottomSoon() {
    isScrolling = true
    void nextTick(() => {
      toBottom()
      requestAnimationFrame(() => {
        toBottom()
        requestAnimationFrame(() => { isScrolling = false })
      })
    })
  }

  function toBottom() {
    if (scroll.value) scroll.value.scrollTop = scroll.value.scrollHeight
  }

  function scrollToBottomSmooth() {
    stickToBottom.value = true
    const list = scroll.value
    if (!list) return
    isScrolling = true
    list.scrollTo({ top: list.scrollHeight, behavior: scrollBehavior() })
    afterScrolling(list, () => {
      isScrolling = false
      refreshStick()
    })
  }

  // New words come at the end: older messages needn't be watched for every one of them.
  watch(() => scroll.value && stickToBottom.value ? messages().slice(-2) : null, (latest) => { if (latest) scrollToBottomSoon() }, { deep: true })

  watch(scroll, (list, _, onCleanup) => {
    if (!list) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const sample = () => {
      timer ??= setTimeout(() => {
        timer = undefined
        scrollY.value = list.scrollTop
      }, SAMPLE)
    }
    list.addEventListener('scroll', sample, { passive: true })
    onCleanup(() => {
      clearTimeout(timer)
      list.removeEventListener('scroll', sample)
    })
  })

  return { scroll, scrollY, stickToBottom, scrollToBottomSoon, scrollToBottomSmooth, onScrollList, refreshStick, holdStick }
}

export function isNearBottom(list: HTMLElement | null, threshold = NEAR): boolean {
  return !list || list.scrollHeight - list.scrollTop - list.clientHeight <= threshold
}

/** Calls back once a smooth scroll has arrived; not every web view tells. */
export function afterScrolling(list: HTMLElement, callback: () => void): void {
  const finish = () => {
    clearTimeout(timer)
    list.removeEventListener('scrollend', finish)
    callback()
  }
  const timer = setTimeout(finish, SCROLL_PATIENCE)
  list.addEventListener('scrollend', finish, { once: true })
}
