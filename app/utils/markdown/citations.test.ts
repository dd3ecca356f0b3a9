/*
 * Checks which bracketed numbers become citations and how a host gets its colour and letter.
 */
import { expect, test } from 'vitest'
import { hostHue, hostInitial, splitCitations } from './citations'

test.each([
  ['known [1][2].', ['known', 1, 2, '.']],
  ['[3] and [0] and [01] [a]', ['[3] and [0] and [01] [a]']],
  ['[2] begins', [2, ' begins']],
])('two sources in %j', (text, pieces) => {
  // With two sources, `[3]`, `[0]` and `[01]` all stay text.
  expect(splitCitations(text, 2)).toEqual(pieces)
})

test('a host has its own colour and letter', () => {
  expect(hostHue('ab')).toBe(`oklch(0.6 0.12 ${(97 * 31 + 98) % 360})`)
  expect([hostInitial('www.ya.example'), hostInitial('я.example'), hostInitial('')]).toEqual(['Y', 'Я', '•'])
})
