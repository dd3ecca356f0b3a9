/*
 * Version parts compare as numbers, so 10 beats 9; a missing or unreadable part counts as zero.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './versions'

test.each([
  ['2026.1120.0', '2026.1120.0', 0], ['2026.1120', '2026.1120.0', 0], ['2026.1119.9', '2026.1120.0', -1], ['2026.1120.10', '2026.1120.9', 1], ['1.x', '1.0', 0],
])('%s against %s: %i', (a, b, result) => {
  expect(compareVersions(a, b)).toBe(result)
})
