import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import type { Workspace } from '../workspace.ts'

export interface Search {
  workspace: Workspace
  pattern: string
  caseSensitive: boolean
  /** Which files are searched; the tool's own glob, for `rg` to narrow by. */
  glob: string | undefined
  isWanted: (rel: string) => boolean
  limit: number
  signal: AbortSignal
}

export type Match = SearchFilesResult['matches'][number]

/** Of a matched line so many characters are given. */
export const MAX_LINE_CHARS = 1000

export function inOrder({ matches, truncated }: SearchFilesResult): SearchFilesResult {
  const byPlace = (one: Match, other: Match) => one.path === other.path ? one.line - other.line : one.path < other.path ? -1 : 1
  return { matches: matches.toSorted(byPlace), truncated }
}
