/*
 * Checks that case and outer blanks don't change a name's colour, that names spread over the
 * palette, and that blank ones share a fallback.
 */
import { expect, test } from 'vitest'
import { avatarColor } from './avatar-color'

test('a name keeps its colour however it is written', () => {
  expect(avatarColor(' АННА ')).toBe(avatarColor('анна'))
  expect(new Set(['анна', 'борис', 'вера', 'глеб', 'дарья'].map(avatarColor)).size).toBeGreaterThan(2)
  expect([avatarColor(''), avatarColor(null)]).toEqual(['#cabf94', '#cabf94'])
  // 32-bit FNV-1a of "a" is published as 0xe40c292c.
  expect(avatarColor('A')).toBe('#7b8fd1')
})
