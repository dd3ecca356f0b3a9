/*
 * Checks inline marks, blocks and the settled end of a text, with parts written as short strings
 * to keep the tables readable.
 */
import { expect, test } from 'vitest'
import { findSettledEnd, parseInlineMarkup, parseMarkupBlocks, type InlinePart } from './markup'

test.each([
  ['a **b *c* d** e', 'a |b:b |b:i:c|b: d| e'],
  ['`*a* [1]` b', 'c:*a* [1]| b'],
  ['see [12] and [123] and [a]', 'see |<12>| and [123] and [a]'],
  ['growing [', 'growing '],
  ['growing [1', 'growing '],
  ['* star', 'i: star'],
])('inline: %j', (text, runs) => {
  // `|` separates parts. An unfinished marker at the end, such as `[1`, is held back, while
  // `[123]` stays text.
  expect(parseInlineMarkup(text).map(describePart).join('|')).toBe(runs)
})

test.each([
  ['one\ntwo\n\nthree', ['p one two', 'p three']],
  ['text\n- a\n• b\n1. c\nend', ['p text', 'ul a, b', 'ol c', 'p end']],
  ['#### four\n##### five\n#six', ['h four', 'p ##### five #six']],
  ['text\n  ```js\n# a\n\n- b', ['p text', 'code js # a\n\n- b']],
  ['```\na\n```\nb', ['code  a', 'p b']],
])('blocks: %j', (text, blocks) => {
  expect(parseMarkupBlocks(text).map((block) => {
    if (block.type === 'code') return `code ${block.lang} ${block.text}`
    if ('items' in block) return `${block.type} ${block.items.map((item) => item.map(describePart).join('')).join(', ')}`
    return `${block.type} ${block.inline.map(describePart).join('')}`
  })).toEqual(blocks)
})

test('a blank line settles a text only outside a fence', () => {
  // The first blank line ends at 3; the later one lies in an open fence and doesn't count.
  expect(findSettledEnd('a\n\nb\n```\n\nc')).toBe(3)
  // Here the fence closes, so the blank line after it settles everything up to 10.
  expect(findSettledEnd('```\n\n```\n\nrest')).toBe(10)
})

function describePart(part: InlinePart): string {
  // Citations have no text or styles, so they are told apart first.
  if ('cite' in part) return `<${part.cite}>`
  return `${part.bold ? 'b:' : ''}${part.italic ? 'i:' : ''}${part.code ? 'c:' : ''}${part.text}`
}
