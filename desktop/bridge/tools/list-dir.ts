import { lstat, stat } from 'node:fs/promises'
import type { ListDirResult } from '../../../code-protocol/tools.ts'
import { fail } from '../errors.ts'
import { walk, type WalkEntry } from '../files/walk.ts'
import { resolvePath } from '../security/path-scope.ts'
import type { RunTool } from './context.ts'

export const listDir: RunTool<'list_dir'> = async ({ path, depth }, { workspace, signal }) => {
  const directory = await resolvePath(workspace.root, path)
  if (!directory.exists) fail('not_found', 'Директория не найдена', { path: path ?? '.' })
  if (!(await stat(directory.abs)).isDirectory()) fail('invalid_params', 'Путь не является директорией', { path: directory.rel })

  const entries: WalkEntry[] = []
  let truncated = false
  for await (const entry of walk(workspace, { start: directory.rel, maxDepth: depth, signal })) {
    truncated = entries.length === workspace.limits.maxDirEntries
    if (truncated) break
    entries.push(entry)
  }
  return { entries: await Promise.all(entries.map(describe)), truncated }
}

async function describe({ rel, abs, type }: WalkEntry): Promise<ListDirResult['entries'][number]> {
  const stats = await lstat(abs).catch(() => undefined)
  if (!stats) return { path: rel, type }
  return { path: rel, type, ...(type === 'file' && { size: stats.size }), mtime: Math.trunc(stats.mtimeMs) }
}
