import { useSpring } from '~/composables/kit/springs'

const FAR = 90
const FAST = 0.5

/** A sheet follows the finger that draws it down by its grip: thrown or drawn far enough it closes, else it springs back. */
export function useSheetDrag(close: () => void) {
  const { value: shift, spring } = useSpring(0, 'snappy', 0.1)

  function take(event: PointerEvent) {
    if (event.button !== 0 || (event.target as Element).closest('button')) return
    const grip = event.currentTarget as HTMLElement
    const listening = new AbortController()
    const { signal } = listening
    let last = { y: event.clientY, time: event.timeStamp, speed: 0 }

    grip.setPointerCapture(event.pointerId)
    grip.addEventListener('pointermove', ({ clientY: y, timeStamp: time }) => {
      last = { y, time, speed: (y - last.y) / Math.max(1, time - last.time) }
      spring.jump(Math.max(0, y - event.clientY))
    }, { signal })
    const release = () => {
      listening.abort()
      if (shift.value > FAR || last.speed > FAST) close()
      else spring.to(0)
    }
    grip.addEventListener('pointerup', release, { signal })
    grip.addEventListener('pointercancel', release, { signal })
  }

  return { shift, take }
}
