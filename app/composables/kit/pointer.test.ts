// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useHoverHighlight } from '~/composables/kit/useHoverHighlight'
import { useLongPress } from '~/composables/kit/useLongPress'
import { mountComposable } from '~~/tests/nuxt/mount'

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<button></button>'
})
afterEach(() => { vi.useRealTimers() })

/**
 * Touch and primary by default, since `hold` turns away a mouse and a pointer that isn't primary;
 * `init` comes last and wins.
 */
const point = (type: string, init: PointerEventInit = {}) => new PointerEvent(type, { bubbles: true, cancelable: true, isPrimary: true, pointerType: 'touch', ...init })

// The press starts at 0, 0, so a move's coordinates are its travel: 5 and 6 make about 7.8, within
// the tolerance of 8, while 9 ends the hold. 449 ms is one short of the hold time.
test.each<[string, PointerEventInit, number, number]>([
  ['rests', {}, 450, 1],
  ['trembles', { clientX: 5, clientY: 6 }, 450, 1],
  ['scrolls', { clientY: 9 }, 450, 0],
  ['is lifted early', {}, 449, 0],
  ['is a mouse', { pointerType: 'mouse' }, 450, 0],
])('a press that %s', (_case, init, duration, expected) => {
  const button = document.querySelector('button')!
  const act = vi.fn()
  const click = vi.fn()
  const { hold, held } = mountComposable(useLongPress)
  button.addEventListener('pointerdown', (event) => hold(event, act))
  button.addEventListener('click', click)

  // Undefined in the touch cases, which overrides 'touch' as well; it still isn't 'mouse', so the
  // press counts.
  button.dispatchEvent(point('pointerdown', { pointerType: init.pointerType }))
  button.dispatchEvent(point('pointermove', init))
  vi.advanceTimersByTime(duration)
  expect(act).toHaveBeenCalledTimes(expected)
  button.dispatchEvent(point('pointerup'))
  // After a long press a capture listener on the window stops this click before the button hears
  // it. That listener works once, so the later click gets through.
  button.click()
  expect(click).toHaveBeenCalledTimes(1 - expected)
  expect(held.value).toBeNull()

  vi.advanceTimersByTime(1000)
  button.click()
  expect([act.mock.calls.length, click.mock.calls.length]).toEqual([expected, 2 - expected])
})

test('the highlight appears under the pointer, glides on from there, and follows rows that move', () => {
  const row = (offsetTop: number) => ({ offsetTop, offsetHeight: 34 }) as HTMLElement
  const { enter, leave, track, style } = mountComposable(useHoverHighlight)
  const top = () => Number(/-?[\d.]+/.exec(style.value.transform)![0])

  enter(row(100))
  expect([top(), style.value.height]).toEqual([100, '34px'])
  vi.advanceTimersByTime(1000)
  // The highlight shows by now, so it glides to this row; the first row was a jump from hidden.
  enter(row(200))
  vi.advanceTimersByTime(50)
  expect(top()).toBeGreaterThan(100)
  expect(top()).toBeLessThan(200)
  vi.advanceTimersByTime(1000)
  expect([top(), style.value.opacity]).toEqual([200, 1])

  let moved = row(240)
  // The row is looked up anew each frame for 560 ms: the move to 300, made at 500 ms, is seen, the
  // one to 400 comes too late.
  track(560, () => moved)
  vi.advanceTimersByTime(500)
  moved = row(300)
  vi.advanceTimersByTime(1000)
  expect(top()).toBe(300)
  moved = row(400)
  vi.advanceTimersByTime(1000)
  expect(top()).toBe(300)

  leave()
  vi.advanceTimersByTime(2000)
  expect(style.value.opacity).toBe(0)
  // Once it has faded out it jumps again; a glide would still stand near 300.
  enter(row(0))
  expect(top()).toBe(0)
})
