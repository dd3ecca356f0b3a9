/*
 * Checks how links in an answer turn into numbered markers and how addresses are gathered from a
 * tool's output. The tests of `citeParenthesisedLinks` look at the returned text and at the array
 * it fills, since a marker's number is a place in that array.
 */
import { expect, test } from 'vitest'
import type { FeedSource } from './records'
import { citeParenthesisedLinks, extractLinks } from './sources'

const A = '[Сайт](https://www.a.example/x_(y))'
/**
 * In parentheses, the backticks of this title don't start code: the match begins before them and
 * takes the link whole.
 */
const B = '[`Array.map`](http://b.example)'

test.each([
  ['links in parentheses become markers', `Это так (${A}; ${B}), и ещё ( ${A} ).`, 'Это так[1][2], и ещё[1].', 2],
  ['other parentheses stay', `Смотри (здесь: ${A}) и ([файл](/x)), ${B}`, `Смотри (здесь: ${A}) и ([файл](/x)), ${B}`, 0],
  ['code in the text stays', `Пиши \`(${A})\` или \`\` \` (${A}) \`\` так (${B})`, `Пиши \`(${A})\` или \`\` \` (${A}) \`\` так[1]`, 1],
  ['a lone backtick begins no code', `a \` b\n\n(${A}) \` c`, 'a ` b\n\n[1] ` c', 1],
  ['fences stay, also in lists', `- ~~~md\n  (${A})\n\n  \`\`\`\n  (${A})\n  ~~~\n- (${B})`, `- ~~~md\n  (${A})\n\n  \`\`\`\n  (${A})\n  ~~~\n- [1]`, 1],
  ['what gives a line its shape stays', `1. (${A})\n\n~~~\nx\n~~~\n (${A})`, '1. [1]\n\n~~~\nx\n~~~\n[1]', 1],
  ['a fence that is still being written stays', `\`\`\`md\n(${A})`, `\`\`\`md\n(${A})`, 0],
])('%s', (_, text, shown, count) => {
  const sources: FeedSource[] = []
  expect(citeParenthesisedLinks(text, sources)).toBe(shown)
  // Counts addresses, not links: the first case has three links but two sources.
  expect(sources).toHaveLength(count)
})

test('a source has its title or its host, and the numbers go on from text to text', () => {
  const sources: FeedSource[] = []
  citeParenthesisedLinks('([ ](https://www.a.example/x))', sources)
  // `Б` is new and becomes 2; the known address keeps 1 and its first title.
  expect(citeParenthesisedLinks('([Б](https://b.example),[a](https://www.a.example/x))', sources)).toBe('[2][1]')
  expect(sources).toEqual([{ url: 'https://www.a.example/x', host: 'a.example', title: 'a.example' }, { url: 'https://b.example', host: 'b.example', title: 'Б' }])
})

test('titled links of an output come first, each address once, and eight at most', () => {
  // The first address ends in `).`, which is cut off; those of the titled links turn up again as
  // bare ones and are skipped.
  const output = 'https://b.example/1). <https://a.example/x> [Сайт](https://www.a.example/) [А](https://a.example/x)'
  expect(extractLinks(output).map(({ url, title }) => [url, title])).toEqual([
    ['https://www.a.example/', 'Сайт'], ['https://a.example/x', 'А'], ['https://b.example/1', 'b.example'],
  ])
  expect(extractLinks(Array.from({ length: 20 }, (_, index) => `https://a.example/${index}`).join(' '))).toHaveLength(8)
})
