import { useTimers } from '~/composables/kit/useTimers'

const HOLD_TIME = 450
const TOLERANCE = 8

/** For a finger or pen that rests on something: `@pointerdown="hold($event, () => openMenu(chat))"`. The click that ends a long press is swallowed. */
export function useLongPress() {
  const { after } = useTimers()
  /** What a press rests on and may become long. */
  const held = shallowRef<EventTarget | null>(null)
  let endHold = () => {}
  onScopeDispose(() => endHold())

  function hold(event: PointerEvent, act: () => void) {
    if (event.pointerType === 'mouse' || !event.isPrimary) return
    endHold()
    const listening = new AbortController()
    const { signal } = listening
    const stopTimer = after(HOLD_TIME, () => {
      endHold()
      getSelection()?.removeAllRanges()
      navigator.vibrate?.(10)
      swallowClick()
      act()
    })
    endHold = () => {
      listening.abort()
      stopTimer()
      held.value = null
    }

    held.value = event.currentTarget
    window.addEventListener('pointermove', (move) => {
      if (Math.hypot(move.clientX - event.clientX, move.clientY - event.clientY) > TOLERANCE) endHold()
    }, { signal })
    window.addEventListener('pointerup', endHold, { signal })
    window.addEventListener('pointercancel', endHold, { signal })
  }

  return { hold, held: readonly(held) }
}

/** The finger is still down: its click comes right after it's lifted, or never. */
function swallowClick() {
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('click', (event) => { event.preventDefault(); event.stopPropagation() }, { signal, capture: true, once: true })
  window.addEventListener('pointerup', () => setTimeout(() => listening.abort()), { signal })
  window.addEventListener('pointercancel', () => listening.abort(), { signal })
}
