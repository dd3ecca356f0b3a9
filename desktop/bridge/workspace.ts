import { createHash } from 'node:crypto'
import { realpath, stat } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { DEFAULT_LIMITS, type Limits } from '../../code-protocol/limits.ts'
import { IgnoreStore } from './security/ignore.ts'

/** A connected folder, opened for the tools. `root` is its real path. */
export interface Workspace {
  id: string
  root: string
  name: string
  ignore: IgnoreStore
  limits: Limits
}

export function workspaceId(root: string): string {
  return `ws_${createHash('sha256').update(root).digest('hex').slice(0, 16)}`
}

export async function openWorkspace(dir: string, limits: Limits = DEFAULT_LIMITS): Promise<Workspace> {
  const root = await realFolder(dir)
  return { id: workspaceId(root), root, name: basename(root), ignore: new IgnoreStore(root), limits }
}

/** The folders that can be opened, each once, whatever paths lead there. */
export async function openWorkspaces(dirs: string[]): Promise<Workspace[]> {
  const opened = new Map<string, Workspace>()
  for (const dir of dirs) {
    const workspace = await openWorkspace(dir).catch(() => undefined)
    if (workspace) opened.set(workspace.id, workspace)
  }
  return [...opened.values()]
}

/** The folder's real path, or the failure that names it. */
export async function realFolder(dir: string): Promise<string> {
  const path = resolve(dir)
  const isFolder = await stat(path).then((found) => found.isDirectory(), () => false)
  if (!isFolder) throw new Error(`Папка не найдена: ${path}`)
  return realpath(path)
}
