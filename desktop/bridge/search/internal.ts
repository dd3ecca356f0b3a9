/*
 * Walks the workspace and reads the wanted files in batches, gathering matches until there are
 * more than `limit`. That surplus is what shows the result to be truncated; it is cut off at the
 * end.
 */
import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import { walk } from '../files/walk.ts'
import type { Expression } from './expression.ts'
import { AT_ONCE, lineReader, type SearchedFile } from './lines.ts'
import type { Match, Search } from './match.ts'

/** The search of a computer without `rg`. */
export async function searchInternal(search: Search, wanted: Expression): Promise<SearchFilesResult> {
  const { workspace, signal, isWanted, limit } = search
  const matches: Match[] = []
  const read = lineReader(search)
  let files: SearchedFile[] = []
  for await (const { rel, abs, type } of walk(workspace, { includeDirs: false, signal })) {
    if (type !== 'file' || !isWanted(rel)) continue
    files.push({ rel, abs, wanted })
    // `lineReader` has `AT_ONCE` buffers, so a batch must not be larger.
    if (files.length < AT_ONCE) continue
    matches.push(...await read(files))
    files = []
    if (matches.length > limit) break
  }
  // Reads the last, incomplete batch; after the `break` it is empty.
  matches.push(...await read(files))
  return { matches: matches.slice(0, limit), truncated: matches.length > limit }
}
