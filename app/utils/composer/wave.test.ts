/*
 * Checks how levels shrink or stretch into bars. Six levels in three bars peak at 0.8, 0.4 and 0,
 * which gives 1, 0.5 and the floor 0.08.
 */
import { expect, test } from 'vitest'
import { restingBars } from '~/utils/composer/wave'

test.each([
  ['the loudest of each bar counts, and all are measured by the loudest', [0.1, 0.8, 0.2, 0.4, 0, 0], 3, [1, 0.5, 0.08]],
  ['a quiet recording stays low', [0.15, 0.15], 2, [0.5, 0.5]],
  ['fewer levels than bars repeat', [0.6, 0.3], 4, [1, 1, 0.5, 0.5]],
  ['nothing was measured', [], 2, [0.1, 0.1]],
])('%s', (_, levels, count, bars) => {
  expect(restingBars(levels, count)).toEqual(bars)
})
