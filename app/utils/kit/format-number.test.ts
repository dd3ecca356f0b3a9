/*
 * Checks grouping, decimal commas, signs, exponents and the shortening to thousands.
 */
import { expect, test } from 'vitest'
import { formatCompactNumber, formatNumber } from './format-number'

test.each([
  [1234567.5, '1 234 567,5'], [-1000, '-1 000'], [Infinity, '0'], [999, '999'], [1e21, '1 000 000 000 000 000 000 000'],
])('%d is written %s', (value, text) => {
  // The table has plain spaces for legibility; the real output has no-break ones.
  expect(formatNumber(value)).toBe(text.replaceAll(' ', '\u00A0'))
})

// Thousands are cut, not rounded: -15500 gives -15.
test.each([
  [9999, '9 999'], [10000, '10 тыс.'], [1234567, '1 234 тыс.'], [-15500, '-15 тыс.'], [1500.5, '1 500,5'], [Number.NaN, '0'],
])('%d is %s for short', (value, text) => {
  expect(formatCompactNumber(value)).toBe(text.replaceAll(' ', '\u00A0'))
})
