/*
 * Drives springs by hand: requests for frames land in a queue and the clock is a plain number, so
 * no real time passes. `passFrame` moves the clock on and runs the waiting step, which may queue
 * the next one; `spring` builds a spring that notes each value it reports. Queue, clock and the
 * shared motion settings are reset before each test, since tests change them. The last test covers
 * the delays of list entries, which need no frames.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { motionSettings, Spring, staggerDelayStyle } from './springs'

let frames: ((time: number) => void)[]
let time: number

beforeEach(() => {
  frames = []
  time = 0
  Object.assign(motionSettings, { reduced: false, timeScale: 1 })
  // `push` returns the new length, at least 1, which serves as the frame's id: a spring takes 0
  // for idle.
  vi.stubGlobal('requestAnimationFrame', (step: (time: number) => void) => frames.push(step))
  vi.stubGlobal('cancelAnimationFrame', () => { frames = [] })
  vi.spyOn(performance, 'now').mockImplementation(() => time)
})

function passFrame(milliseconds: number) {
  time += milliseconds
  // The queue is emptied before the step runs, so the frame that the step asks for stays for the
  // next call.
  const [step] = frames.splice(0)
  step?.(time)
}

function spring(value = 0, config: ConstructorParameters<typeof Spring>[1] = 'gentle') {
  const updates: number[] = []
  return { spring: new Spring(value, config, (next) => updates.push(next)), updates }
}

test('one step moves by the new speed, and the spring ends exactly on its target', () => {
  const { spring: moving, updates } = spring(0, { stiffness: 100, damping: 10 })
  moving.to(1)
  passFrame(1000 / 240)
  // From rest, 1/240 s at stiffness 100 gives a speed of 100 / 240, and the value moves by that
  // speed for 1/240 s, about 0.0017. Moving by the old speed would give 0.
  expect(updates[0]).toBeCloseTo(100 / 240 / 240, 10)
  // The limit of 600 frames makes a spring that never settles fail the test instead of hanging it.
  for (let frame = 0; frame < 600 && !moving.idle; frame++) passFrame(16)
  expect([moving.value, moving.velocity, moving.idle, updates.at(-1)]).toEqual([1, 0, true, 1])
  expect(frames).toHaveLength(0)
})

test('a frame after a long pause counts as 64 ms', () => {
  const late = spring()
  const early = spring()
  late.spring.to(1)
  passFrame(5000)
  // Only the first waiting step runs in a frame, so this spring has to leave the queue before the
  // other starts.
  late.spring.stop()
  early.spring.to(1)
  passFrame(64)
  expect(late.updates).toEqual(early.updates)
})

test('where time stands still the value does too, and frames go on', () => {
  motionSettings.timeScale = 0
  const { spring: moving } = spring()
  moving.to(1)
  passFrame(16)
  expect([moving.value, moving.idle]).toEqual([0, false])
})

test('less motion puts a spring at its end at once, a running one with its next frame', () => {
  const running = spring()
  running.spring.to(1)
  motionSettings.reduced = true
  passFrame(16)
  expect([running.updates, running.spring.idle]).toEqual([[1], true])

  const { spring: still, updates } = spring()
  still.to(5)
  still.kick(100)
  expect([updates, still.value, frames.length]).toEqual([[5], 5, 0])
})

test('going where it already is does nothing', () => {
  const { spring: resting, updates } = spring(3)
  resting.to(3)
  expect([updates, frames]).toEqual([[], []])
})

// 35 ms for each entry, up to the fourteenth step: 3 × 35 = 105, and 99 counts as 14, so 490.
test.each([[3, '105ms'], [14, '490ms'], [99, '490ms']])('entry %i waits %s', (index, animationDelay) => {
  expect(staggerDelayStyle(index)).toEqual({ animationDelay })
})
