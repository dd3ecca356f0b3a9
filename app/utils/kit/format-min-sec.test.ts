/*
 * Checks clamping at zero, rounding, and minutes that run past an hour.
 */
import { expect, test } from 'vitest'
import { formatMinSec } from './format-min-sec'

test.each([[-3, '0:00'], [59.5, '1:00'], [600, '10:00'], [3725, '62:05']])('%d s are %s', (seconds, text) => {
  expect(formatMinSec(seconds)).toBe(text)
})
