import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import { readStart } from '../files/regular.ts'
import { walk, type WalkEntry } from '../files/walk.ts'
import { Breath } from '../util/breath.ts'
import type { Expression } from './expression.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { BUFFER_BYTES, readLines } from './text.ts'

/** So many files are read side by side. */
const AT_ONCE = 32

/** The search of a computer without `rg`. */
export async function searchInternal(search: Search, expression: Expression): Promise<SearchFilesResult> {
  const matches: Match[] = []
  const buffers = Array.from({ length: AT_ONCE }, () => Buffer.allocUnsafe(BUFFER_BYTES))
  const take = async (files: WalkEntry[]) => {
    const found = await Promise.all(files.map((file, index) => searchFile(file, buffers[index]!, search, expression)))
    matches.push(...found.flat())
  }
  let files: WalkEntry[] = []
  for await (const entry of walk(search.workspace, { includeDirs: false, signal: search.signal })) {
    if (entry.type !== 'file' || !search.isWanted(entry.rel)) continue
    files.push(entry)
    if (files.length < AT_ONCE) continue
    await take(files)
    files = []
    if (matches.length > search.limit) break
  }
  await take(files)
  return { matches: matches.slice(0, search.limit), truncated: matches.length > search.limit }
}

async function searchFile({ rel, abs }: WalkEntry, buffer: Buffer, { limit, signal }: Search, expression: Expression): Promise<Match[]> {
  const matches: Match[] = []
  let line = 0
  const breath = new Breath()
  const searchBlock = async (text: string) => {
    const lines = expression.mayMatch(text) ? text.split('\n') : []
    if (line === 0 && lines[0]) lines[0] = lines[0].replace(/^\uFEFF/, '')
    if (lines.at(-1) === '') lines.pop()
    for (const [index, each] of lines.entries()) {
      if (breath.isDue) await breath.take()
      if (signal.aborted || matches.length > limit) return
      if (expression.test(each)) matches.push({ path: rel, line: line + index + 1, text: each.slice(0, MAX_LINE_CHARS) })
    }
  }

  // Most files are small and hold nothing: only the others are opened with all care.
  const { bytes } = await readStart(abs, buffer)
  if (bytes < buffer.length) {
    const start = buffer.subarray(0, bytes)
    if (!bytes || start.includes(0) || !expression.mayMatch(start.toString('utf8'))) return matches
  }
  try {
    for await (const text of readLines(abs)) {
      if (signal.aborted || matches.length > limit) break
      await searchBlock(text)
      line += countLines(text)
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
