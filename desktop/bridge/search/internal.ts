import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import { walk, type WalkEntry } from '../files/walk.ts'
import type { Expression } from './expression.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { readLines } from './text.ts'

/** So many files are read side by side. */
const AT_ONCE = 32

/** The search of a computer without `rg`. */
export async function searchInternal(search: Search, expression: Expression): Promise<SearchFilesResult> {
  const matches: Match[] = []
  const take = async (files: WalkEntry[]) => {
    const found = await Promise.all(files.map((file) => searchFile(file, search, expression)))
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

async function searchFile({ rel, abs }: WalkEntry, { limit, signal }: Search, expression: Expression): Promise<Match[]> {
  const matches: Match[] = []
  let line = 0
  try {
    for await (const text of readLines(abs)) {
      if (signal.aborted) break
      const lines = text.replace(/\n$/, '').split('\n')
      if (line === 0) lines[0] = lines[0]!.replace(/^\uFEFF/, '')
      if (text && expression.mayMatch(text)) {
        lines.forEach((each, index) => {
          if (matches.length <= limit && expression.test(each)) matches.push({ path: rel, line: line + index + 1, text: each.slice(0, MAX_LINE_CHARS) })
        })
      }
      if (matches.length > limit) break
      line += lines.length
    }
  } catch {
    // Unreadable, or gone by now.
  }
  return matches
}
