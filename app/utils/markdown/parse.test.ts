/*
 * Compares parsed texts with trees printed on one line by `describeNode`, then checks which trees
 * the cache keeps. The first part calls `parseMarkdown`, which leaves the cache alone, so the
 * second part starts with an empty one and can count its entries exactly.
 */
import { describe, expect, test } from 'vitest'
import type { MarkdownNode } from './nodes'
import { cachedMarkdownAst, parseMarkdown } from './parse'

// Each node as its kind and what it holds: `p(words <m x>)`.
test.each([
  ['It costs $5 and $10', 'p(It costs $5 and $10)'],
  ['5$, $ x$, $x$, $\\alpha + б$, $скорость$', 'p(5$, $ x$, <inlineMath x>, <inlineMath \\alpha + б>, $скорость$)'],
  ['\\( a \\) and \\(скорость\\)', 'p(<inlineMath a> and (скорость))'],
  ['\\[a\nb\\]\nafter', '<math a\nb> p(after)'],
  ['Before $$a$$ after', 'p(Before <math a> after)'],
  ['\\[a\\].', '<math a.>'],
  ['$$ alone\n\n$x$', 'p($$ alone) p(<inlineMath x>)'],
  ['`$a$` https://a.example/$b$', 'p(<inlineCode $a$> link:https://a.example/$b$(https://a.example/$b$))'],
  ['a <b>b</b>', 'p(a <html <b>>b<html </b>>)'],
  ['<p>\na</p>', 'p(<html <p>\na</p>>)'],
  ['[x](javascript:alert(1)) [y](//a.example) [z](/chat/1)', 'p(x y link:/chat/1(z))'],
  ['see README.md or www.a.example', 'p(see README.md or link:http://www.a.example(www.a.example))'],
  ['[1] and ~~gone~~\n\n[1]: https://a.example', 'p([1] and ~~gone~~) p([1]: link:https://a.example(https://a.example))'],
  ['3. a\n4. b', 'list:3(listItem(p(a)) listItem(p(b)))'],
  ['|a|b|\n|-|-:|\n|1 \\| 2|', 'table(tableRow(tableCell(a) tableCell(b)) tableRow(tableCell(1 | 2) tableCell()))'],
  ['```ts title\n  a\n```', '<code:ts   a>'],
])('%j', (text, tree) => {
  expect(parseMarkdown(text).children.map(describeNode).join(' ')).toBe(tree)
})

describe('finished texts', () => {
  test('are parsed once; the one that was not asked for the longest goes first', () => {
    const first = cachedMarkdownAst('text 0')
    const second = cachedMarkdownAst('text 1')
    // After this loop `text 0` to `text 499` fill the cache to its limit of 500, with nothing
    // dropped yet.
    for (let number = 2; number < 500; number++) cachedMarkdownAst(`text ${number}`)
    // This check is also a use: it moves `text 0` to the end and leaves `text 1` as the next to go
    // when `text 500` arrives.
    expect(cachedMarkdownAst('text 0')).toBe(first)
    cachedMarkdownAst('text 500')
    expect(cachedMarkdownAst('text 0')).toBe(first)
    // A tree that is parsed again is a new object, which `toBe` tells apart even when its content
    // is equal.
    expect(cachedMarkdownAst('text 1')).not.toBe(second)
  })
})

function describeNode(node: MarkdownNode): string {
  const kind = node.type === 'paragraph' ? 'p' : node.type
  // The keys are tested for being there, not for having a value: a fence without a language prints
  // as `code:undefined`.
  const detail = 'url' in node ? `:${node.url}` : 'lang' in node ? `:${node.lang}` : 'start' in node ? `:${node.start}` : ''
  if (node.type === 'text') return node.value
  if ('value' in node) return `<${kind}${detail} ${node.value}>`
  if (!('children' in node)) return `<${kind}>`
  // Words bring their own spaces, so children of these kinds are joined without a gap; other
  // children are set apart by one.
  const isText = ['paragraph', 'link', 'tableCell'].includes(node.type)
  return `${kind}${detail}(${node.children.map(describeNode).join(isText ? '' : ' ')})`
}
