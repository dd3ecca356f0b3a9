// What one streamed piece costs at different lengths of an answer, next to parsing the whole text again for it.
import { readdirSync, readFileSync } from 'node:fs'
import MarkdownIt from 'markdown-it'
import { marked } from 'marked'
import { GrowingMarkdown } from './growing.ts'

const PIECE = 12
const ROUNDS = 15
const folder = new URL('answers/', import.meta.url)
const answers = readdirSync(folder).map((name) => readFileSync(new URL(name, folder), 'utf8')).join('\n\n')
const markdownIt = new MarkdownIt({ html: true, linkify: true })

const texts = [10, 20, 50, 100, 1000].map((kilobytes) => ({ kilobytes, text: answers.repeat(kilobytes / 2).slice(0, kilobytes * 1000) }))
const best = texts.map(() => ({ piece: Infinity, taking: Infinity, markdownIt: Infinity, marked: Infinity }))

// All lengths take turns and the best round counts, so that a busy machine is unfair to none.
for (let round = 0; round < ROUNDS; round++) {
  for (const [index, { text }] of texts.entries()) {
    const times = best[index]!
    times.piece = Math.min(times.piece, streamAfter(text))
    times.taking = Math.min(times.taking, takeFrom(text))
    times.markdownIt = Math.min(times.markdownIt, timeOf(() => markdownIt.parse(text, {})))
    times.marked = Math.min(times.marked, timeOf(() => marked.lexer(text)))
  }
}

console.table(Object.fromEntries(texts.map(({ kilobytes }, index) => [`${kilobytes} KB`, {
  'one piece, ms': round(best[index]!.piece),
  'finding it in a joined string, ms': round(best[index]!.taking),
  'markdown-it, whole text, ms': round(best[index]!.markdownIt),
  'marked, whole text, ms': round(best[index]!.marked),
}])))
console.log(`A piece at 1 MB costs ${round(best.at(-1)!.piece / best[0]!.piece)} times the piece at 10 KB.`)

/** Mean time of a piece while all the answers arrive once more after the text. */
function streamAfter(text: string): number {
  const growing = new GrowingMarkdown()
  growing.append(`${text}\n\n`)
  growing.read()
  const start = performance.now()
  for (let at = 0; at < answers.length; at += PIECE) {
    growing.append(answers.slice(at, at + PIECE))
    growing.read()
  }
  return (performance.now() - start) / Math.ceil(answers.length / PIECE)
}

/**
 * Screens are given the whole text each time, at most ten times a second. The browser joins a string that grew by
 * `+=` only when it is read: that copy is the one cost that grows with the answer.
 */
function takeFrom(text: string): number {
  let source = text
  let length = 0
  const start = performance.now()
  for (let piece = 0; piece < 50; piece++) {
    const taken = source
    source += answers.slice(0, PIECE)
    length += source.startsWith(taken) ? source.slice(taken.length).length : 0
  }
  if (length !== 50 * PIECE) throw new Error('pieces were lost')
  return (performance.now() - start) / 50
}

function timeOf(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

function round(value: number): number {
  return Number(value.toFixed(3))
}
