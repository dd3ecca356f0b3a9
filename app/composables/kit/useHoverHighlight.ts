import { useSpring } from '~/composables/kit/springs'

/** The highlight that glides behind the rows of a list after the pointer. */
export function useHoverHighlight() {
  const top = useSpring(0, 'snappy', 0.1)
  const height = useSpring(0, 'snappy', 0.1)
  const opacity = useSpring(0, 'gentle', 0.005)
  let frame = 0

  function enter(element: HTMLElement) {
    const isHidden = opacity.spring.target === 0 && opacity.spring.value < 0.3
    const move = isHidden ? 'jump' : 'to'
    top.spring[move](element.offsetTop)
    height.spring[move](element.offsetHeight)
    opacity.spring.to(1)
  }

  function leave() {
    opacity.spring.to(0)
  }

  /** While rows move under a pointer that rests: follows the element that is under it now. */
  function track(duration: number, findElement: () => HTMLElement | null | undefined) {
    cancelAnimationFrame(frame)
    const end = performance.now() + duration
    const follow = () => {
      if (opacity.spring.target === 0 || performance.now() >= end) return
      const element = findElement()
      if (element) enter(element)
      else leave()
      frame = requestAnimationFrame(follow)
    }
    frame = requestAnimationFrame(follow)
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  const style = computed(() => ({ transform: `translateY(${top.value.value}px)`, height: `${height.value.value}px`, opacity: opacity.value.value }))
  return { enter, leave, track, style }
}
