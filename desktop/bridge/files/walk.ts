import type { Dirent } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeniedEntry } from '../security/deny-list.ts'
import { isInside } from '../security/inside.ts'
import { isOwnData } from '../security/own-data.ts'
import { Breath } from '../util/breath.ts'
import type { Workspace } from '../workspace.ts'
import { readdirAt } from './directory.ts'

export interface WalkEntry {
  rel: string
  /** As listed: a link is not followed. */
  abs: string
  type: 'file' | 'dir' | 'symlink'
}

export interface WalkOptions {
  /** A directory of the folder, '' for its root. */
  start?: string
  maxDepth?: number
  includeDirs?: boolean
  signal?: AbortSignal
}

interface Directory { rel: string; depth: number; entries?: Promise<Dirent[]> }

/** So many directories are read ahead. */
const READ_AHEAD = 16

const byName = new Intl.Collator()

/**
 * What a tool may see of a folder, level by level: nothing ignored, nothing secret, no link that leads
 * outside. Links are listed, never entered.
 */
export async function* walk(workspace: Workspace, options: WalkOptions = {}): AsyncGenerator<WalkEntry> {
  const { start = '', maxDepth = Infinity, includeDirs = true, signal } = options
  const { root } = workspace
  const queue: Directory[] = [{ rel: start, depth: 0 }]
  const breath = new Breath()
  for (let at = 0; at < queue.length; at++) {
    if (signal?.aborted) return
    for (const next of queue.slice(at, at + READ_AHEAD)) next.entries ??= readDirectory(join(root, next.rel))
    const directory = queue[at]!
    const entries = await directory.entries!
    directory.entries = undefined
    for (const entry of entries) {
      // A folder may have endless ignore rules.
      if (breath.isDue) await breath.take()
      if (signal?.aborted) return
      const rel = directory.rel ? `${directory.rel}/${entry.name}` : entry.name
      const isDir = entry.isDirectory()
      if (await isHidden(workspace, rel, isDir)) continue
      const abs = join(root, rel)
      if (entry.isSymbolicLink()) {
        if (await leadsInside(root, abs)) yield { rel, abs, type: 'symlink' }
      } else if (isDir) {
        if (includeDirs) yield { rel, abs, type: 'dir' }
        if (directory.depth + 1 < maxDepth) queue.push({ rel, depth: directory.depth + 1 })
      } else {
        yield { rel, abs, type: 'file' }
      }
    }
  }
}

/** Whether the walk would come to this file: nothing on the way there is hidden. */
export async function isReached(workspace: Workspace, rel: string): Promise<boolean> {
  for (let end = rel.indexOf('/'); end >= 0; end = rel.indexOf('/', end + 1)) {
    if (await isHidden(workspace, rel.slice(0, end), true)) return false
  }
  return !await isHidden(workspace, rel, false)
}

/** In a directory that isn't hidden itself. */
async function isHidden({ root, ignore }: Workspace, rel: string, isDir: boolean): Promise<boolean> {
  return isDeniedEntry(rel) || isOwnData(root, rel) || ignore.isIgnored(rel, isDir)
}

async function readDirectory(path: string): Promise<Dirent[]> {
  const entries = await readdirAt(path).catch(() => [])
  return entries.sort((one, other) => byName.compare(one.name, other.name))
}

async function leadsInside(root: string, link: string): Promise<boolean> {
  return realpath(link).then((target) => isInside(root, target), () => false)
}
