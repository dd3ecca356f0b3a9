// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { motionSettings } from '~/composables/kit/springs'
import { buildOrbFlightKeyframes } from './orbArrival'
import { flyOrbHome, flyOrbToFeed, isOrbFlying, orbPlace } from './orbPlace'

/**
 * The clock that the mocked performance.now reads; only pass moves it on.
 */
let time: number
let frames: FrameRequestCallback[]

/** An element that stands at this place, 20 wide. */
function stand(left: number, top: number, mark?: string): HTMLElement {
  const element = document.createElement('div')
  if (mark) element.dataset[mark] = ''
  // The layout is given by hand, so that a flight has distances to cover.
  element.getBoundingClientRect = () => new DOMRect(left, top, 20, 20)
  document.body.append(element)
  return element
}

/**
 * Plays the frames in steps of 10 ms. The queue is emptied before its steps run, so a frame
 * requested meanwhile waits for the next round.
 */
async function pass(milliseconds: number) {
  for (const end = time + milliseconds; time < end;) {
    time += 10
    for (const frame of frames.splice(0)) frame(time)
  }
  // A landing runs in promise callbacks, which need these turns before a test looks at the result.
  await Promise.resolve().then(() => {}).then(() => {})
}

/** Where the flying copy is, as an offset from its start. */
function flown(): number[] {
  // Holds only while the copy is the last thing put on the body.
  const copy = document.body.lastElementChild as HTMLElement
  return copy.style.transform.match(/-?[\d.]+(?=px)/g)!.map(Number)
}

beforeEach(() => {
  document.body.innerHTML = ''
  frames = []
  time = 0
  // Settings and place outlive a test, and so does a flight under way, which is not reset here:
  // each test lets its own land.
  Object.assign(motionSettings, { reduced: false, timeScale: 1 })
  orbPlace.value = 'home'
  vi.stubGlobal('requestAnimationFrame', (step: FrameRequestCallback) => frames.push(step))
  vi.spyOn(performance, 'now').mockImplementation(() => time)
})

test('a flight sent elsewhere half-way goes on from where it is, and lands there only', async () => {
  stand(0, 0, 'homeOrb')
  const [first, second] = [stand(400, 300), stand(0, 600)]
  flyOrbToFeed(first)
  await pass(400)
  const before = flown()
  flyOrbToFeed(second)
  await pass(10)
  expect(Math.hypot(flown()[0]! - before[0]!, flown()[1]! - before[1]!)).toBeLessThan(15)

  // 910 ms after the start the first 780 ms are over, yet only 510 have passed since the redirect,
  // so it still flies.
  await pass(500)
  expect([isOrbFlying(), second.style.opacity]).toEqual([true, '0'])
  await pass(400)
  expect([isOrbFlying(), second.style.opacity, orbPlace.value]).toEqual([false, '', 'feed'])
})

test('it flies home from a reply, and only there the home screen shows it again', async () => {
  stand(0, 0, 'homeOrb')
  const reply = stand(300, 300, 'orb')
  orbPlace.value = 'feed'
  const done = vi.fn()
  flyOrbHome(done)
  await pass(400)
  expect([reply.style.opacity, orbPlace.value, done.mock.calls.length]).toEqual(['0', 'feed', 0])
  await pass(500)
  expect([orbPlace.value, done.mock.calls.length, document.body.children.length]).toEqual(['home', 1, 2])

  // The orb is home and nothing flies, so this call returns without calling done.
  flyOrbHome(done)
  expect(done).toHaveBeenCalledTimes(1)
})

test('a large orb leaves for a small place at its own size, centre to centre', () => {
  const place = stand(300, 40)
  const [start] = buildOrbFlightKeyframes({ left: 600, contentTop: 340, width: 80 }, place, place.getBoundingClientRect())!.keyframes
  // The centres are (640, 380) and (310, 50), hence 330 both ways; 80 wide over 20 gives the scale
  // of 4.
  expect(start!.transform).toBe('translate(330px, 330px) scale(4, 4)')
})

test('with less motion it is there at once', async () => {
  motionSettings.reduced = true
  stand(0, 0, 'homeOrb')
  const reply = stand(300, 300)
  flyOrbToFeed(reply)
  await pass(10)
  expect([reply.style.opacity, isOrbFlying(), document.body.children.length]).toEqual(['', false, 2])
})
