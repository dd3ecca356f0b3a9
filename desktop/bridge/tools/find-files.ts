/*
 * Walks the workspace's files and collects the relative paths that match a glob, up to the smaller
 * of the caller's limit and the folder's own.
 */
import { posix } from 'node:path'
import { fail } from '../errors.ts'
import { walk } from '../files/walk.ts'
import { globToRegExp, type Pattern } from '../security/glob.ts'
import type { RunTool } from './context.ts'

export const findFiles: RunTool<'find_files'> = async ({ glob, limit = Infinity }, { workspace, signal }) => {
  const matches = pathMatcher(glob)
  const most = Math.min(limit, workspace.limits.maxDirEntries)
  const paths: string[] = []
  for await (const { rel } of walk(workspace, { includeDirs: false, signal })) {
    if (!matches(rel)) continue
    // Cut only when a further match turns up: with a limit of 1 and a single match `truncated`
    // stays false.
    if (paths.length === most) return { paths, truncated: true }
    paths.push(rel)
  }
  return { paths, truncated: false }
}

/** A glob without "/" is for the name alone, in any directory. */
export function pathMatcher(glob: string): (rel: string) => boolean {
  // The walked paths carry no `./`, so a glob that kept it would match nothing.
  const wanted = glob.replace(/^\.\//, '')
  let pattern: Pattern
  try {
    pattern = globToRegExp(wanted, false)
  } catch {
    return fail('invalid_params', 'Некорректный шаблон имён', { glob })
  }
  return wanted.includes('/') ? (rel) => pattern.test(rel) : (rel) => pattern.test(posix.basename(rel))
}
