/*
 * Runs the orb on a made-up clock and checks its numbers, with no page involved. The first tests
 * drive OrbMotion frame by frame through one helper; the later ones check how a feed message
 * becomes a mood and how a flight between two places is shaped.
 */
import { expect, test } from 'vitest'
import { buildOrbArc, flightPose } from './flight'
import { failedToolCount, isCompactionOnly, moodFromFeedMessage, type OrbMessage, runningBlockId } from './feed-mood'
import { OrbMotion, type OrbSurroundings } from './orb-motion'

/**
 * The fixed random value makes each run the same: the clock starts at 50 and the angle at 180. The
 * variable now outlives a call of live, so calls follow one another in time, and clicks land at
 * the moment of the last frame.
 */
function orb(mood: ConstructorParameters<typeof OrbMotion>[0] = 'idle') {
  const motion = new OrbMotion(mood, () => 0.5)
  let now = 0
  function live(milliseconds: number, around: OrbSurroundings = {}) {
    let frame = motion.advance(0, now, 1, around)
    // Whole frames of 16 ms only, so live(300) takes 19 frames and moves the clock by 304 ms.
    for (let time = 0; time < milliseconds; time += 16) frame = motion.advance(0.016, now += 16, 1, around)
    return frame
  }
  return { motion, live, rests: () => motion.isResting(now), click: () => motion.click(now, 1) }
}

// Rest needs 6 seconds alone and then about 1.4 more for the pace to fade. So 4 seconds are too
// few and 12 are enough.
test('left alone, a quiet orb comes to rest; a working one never does', () => {
  const idle = orb()
  const busy = orb('thinking')
  idle.live(4000)
  expect(idle.rests()).toBe(false)
  idle.live(8000)
  busy.live(12_000)
  expect([idle.rests(), busy.rests()]).toEqual([true, false])

  idle.motion.stir()
  expect(idle.rests()).toBe(false)
})

test('five clicks in a rush make it dizzy, and the tricks go on where they were', () => {
  const { click, live } = orb()
  // With 304 ms between clicks, the fifth comes 1216 ms after the first, inside the rush window.
  // Dizzy empties the list of clicks but leaves the turn counter alone, so wink follows the second
  // flip.
  const tricks = Array.from({ length: 7 }, () => { live(300); return click() })
  expect(tricks).toEqual(['flip', 'wink', 'giggle', 'flip', 'dizzy', 'wink', 'giggle'])
  live(5000)
  expect(click()).toBe('flip')
})

test('a pulse swells it for a moment, a failure shakes it and drains its colour', () => {
  const { motion, live } = orb()
  motion.pulse(5)
  expect(live(80).pop).toBeGreaterThan(1.1)
  expect(live(6000).pop).toBe(1)
  motion.fail()
  // After 32 ms the drain is still about 0.91, which leaves roughly 0.32 of the saturation.
  const shaken = live(32)
  expect(Math.abs(shaken.x)).toBeGreaterThan(3)
  expect(shaken.saturation).toBeLessThan(0.5)
})

test('eyes follow a point, and close with joy', () => {
  const { motion, live } = orb()
  // The point is so far off that tanh is nearly 1, so the gaze ends at its limits of 4 and -3.5.
  // One second is enough for the easing to arrive.
  expect(live(1000, { lookAt: { x: 900, y: -900 } }).look).toEqual({ x: expect.closeTo(4, 1), y: expect.closeTo(-3.5, 1) })
  expect(live(1000, { reaction: 'love' }).happy).toBeCloseTo(1, 2)
  motion.isPetted = true
  expect(live(1000, { lookAt: { x: 900, y: 0 } }).look.x).toBeCloseTo(0, 1)
})

test('a wink is seen, also while the pointer that asked for it pets the orb', () => {
  const { motion, live, click } = orb()
  motion.isPetted = true
  expect(live(1000).happy).toBeCloseTo(1, 2)
  // A frame is truthy, so the second entry lets the flip run out and then gives the result of the
  // next click.
  expect([click(), live(1000) && click()]).toEqual(['flip', 'wink'])
  // About 608 of 950 ms is a progress of 0.64, where the wink is held fully closed.
  const { happy, lids } = live(600)
  expect([happy, lids[1]]).toEqual([expect.closeTo(0, 1), expect.closeTo(0, 1)])
  expect(lids[0]).toBeGreaterThan(0.5)
  expect(live(1500).happy).toBeGreaterThan(0.9)
})

const message = (own: Partial<OrbMessage>): OrbMessage => ({ role: 'assistant', status: 'working', blocks: [], ...own })
/**
 * The name doubles as the id, so an expected block id can be read straight from the tool name.
 */
const tool = (name: string, status: string, error?: string) => ({ id: name, kind: 'tool', tool: name, status, error })

// The pairs mark the borders: a context failure is not sad, text after a running tool does not
// hide that tool, and images being generated win over an earlier running tool.
test.each([
  [{ status: 'done', failure: { kind: 'error' } }, false, 'sad'],
  [{ status: 'done', failure: { kind: 'context' } }, false, 'idle'],
  [{ status: 'waiting' }, false, 'ask'],
  [{ retry: { attempt: 1, max: 3 } }, false, 'retry'],
  [{ blocks: [tool('shell', 'running'), { id: 'x', kind: 'text', text: 'a' }] }, false, 'shell'],
  [{ blocks: [tool('shell', 'running'), { id: 'i', kind: 'images', status: 'generating' }] }, false, 'image'],
  [{ status: 'streaming', blocks: [tool('shell', 'done')] }, false, 'streaming'],
  [{ status: 'streaming', blocks: [{ id: 'x', kind: 'text', text: 'a' }] }, true, 'thinking'],
] as [Partial<OrbMessage>, boolean, string][])('%j (stalled: %s) looks %s', (own, isStalled, mood) => {
  expect(moodFromFeedMessage(message(own), isStalled)).toBe(mood)
})

test('steps that the user stopped have not failed', () => {
  // Both blocks have the status error; only the error text tells a stopped step from a failed one.
  const reply = message({ blocks: [tool('search', 'error', 'Нет сети'), tool('shell', 'error', 'Остановлено'), tool('code', 'running')] })
  expect([failedToolCount(reply), runningBlockId(reply)]).toEqual([1, 'code'])
})

test('a reply of nothing but shortened history is told from others', () => {
  const compaction = { id: 'l:0', kind: 'legacy', content: { type: 'compaction' } }
  expect([[compaction], [], [compaction, { id: 'x', kind: 'text' }]].map((blocks) => isCompactionOnly(message({ status: 'done', blocks })))).toEqual([true, false, false])
})

test('a flight rises over both ends and lands on its target', () => {
  const [from, to] = [{ centre: [0, 500], size: 1 }, { centre: [600, 100], size: 2 }] as const
  expect(flightPose(from, to, 0)).toMatchObject({ centre: [0, 500], scaleX: 1 })
  const top = flightPose(from, to, 0.5)
  expect(top.centre[0]).toBeCloseTo(300)
  // The straight line would pass the middle at a height of 300. Smaller y is higher, so the flight
  // peaks 96 above it.
  expect(top.centre[1]).toBeCloseTo(300 - 96)
  expect(flightPose(from, to, 1)).toMatchObject({ centre: [600, expect.closeTo(100)], scaleX: expect.closeTo(2) })

  expect(buildOrbArc(1, 1)).toBeUndefined()
  expect([buildOrbArc(1000, 0)!, buildOrbArc(0, 100)!].map(({ duration, keyframes }) => [duration, keyframes[2]!.transform])).toEqual([
    [860, 'translate(500px, -72px) scale(0.86, 1.14)'], [590, 'translate(0px, -36px) scale(0.86, 1.14)'],
  ])
})
