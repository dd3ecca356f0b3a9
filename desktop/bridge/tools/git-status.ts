import type { GitStatusResult } from '../../../code-protocol/tools.ts'
import { readGit, requireRepo, runGit } from '../git.ts'
import type { RunTool } from './context.ts'

export const gitStatus: RunTool<'git_status'> = async (_params, { workspace: { root, limits }, signal }) => {
  await requireRepo(root)
  const pieces: Buffer[] = []
  let bytes = 0
  const [{ stdout: prefix }, truncated] = await Promise.all([
    runGit(root, 'rev-parse', ['--show-prefix'], { signal }),
    readGit(root, 'status', ['--porcelain=v1', '--branch', '-z', '--', '.'], signal, (piece) => {
      pieces.push(piece)
      bytes += piece.length
      return bytes > limits.maxFileBytes
    }),
  ])
  const output = Buffer.concat(pieces).toString('utf8')
  // A last name may be cut.
  const status = parseStatus(output.slice(0, output.lastIndexOf('\0') + 1), prefix.replace(/\n$/, ''))
  return truncated ? { ...status, truncated } : status
}

/**
 * Git ends each entry with a zero byte, so any name comes through as it is, and names files from the
 * repository's top: `prefix` leads from there to the folder.
 */
export function parseStatus(output: string, prefix = ''): GitStatusResult {
  const result: GitStatusResult = { branch: null, ahead: 0, behind: 0, files: [] }
  const entries = output.split('\0')
  for (let at = 0; at < entries.length; at++) {
    const entry = entries[at]!
    if (entry.startsWith('## ')) {
      const header = entry.slice(3).replace(/^No commits yet on /, '')
      const [branch] = header.split(/\.\.\.| /)
      const count = (word: string) => Number(new RegExp(`[[ ]${word} (\\d+)`).exec(header)?.[1] ?? 0)
      Object.assign(result, { branch: branch && branch !== 'HEAD' ? branch : null, ahead: count('ahead'), behind: count('behind') })
    } else if (entry) {
      const path = entry.slice(3)
      result.files.push({ path: path.startsWith(prefix) ? path.slice(prefix.length) : path, status: entry.slice(0, 2).trim() })
      // The old name of a renamed or copied file follows as an entry of its own.
      if (/[RC]/.test(entry.slice(0, 2))) at++
    }
  }
  return result
}
