// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PRESENCE_IDLE_MS, usePresence } from './usePresence'

// The fake timers also replace Date, so advancing them moves the clock that present() reads.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const move = (movementX: number) => dispatchEvent(Object.assign(new Event('pointermove'), { movementX, movementY: 0 }))

test('somebody who has done nothing for two minutes is away until they move', () => {
  const { present, whenPresent } = usePresence()
  dispatchEvent(new Event('keydown'))
  // At 119,999 ms the strict less-than still holds; at 120,000 it no longer does.
  vi.advanceTimersByTime(PRESENCE_IDLE_MS - 1)
  expect(present()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(present()).toBe(false)

  const [back, canceled] = [vi.fn(), vi.fn()]
  whenPresent(back)
  whenPresent(canceled)()
  // A move of 0 is no activity, so the callback keeps waiting.
  move(0)
  expect(back).not.toHaveBeenCalled()
  move(3)
  // The first real move emptied the waiting set, so this one calls nothing.
  move(3)
  expect(back).toHaveBeenCalledOnce()
  expect(canceled).not.toHaveBeenCalled()
})
