/**
 * Window-wide listeners find the box that is scrolled or pointed at, and `show` gives it a class
 * and a timer that takes the class away. The state of the mouse button is shared by all of them.
 */
const SHOWN_FOR = 1000
const POINTER_INTERVAL = 100

/** `is-scrolling` and `is-pointed` on scrolling boxes: their bars show while they are of use. */
export default defineNuxtPlugin(() => {
  if (!matchMedia('(hover: hover)').matches) return

  let isButtonDown = false
  let lastMove = 0
  // One timer for each class and element; weak keys don't keep removed elements in memory.
  const timers = new Map<string, WeakMap<Element, number>>([['is-scrolling', new WeakMap()], ['is-pointed', new WeakMap()]])

  function show(element: Element, name: string) {
    const running = timers.get(name)!
    // Each new event restarts the wait: after scrolls at 0 and 600 ms the class goes at 1600 ms.
    clearTimeout(running.get(element))
    element.classList.add(name)
    running.set(element, window.setTimeout(() => { if (!isButtonDown) element.classList.remove(name) }, SHOWN_FOR))
  }

  // `scroll` on an element doesn't bubble, so the window hears of it only while capturing.
  const options = { capture: true, passive: true } as const
  const notePointer = (event: PointerEvent) => { isButtonDown = event.buttons !== 0 }
  addEventListener('pointerdown', notePointer, options)
  addEventListener('pointerup', notePointer, options)
  addEventListener('pointercancel', notePointer, options)

  addEventListener('scroll', ({ target }) => {
    show(target instanceof Element ? target : document.documentElement, 'is-scrolling')
  }, options)

  addEventListener('pointermove', (event: PointerEvent) => {
    // Noted before the throttle, so a button change isn't lost with a skipped move.
    notePointer(event)
    if (event.timeStamp - lastMove < POINTER_INTERVAL) return
    lastMove = event.timeStamp
    const box = scrollingBox(event.target as Element | null)
    if (box) show(box, 'is-pointed')
  }, options)
})

function scrollingBox(target: Element | null): Element | null {
  for (let element = target; element instanceof Element; element = element.parentElement) {
    const isTaller = element.scrollHeight > element.clientHeight
    const isWider = element.scrollWidth > element.clientWidth
    // Sizes are compared first to spare most elements the style lookup.
    if (!isTaller && !isWider) continue
    const { overflowX, overflowY } = getComputedStyle(element)
    if ((isTaller && scrolls(overflowY)) || (isWider && scrolls(overflowX))) return element
  }
  return document.scrollingElement
}

const scrolls = (overflow: string) => ['auto', 'scroll', 'overlay'].includes(overflow)
