import { redactLines, type Range } from '../../../code-protocol/redaction.ts'

const CONTEXT = 3

/** To be asked of git: so many lines around a change show whether it lies within a private key. */
export const WIDE_CONTEXT = 100

/** Takes git's diff with wide context as it comes, and keeps it with the usual one and without secrets. */
export class NarrowDiff {
  text = ''
  /** The last hunk, which may go on. */
  rest = ''

  push(piece: string): void {
    // What a hunk has of a file never begins like this.
    const start = /(?<=\n)(?:@@|diff |\* )/g
    start.lastIndex = Math.max(0, this.rest.length - 'diff '.length)
    this.rest += piece
    let done = 0
    for (let found = start.exec(this.rest); found; found = start.exec(this.rest)) {
      this.text += narrow(this.rest.slice(done, found.index))
      done = found.index
    }
    this.rest = this.rest.slice(done)
  }

  end(): string {
    return this.text + narrow(this.rest)
  }
}

/** "@@ -1,4 +1,5 @@". A conflict is compared with more than one old file, and its lines have a sign for each. */
const HEADER = /^(@@+) ([-+,\d ]+) @@+/

function narrow(section: string): string {
  const [, marks, places] = HEADER.exec(section) ?? []
  if (!marks || !places) return section
  const columns = marks.length - 1
  const lines = section.replace(/\n$/, '').split('\n').slice(1)
  const shown = withoutSecrets(lines, columns)
  /** The number of each file's next line. */
  const next = places.split(' ').map((place) => Number(/\d+/.exec(place)![0]))
  let at = 0
  const moveTo = (end: number) => {
    for (; at < end; at++) for (const file of next.keys()) if (hasLine(file, lines[at]!.slice(0, columns))) next[file]!++
    return [...next]
  }
  return changesOf(lines, columns).map(([from, to]) => {
    const starts = moveTo(from)
    const ends = moveTo(to)
    const numbers = starts.map((start, file) => `${file < columns ? '-' : '+'}${start}${ends[file] === start + 1 ? '' : `,${ends[file]! - start}`}`)
    return [`${marks} ${numbers.join(' ')} ${marks}`, ...shown.slice(from, to), ''].join('\n')
  }).join('')
}

/** The new file comes last. "\ No newline at end of file" is no line of any. */
function hasLine(file: number, signs: string): boolean {
  if (signs.startsWith('\\')) return false
  return signs.includes('-') ? signs[file] === '-' : signs[file] !== '+'
}

/** The changed lines with their context. */
function changesOf(lines: string[], columns: number): Range[] {
  const changes: Range[] = []
  for (const [index, line] of lines.entries()) {
    const last = changes.at(-1)
    // "\ No newline at end of file" belongs to the line before it.
    if (line.startsWith('\\') && last?.[1] === index) last[1]++
    if (!/[-+]/.test(line.slice(0, columns))) continue
    const end = Math.min(index + 1 + CONTEXT, lines.length)
    if (last && last[1] >= index - CONTEXT) last[1] = end
    else changes.push([Math.max(0, index - CONTEXT), end])
  }
  // What a merge took over from one side as it was is no conflict.
  return changes.filter(([from, to]) => [...Array(columns).keys()].every((column) => lines.slice(from, to).some((line) => /[-+]/.test(line[column]!))))
}

/** Each side is a text by itself: only so a key that was replaced by another is known for two. */
function withoutSecrets(lines: string[], columns: number): string[] {
  const result = [...lines]
  for (const other of ['+', '-']) {
    const side = [...lines.keys()].filter((index) => !lines[index]!.slice(0, columns).includes(other))
    const texts = side.map((index) => lines[index]!.slice(columns))
    const redacted = redactLines(texts, texts.map((_, place) => [place, place + 1]))
    for (const [place, index] of side.entries()) {
      if (redacted[place]![0] !== texts[place]) result[index] = lines[index]!.slice(0, columns) + redacted[place]![0]
    }
  }
  return result
}
