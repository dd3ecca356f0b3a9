import { useResizeObserver } from '@vueuse/core'

const NEAR_END = 24

/** A box whose content grows: it follows the end until the reader scrolls up, and tells whether all of it fits. */
export function useFollowedEnd(growth: () => unknown) {
  const box = ref<HTMLElement>()
  const overflowing = ref(false)
  let isAtEnd = true

  function measure() {
    const element = box.value
    overflowing.value = element !== undefined
      && (element.scrollHeight > element.clientHeight + 1 || element.scrollWidth > element.clientWidth + 1)
  }

  function onScroll() {
    const element = box.value
    if (element) isAtEnd = element.scrollHeight - element.scrollTop - element.clientHeight < NEAR_END
  }

  useResizeObserver(box, measure)
  watch(growth, () => {
    measure()
    if (isAtEnd && box.value) box.value.scrollTop = box.value.scrollHeight
  }, { flush: 'post' })

  return { box, overflowing, onScroll }
}
