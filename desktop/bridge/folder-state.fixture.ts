import { lstat, readdir, readFile, readlink } from 'node:fs/promises'
import { join, relative } from 'node:path'

/** Everything of a folder that must come back: contents, links and rights, by path. `.git` apart. */
export async function folderState(root: string): Promise<Record<string, string>> {
  const state: Record<string, string> = {}
  for (const entry of await readdir(root, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    const rel = relative(root, path)
    if (entry.isDirectory() || rel.split('/').includes('.git')) continue
    const { mode, size } = await lstat(path)
    const content = entry.isSymbolicLink() ? `-> ${await readlink(path)}` : size > 30_000_000 ? `${size} bytes` : (await readFile(path)).toString('latin1')
    state[rel] = `${entry.isSymbolicLink() ? '' : (mode & 0o777).toString(8)} ${content}`
  }
  return state
}
