/*
 * Checks the three forms in which a table leaves the page: CSV, spreadsheet XML and tabbed text.
 * The first two take rows of strings; the last takes rows of the tree, so its sources are parsed
 * first.
 */
import { expect, test } from 'vitest'
import { parseMarkdown } from './parse'
import { toCsv, toSpreadsheet, toTabbedText } from './table'

test('only cells that need it are quoted in CSV', () => {
  expect(toCsv([['a,b', 'c'], ['say "hi"', 'two\nlines']])).toBe('\uFEFF"a,b",c\n"say ""hi""","two\nlines"')
})

test('a spreadsheet holds texts, with markup shown as typed', () => {
  expect(toSpreadsheet([['<b> & "c"']])).toContain('<Row>\n<Cell><Data ss:Type="String">&lt;b&gt; &amp; "c"</Data></Cell>\n</Row>')
})

test.each([
  ['| a | b |\n|-|-|\n| **bold $x$** `code` | [link](https://a.example) |', 'a\tb\nbold $x$ code\tlink'],
  ['| | b |\n|-|-|\n| 1 | 2 |', '\n1\t2'],
])('copied as text, %j keeps its words', (source, text) => {
  const [table] = parseMarkdown(source).children
  expect(toTabbedText('children' in table! ? table.children : [])).toBe(text)
})
