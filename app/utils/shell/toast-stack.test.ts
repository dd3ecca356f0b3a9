/*
 * Checks where the entries of a toast stack stand, collapsed and expanded, and how far a swipe
 * must go to dismiss one.
 */
import { expect, test } from 'vitest'
import { isSwipedAway, placeInStack } from './toast-stack'

test('collapsed, three of five show behind each other; expanded, all stand below each other', () => {
  const heights = [72, 50, 90, 72, 72]
  const places = (isExpanded: boolean) => heights.map((_, index) => placeInStack(index, heights, isExpanded))
  expect(places(false).map(({ offset, isVisible }) => (isVisible ? offset : null))).toEqual([0, 9, 18, null, null])
  expect(places(false).map(({ scale }) => scale).slice(0, 3)).toEqual([1, 0.95, 0.9])
  // Each offset adds the heights in front and a gap of 8 for each: 72 + 8 = 80, then 80 + 50 + 8 =
  // 138.
  expect(places(true).map(({ offset }) => offset)).toEqual([0, 80, 138, 236, 316])
})

test.each([[80, 0, false], [-91, 0, true], [0, -36, false], [0, -37, true]])('swiped by %i and %i it goes: %s', (dx, dy, gone) => {
  expect(isSwipedAway(dx, dy)).toBe(gone)
})
