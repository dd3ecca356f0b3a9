import { redactLines } from '../../../code-protocol/redaction.ts'
import { Breath } from '../util/breath.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { BUFFER_BYTES, readBlocks } from './text.ts'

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
export function lineReader(search: Search): (files: SearchedFile[]) => Promise<Match[]> {
  const buffers = Array.from({ length: AT_ONCE }, () => Buffer.allocUnsafe(BUFFER_BYTES))
  return async (files) => (await Promise.all(files.map((file, index) => findLines(file, buffers[index]!, search)))).flat()
}

async function findLines({ rel, abs, wanted }: SearchedFile, buffer: Buffer, { limit, signal }: Search): Promise<Match[]> {
  const matches: Match[] = []
  const breath = new Breath()
  const searchBlock = async (lines: string[], first: number) => {
    const found: number[] = []
    for (const [index, line] of lines.entries()) {
      if (breath.isDue) await breath.take()
      if (signal.aborted || matches.length + found.length > limit) break
      if (wanted.test(line, first + index)) found.push(index)
    }
    const shown = redactLines(lines, found.map((index) => [index, index + 1]))
    matches.push(...found.map((index, place) => ({ path: rel, line: first + index, text: shown[place]![0]!.slice(0, MAX_LINE_CHARS) })))
  }

  let first = 1
  try {
    for await (const { text, isLast } of readBlocks(abs, buffer)) {
      const next = isLast ? Infinity : first + countLines(text)
      if (text && wanted.mayMatch(text, first, next)) await searchBlock(text.replace(/\n$/, '').split('\n'), first)
      first = next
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
