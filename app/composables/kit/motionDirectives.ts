/*
 * Two Vue directives that turn pointer and key events into spring targets. The springs write their
 * values into CSS variables on the element, and the classes added on mounting mark it for the
 * styles. Each mounted element has an entry in a WeakMap, through which later hooks change the
 * strength or stop the springs and listeners.
 */
import type { Directive } from 'vue'
import { Spring } from '~/composables/kit/springs'

const DEPTH = 0.92
const PULL = 0.18

// What each element was given on mounting, to be taken off again.
const presses = new WeakMap<HTMLElement, { setDepth(depth: number): void; end(): void }>()
const magnets = new WeakMap<HTMLElement, { setPull(pull: number): void; end(): void }>()

/** `v-press`: the element gives way under the pointer or a key. The value is how small it gets. */
export const vPress: Directive<HTMLElement, number | undefined> = {
  mounted(element, { value }) {
    // Kept in a variable so that an update changes the next press without setting the listeners up
    // again.
    let depth = value ?? DEPTH
    const spring = new Spring(1, 'snappy', (press) => element.style.setProperty('--press', String(press)), 0.0005)
    const press = () => spring.to(depth, 'snappy')
    const release = () => spring.to(1, 'bouncy')
    const listeners = new AbortController()
    const { signal } = listeners

    element.style.setProperty('--press', '1')
    element.classList.add('motion-press')
    element.addEventListener('pointerdown', (event) => {
      // Only the main button counts, and a disabled element stays still.
      if (event.button !== 0 || element.hasAttribute('disabled')) return
      press()
      // Each press has its own controller, so whichever of the two endings comes first removes
      // both listeners.
      const released = new AbortController()
      const end = () => { released.abort(); release() }
      // They sit on the window because the pointer may be let go outside the element, so
      // unmounting in mid-press must remove them too.
      const options = { signal: AbortSignal.any([signal, released.signal]) }
      window.addEventListener('pointerup', end, options)
      window.addEventListener('pointercancel', end, options)
    }, { signal })
    // A held key repeats its event; only the first one presses.
    element.addEventListener('keydown', (event) => { if (isPressKey(event) && !event.repeat) press() }, { signal })
    element.addEventListener('keyup', (event) => { if (isPressKey(event)) release() }, { signal })
    // What the key opened may have taken the focus, and with it the key's release.
    element.addEventListener('focusout', release, { signal })

    presses.set(element, {
      setDepth: (next) => { depth = next },
      end: () => { spring.stop(); listeners.abort() },
    })
  },
  updated: (element, { value }) => presses.get(element)?.setDepth(value ?? DEPTH),
  beforeUnmount: (element) => presses.get(element)?.end(),
}

/** `v-magnetic`: the element leans toward the pointer over it. The value is how far. */
export const vMagnetic: Directive<HTMLElement, number | undefined> = {
  mounted(element, { value }) {
    // Without hover nothing is registered, and the later hooks find no entry and do nothing.
    if (matchMedia('(hover: none)').matches) return
    let pull = value ?? PULL
    const leanX = new Spring(0, 'gentle', (x) => element.style.setProperty('--mx', `${x}px`), 0.05)
    const leanY = new Spring(0, 'gentle', (y) => element.style.setProperty('--my', `${y}px`), 0.05)
    const listeners = new AbortController()
    const { signal } = listeners

    element.classList.add('motion-magnetic')
    element.addEventListener('pointermove', (event) => {
      const box = element.getBoundingClientRect()
      // Measured from the centre: in a box 100 px wide, a pointer 80 px from the left leans it 30
      // * 0.18 = 5.4 px to the right.
      leanX.to((event.clientX - box.left - box.width / 2) * pull, 'gentle')
      leanY.to((event.clientY - box.top - box.height / 2) * pull, 'gentle')
    }, { signal })
    element.addEventListener('pointerleave', () => {
      leanX.to(0, 'bouncy')
      leanY.to(0, 'bouncy')
    }, { signal })

    magnets.set(element, {
      setPull: (next) => { pull = next },
      // Both springs are stopped as well, so that none goes on writing to an element that is
      // leaving.
      end: () => { leanX.stop(); leanY.stop(); listeners.abort() },
    })
  },
  updated: (element, { value }) => magnets.get(element)?.setPull(value ?? PULL),
  beforeUnmount: (element) => magnets.get(element)?.end(),
}

function isPressKey({ key }: KeyboardEvent): boolean {
  return key === ' ' || key === 'Enter'
}
