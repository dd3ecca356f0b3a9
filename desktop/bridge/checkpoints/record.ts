import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { lstatAt } from '../files/directory.ts'
import { covers, type Recorded } from './checkpoint.ts'
import { storeContents } from './content.ts'
import { readFolder, type Folder } from './folder.ts'
import { describeRights, isLink, modeOf, rightsIn } from './modes.ts'
import { Reader } from './reader.ts'
import { failLate, isTimeout, LAST_REF, modify, type Entry, type ShadowRepository } from './shadow.ts'
import { StatIndex } from './stat-index.ts'

const TIMEOUT_MS = 60_000
const ATTEMPTS = 3

export interface RecordedNow {
  record: Recorded
  /** All files and links in it, with their modes. */
  files: StatIndex
  /** With their modes. */
  directories: Map<string, number>
}

/** Records the files of the folder as they are now, those of repositories inside it included. */
export async function recordFolder(shadow: ShadowRepository): Promise<RecordedNow> {
  for (let attempt = 1; ; attempt++) {
    await shadow.prepare()
    try {
      return await bringUpToDate(shadow)
    } catch (error) {
      if (attempt === ATTEMPTS || isTimeout(error)) throw error
      // It's only a memory: without it everything is read again.
      await rm(shadow.indexFile, { force: true })
    }
  }
}

/**
 * Teaches a record what is at paths that it doesn't hold: the folder's rules hide them, or there was no
 * room. Gives the files by path, and the commands that put them in its tree.
 */
export async function learn(shadow: ShadowRepository, record: Recorded, paths: string[]): Promise<{ files: Map<string, Entry>; commands: Buffer[] }> {
  const files = new Map<string, Entry>()
  const commands: Buffer[] = []
  for (const [path, found] of await storeContents(shadow, paths)) {
    if (found === 'unreadable') {
      record.skipped.add(path)
    } else if (found) {
      const mode = modeOf(found.stats)
      record.skipped.delete(path)
      record.rights.others.set(path, rightsIn(mode))
      files.set(path, { mode, blob: found.blob })
      commands.push(...modify(path, mode, found.blob))
    } else if (!covers(record, path)) {
      record.absent.add(path)
      await learnDirectories(shadow.root, record, path)
    }
  }
  return { files, commands }
}

/** Of those that lead to a new file: which are missing, and the deepest that is there. */
async function learnDirectories(root: string, record: Recorded, path: string): Promise<void> {
  if (path === '.') return
  const stats = await lstatAt(join(root, path)).catch(() => undefined)
  if (stats?.isDirectory()) return void record.directories.others.set(path, rightsIn(Number(stats.mode)))
  if (!stats) record.absent.add(path)
  await learnDirectories(root, record, dirname(path))
}

async function bringUpToDate(shadow: ShadowRepository): Promise<RecordedNow> {
  const late = AbortSignal.timeout(TIMEOUT_MS)
  const [folder, index, changed] = await Promise.all([readFolder(shadow.root, late), StatIndex.load(shadow.indexFile), shadow.findChanged()])
  const stale = new Set(changed)
  const gone = [...index.paths].filter((path) => !folder.files.has(path))
  const fresh = [...folder.files].filter((path) => !index.has(path) || stale.has(path))
  if (gone.length || fresh.length) {
    const reader = new Reader(shadow, index, folder.skipped, late)
    index.tree = await shadow.commit(LAST_REF, '', index.tree, reader.read(gone, fresh))
    await index.save()
  }
  // What has been read spares the next turn that part of the work.
  if (late.aborted) failLate()
  return { record: describeFolder(folder, index), files: index, directories: folder.directories }
}

function describeFolder({ directories, hidden, skipped }: Folder, index: StatIndex): Recorded {
  const files = [...index.paths].map((path): [string, number] => [path, index.modeOf(path)])
  const filled = new Set([...index.paths, ...directories.keys()].map(dirname))
  const rights = describeRights([...directories])
  for (const [path, mode] of directories) if (!filled.has(path)) rights.others.set(path, rightsIn(mode))
  return { tree: index.tree, skipped, hidden, absent: new Set(), rights: describeRights(files.filter(([, mode]) => !isLink(mode))), directories: rights }
}
