/*
 * Walks a directory down to the asked depth, then looks up size and time of what was found. The
 * lookups are grouped by parent, so each directory is opened once for all its entries.
 */
import { basename, dirname } from 'node:path'
import type { ListDirResult } from '../../../code-protocol/tools.ts'
import { fail } from '../errors.ts'
import { inDirectory, lstatAt } from '../files/directory.ts'
import { walk, type WalkEntry } from '../files/walk.ts'
import { resolvePath } from '../security/path-scope.ts'
import type { RunTool } from './context.ts'

export const listDir: RunTool<'list_dir'> = async ({ path, depth }, { workspace, signal }) => {
  const directory = await resolvePath(workspace.root, path)
  if (!directory.exists) fail('not_found', 'Директория не найдена', { path: path ?? '.' })
  if (!(await lstatAt(directory.abs)).isDirectory()) fail('invalid_params', 'Путь не является директорией', { path: directory.rel })

  const entries: WalkEntry[] = []
  let truncated = false
  for await (const entry of walk(workspace, { start: directory.rel, maxDepth: depth, signal })) {
    // Set only when an entry arrives beyond the limit: with a limit of 3, three entries end as
    // complete, and a fourth is dropped and marks the list as cut.
    truncated = entries.length === workspace.limits.maxDirEntries
    if (truncated) break
    entries.push(entry)
  }
  const byDirectory = Map.groupBy(entries, ({ abs }) => dirname(abs))
  return { entries: (await Promise.all([...byDirectory].map(describe))).flat(), truncated }
}

/** The entries of one directory. */
async function describe([path, entries]: [string, WalkEntry[]]): Promise<ListDirResult['entries']> {
  // An entry that vanished since the walk, or a whole directory that can't be opened, still gets
  // listed, with path and type alone.
  const found = await inDirectory(path, ({ lstat }, here) => {
    return Promise.all(entries.map(({ abs }) => lstat(`${here}/${basename(abs)}`).catch(() => undefined)))
  }).catch(() => [])
  return entries.map(({ rel, type }, index) => {
    const stats = found[index]
    if (!stats) return { path: rel, type }
    return { path: rel, type, ...(type === 'file' && { size: stats.size }), mtime: Math.trunc(stats.mtimeMs) }
  })
}
