/*
 * Checks the choice of Russian plural forms.
 */
import { expect, test } from 'vitest'
import { russianPluralRule } from './plural'

// 111 counts by its last two digits, 11, so it takes "many" despite ending in 1.
test.each([
  [1, 0], [21, 0], [101, 0], [2, 1], [22, 1], [0, 2], [5, 2], [11, 2], [14, 2], [111, 2], [-1, 0],
])('%i takes form %i', (count, form) => {
  expect(russianPluralRule(count, 3)).toBe(form)
})

test('a message with fewer forms takes its last', () => {
  expect(russianPluralRule(5, 2)).toBe(1)
})
