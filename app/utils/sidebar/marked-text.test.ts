/*
 * Checks how found text is cut into pieces, both by marks and by a query, with hits shown in
 * brackets.
 */
import { expect, test } from 'vitest'
import { type MarkedPiece, markQuery, splitHighlights } from './marked-text'

const shown = (pieces: MarkedPiece[]) => pieces.map(({ text, hit }) => hit ? `[${text}]` : text).join('|')

test.each([['a<b>c', 'a|[b]|c'], ['<a><b>c<d', '[a]|[b]|c|[d]'], ['plain', 'plain'], ['', '']])('the marks of %s: %s', (text, pieces) => {
  expect(shown(splitHighlights(text, ['<', '>']))).toBe(pieces)
})

// Matching ignores case but keeps the title's own letters. Hits don't overlap: after `aa` the
// search goes on behind it.
test.each([['Поездка в Казань', ' ЗАЙ', 'Поездка в Казань'], ['Казань, казань', 'каз', '[Каз]|ань, |[каз]|ань'], ['aaa', 'aa', '[aa]|a'], ['Чат', ' ', 'Чат']])('in %s the query %j: %s', (title, query, pieces) => {
  expect(shown(markQuery(title, query))).toBe(pieces)
})
