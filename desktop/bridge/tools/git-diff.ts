import { fail } from '../errors.ts'
import { requireRepo, runGit } from '../git.ts'
import { DENIED_PATHSPECS } from '../security/deny-list.ts'
import { resolvePath } from '../security/path-scope.ts'
import { requireOwnRepository } from '../security/repository-scope.ts'
import type { RunTool } from './context.ts'

/** What belongs to the folder and is no secret file, also when the repository reaches further. */
export const gitDiff: RunTool<'git_diff'> = async ({ path, staged }, { workspace, signal }) => {
  const { root, limits } = workspace
  await requireRepo(root)
  const { rel } = await resolvePath(root, path)
  await requireOwnRepository(root)
  const args = ['--no-color', '--relative', ...(staged ? ['--staged'] : []), '--', rel ? `:(literal)${rel}` : '.', ...DENIED_PATHSPECS]

  // The beginning counts: git is stopped as soon as there is more than that.
  const pieces: Buffer[] = []
  let bytes = 0
  const enough = new AbortController()
  const { code, stderr } = await runGit(root, 'diff', args, {
    signal: AbortSignal.any([signal, enough.signal]),
    maxOutputBytes: 4096,
    onOutput(stream, piece) {
      if (stream !== 'stdout' || bytes > limits.maxFileBytes) return
      pieces.push(piece)
      bytes += piece.length
      if (bytes > limits.maxFileBytes) enough.abort()
    },
  })
  const truncated = bytes > limits.maxFileBytes
  if (code !== 0 && !truncated) fail('internal', `git diff завершился с ошибкой: ${stderr.slice(0, 200)}`)
  return { diff: Buffer.concat(pieces).subarray(0, limits.maxFileBytes).toString('utf8'), truncated }
}
