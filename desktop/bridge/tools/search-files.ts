/*
 * Searches file contents by regular expression, with ripgrep where it is installed and with the
 * internal search otherwise. Both get the same `Search`, and both results pass through `inOrder`.
 */
import { fail } from '../errors.ts'
import { compileExpression, type Expression } from '../search/expression.ts'
import { searchInternal } from '../search/internal.ts'
import { inOrder, type Search } from '../search/match.ts'
import { searchWithRipgrep } from '../search/ripgrep.ts'
import { findBinary } from '../util/exec.ts'
import type { RunTool } from './context.ts'
import { pathMatcher } from './find-files.ts'

/**
 * Holds the promise, not its result, so simultaneous first calls share one lookup. A null answer
 * is kept as well: ripgrep installed later is not noticed until a restart.
 */
let ripgrep: Promise<string | null> | undefined

export const searchFiles: RunTool<'search_files'> = async (params, context) => {
  ripgrep ??= findBinary('rg')
  return searchWith(await ripgrep, params, context)
}

/** The same lines with `rg` and without it. */
export async function searchWith(rg: string | null, ...[params, context]: Parameters<typeof searchFiles>): ReturnType<typeof searchFiles> {
  const { pattern, caseSensitive, glob, limit = Infinity } = params
  const { workspace, signal } = context
  // Compiled even when ripgrep will do the work, so a bad pattern is refused alike in both cases.
  const expression = compile(pattern, caseSensitive)
  const search: Search = {
    workspace, pattern, caseSensitive, glob, signal,
    isWanted: wantedBy(glob),
    limit: Math.min(limit, workspace.limits.maxSearchMatches),
  }
  // When ripgrep gives no result at all, the internal search takes over.
  const found = rg ? await searchWithRipgrep(rg, search) : undefined
  return inOrder(found ?? await searchInternal(search, expression))
}

/** As with `rg`, a leading "!" names what is passed over. */
function wantedBy(glob?: string): (rel: string) => boolean {
  if (!glob) return () => true
  if (!glob.startsWith('!')) return pathMatcher(glob)
  // "!*.md" becomes a matcher for "*.md" with its answer reversed.
  const isPassedOver = pathMatcher(glob.slice(1))
  return (rel) => !isPassedOver(rel)
}

function compile(pattern: string, caseSensitive: boolean): Expression {
  try {
    return compileExpression(pattern, caseSensitive)
  } catch {
    return fail('invalid_params', 'Некорректное регулярное выражение', { pattern })
  }
}
