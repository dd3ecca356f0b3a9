import { redactParts, type Range } from '../../../code-protocol/redaction.ts'
import { Breath } from '../util/breath.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { BUFFER_BYTES, readBlocks, type Block, type ReadStart } from './text.ts'

export interface SearchedFile { rel: string; abs: string; wanted: LineFilter }

/** Which lines of a file are wanted; they are counted from 1. */
export interface LineFilter {
  /** False: none of this text is, whose lines are `first` to `last`. */
  mayMatch(text: string, first: number, last: number): boolean
  test(line: string, number: number): boolean
  /** None is after this one. */
  end?: number
}

/** So many files are read side by side. */
export const AT_ONCE = 32

/** Gives the wanted lines of up to so many files, without secrets. */
export function lineReader(search: Search, read?: ReadStart): (files: SearchedFile[]) => Promise<Match[]> {
  const buffers = Array.from({ length: AT_ONCE }, () => Buffer.allocUnsafe(BUFFER_BYTES))
  return async (files) => (await Promise.all(files.map((file, index) => findLines(file, readBlocks(file.abs, buffers[index]!, read), search)))).flat()
}

async function findLines({ rel, wanted }: SearchedFile, blocks: AsyncIterable<Block>, { limit, signal }: Search): Promise<Match[]> {
  const matches: Match[] = []
  const breath = new Breath()
  /** The block before this one: a key may begin there, or the name of a value stand. */
  let before = ''
  const searchBlock = async (text: string, first: number) => {
    const found: { line: number; part: Range }[] = []
    for (let start = 0, line = first; start < text.length; line++) {
      if (breath.isDue) await breath.take()
      if (signal.aborted || matches.length + found.length > limit) break
      const end = text.indexOf('\n', start) + 1 || text.length + 1
      if (wanted.test(text.slice(start, end - 1), line)) found.push({ line, part: [before.length + start, before.length + end - 1] })
      start = end
    }
    if (!found.length) return
    const shown = redactParts(before + text, found.map(({ part }) => part))
    matches.push(...found.map(({ line }, index) => ({ path: rel, line, text: shown[index]!.slice(0, MAX_LINE_CHARS) })))
  }

  let first = 1
  try {
    for await (const { text, isLast } of blocks) {
      const next = isLast ? Infinity : first + countLines(text)
      if (wanted.mayMatch(text, first, next)) await searchBlock(text, first)
      first = next
      before = text
      if (signal.aborted || matches.length > limit || first > (wanted.end ?? Infinity)) break
    }
  } catch {
    // Gone, or unreadable from here on.
  }
  return matches
}

function countLines(text: string): number {
  let count = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) count++
  return count
}
