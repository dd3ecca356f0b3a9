/*
 * Compares Markdown parsed as it grows with the same text parsed in one go. Saved answers,
 * hand-picked texts and random mixtures are fed in one character at a time, with a read after
 * each, because reading is what sets finished blocks aside. A block set aside too early then shows
 * up as a difference in the finished page.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { GrowingMarkdown } from './growing'
import { parseMarkdown } from './parse'

const folder = new URL('answers/', import.meta.url)
const answers = readdirSync(folder).map((name) => [name, readFileSync(new URL(name, folder), 'utf8')] as const)

const TRICKY = [
  'Before\n\\[\na\n\n- b\n\\]\nafter\n\nlast',
  '- a\n\n  b\n\n- c\n\n\n1. d\n   ```\n   $$\n\n   ```\nlazy\n\n\ttext',
  '```\n\\[\n\n~~~\n```\n\n    code\n\n    more\n\ntext\n---\n',
  '<!-- a\n\nb -->\n\n<div>\n*x*\n\n*y*</div>\n\n| a |\n|-|\n| `b\n\n> q\nlazy\n\n> r',
  // A terminal's progress goes back to the start of its line.
  'Installing:\n\n```\n10%\r50%\r100%\r\ndone\n```\n\nAll is there.\n\nNow start it.\n\nThen look.',
  'a $$ b\n\n$x$ \\( c\n\n\\[ d\n\ne\r\n\r\nf',
]

describe('a text that arrives piece by piece', () => {
  test.each([...answers, ...TRICKY.map((text) => [JSON.stringify(text).slice(0, 30), text] as const)])('ends in the page of the whole text wherever it stops: %s', (_, text) => {
    const growing = new GrowingMarkdown()
    // Each comparison parses the whole prefix again, so texts over 300 characters are compared at
    // every seventh length and at the end.
    const stride = text.length > 300 ? 7 : 1
    for (let length = 1; length <= text.length; length++) {
      growing.append(text[length - 1]!)
      growing.read()
      if (length % stride === 0 || length === text.length) {
        // `finish()` changes no state, so the same object can go on growing afterwards.
        expect(growing.finish(), text.slice(0, length).slice(-80)).toEqual(parseMarkdown(text.slice(0, length)))
      }
    }
  })

  test('keeps finished blocks as the same objects', () => {
    const growing = new GrowingMarkdown()
    growing.append('# Title\n\nFirst.\n\n- a\n- b\n\nSecond')
    const before = growing.read().flat()
    growing.append(' grows.\n\nThird')
    const after = growing.read().flat()
    expect(after).toHaveLength(5)
    // Only the heading and the first paragraph are certain at the first read; the list could still
    // go on after its blank line.
    expect(before.slice(0, 2).every((node, index) => node === after[index])).toBe(true)
    expect(growing.finish().children[3]).toBe(after[3])
  })

  // Ends of blocks that only a later line decides are easy to miss by thinking.
  test('ends in the page of the whole text for any mixture of marks', () => {
    const marks = ['\n', '\n\n', '\r', '\r\n', '- ', '1. ', '  ', '    ', '> ', '```', '$$', '\\[', '\\]', '$', 'word ', '| a |\n|---|\n', '|', '# ', '---', '**', '`', '[1]', '<!--', '-->', '!']
    // A fixed seed gives the same 1500 texts on each run, so a failure can be repeated.
    const next = randomNumbers(7)
    for (let round = 0; round < 1500; round++) {
      const text = Array.from({ length: 12 }, () => marks[Math.floor(next() * marks.length)]).join('')
      const growing = new GrowingMarkdown()
      for (const character of text) {
        growing.append(character)
        growing.read()
      }
      expect(growing.finish(), JSON.stringify(text)).toEqual(parseMarkdown(text))
    }
  })
})

function randomNumbers(seed: number) {
  return () => {
    // The product stays below 2^53, so the arithmetic is exact. The seed must not be 0, which
    // would stay 0.
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
}
