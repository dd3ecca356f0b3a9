/*
 * Streams git's diff through `NarrowDiff` and answers with text of bounded size. The checks on the
 * repository and the path come before the diff is run, and reading stops early once enough has
 * come.
 */
import { StringDecoder } from 'node:string_decoder'
import { NarrowDiff, WIDE_CONTEXT } from '../files/narrow-diff.ts'
import { readGit, requireRepo } from '../git.ts'
import { DENIED_PATHSPECS } from '../security/deny-list.ts'
import { resolvePath } from '../security/path-scope.ts'
import { requireOwnRepository } from '../security/repository-scope.ts'
import type { RunTool } from './context.ts'
import { startOf } from './read-file.ts'
import { HARD_READ_FACTOR } from './target.ts'

/** What belongs to the folder and is no secret file, also when the repository reaches further. */
export const gitDiff: RunTool<'git_diff'> = async ({ path, staged }, { workspace, signal }) => {
  const { root, limits: { maxFileBytes } } = workspace
  await requireRepo(root)
  const { rel } = await resolvePath(root, path)
  await requireOwnRepository(root)
  // `:(literal)` keeps a `*` or `[` in a file name from acting as a pattern.
  const args = ['--no-color', '--relative', `--unified=${WIDE_CONTEXT}`, ...(staged ? ['--staged'] : []), '--', rel ? `:(literal)${rel}` : '.', ...DENIED_PATHSPECS]

  const diff = new NarrowDiff()
  // A character split between two pieces is held back until its other bytes come.
  const decoder = new StringDecoder('utf8')
  const hasMore = await readGit(root, 'diff', args, signal, (piece) => {
    diff.push(decoder.write(piece))
    // Lengths count UTF-16 units, which never exceed the UTF-8 bytes; the exact cut follows below.
    return diff.text.length > maxFileBytes || diff.rest.length > HARD_READ_FACTOR * maxFileBytes
  })
  const text = diff.end()
  const isCut = Buffer.byteLength(text) > maxFileBytes
  return { diff: isCut ? startOf(text, maxFileBytes) : text, truncated: hasMore || isCut }
}
