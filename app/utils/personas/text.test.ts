/*
 * Checks how a persona's text is cut into paragraphs and into spoken or acted segments, and pins
 * the hue computed for some names.
 */
import { expect, test } from 'vitest'
import { personaHue, splitParagraphs, splitPersonaActions } from './text'

test('paragraphs end at blank lines, however many and whatever spaces they hold', () => {
  expect(splitParagraphs('one\nstill one\n \n\n\t\ntwo\r\n\r\nthree')).toEqual(['one\nstill one', 'two', 'three'])
  expect(splitParagraphs(' \n\n ')).toEqual([])
})

test.each([
  ['*smiles* Hello', ['!*smiles*', ' Hello']],
  ['Well *nods* yes', ['Well ', '!*nods*', ' yes']],
  ['2 ** 3', ['2 ** 3']],
  ['*no\nend*', ['*no\nend*']],
  ['', []],
])('actions of %j', (text, segments) => {
  // A leading "!" marks an action, so one list of strings checks text, order and flag together.
  expect(splitPersonaActions(text).map((segment) => (segment.action ? '!' : '') + segment.text)).toEqual(segments)
})

// Without letters the hash keeps its start value: 2166136261 % 12 is 1, hence 40.
test.each([['abc', 340], ['', 40], ['Ника', 310], ['Дед', 190], ['🦊', 280]])('the hue of %j is %i: letters are hashed whole, not byte by byte', (name, hue) => {
  expect(personaHue(name)).toBe(hue)
})
