import type { BigIntStats, Stats } from 'node:fs'
import { lstat, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readStart } from '../files/regular.ts'
import { atOnce } from '../util/at-once.ts'
import { knowsAbsence, type Recorded, type Rights } from './checkpoint.ts'
import { MAX_FILE_BYTES, readContent } from './content.ts'
import { isNoText, readFolder, type Folder } from './folder.ts'
import { failLate, isLink, isTimeout, LAST_REF, modify, remove, type ShadowRepository } from './shadow.ts'
import { StatIndex } from './stat-index.ts'

/**
 * New files beyond this size are recorded only while the folder's checkpoints take less than `ROOM_BYTES`
 * and a quarter of the free disk: somebody's photographs must not fill it a second time.
 */
const SMALL_FILE_BYTES = 1024 * 1024
const ROOM_BYTES = 2 * 1024 * 1024 * 1024

const TIMEOUT_MS = 60_000
const ATTEMPTS = 3

export interface RecordedNow {
  record: Recorded
  /** All files and links in it, with their modes. */
  files: StatIndex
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

/** Adds what is at these paths now to a record that doesn't hold them: the folder's rules hide them, say. */
export async function addToRecord(shadow: ShadowRepository, record: Recorded, paths: string[]): Promise<void> {
  async function* changes() {
    for (const path of paths) {
      const found = await readContent(join(shadow.root, path))
      if (found === 'unreadable') {
        record.skipped.add(path)
      } else if (found) {
        record.skipped.delete(path)
        const mode = Number(found.stats.mode)
        record.rights.others.set(path, mode & RIGHTS)
        yield modify(path, mode, found.bytes)
      } else if (!knowsAbsence(record, path)) {
        record.absent.add(path)
        const [directory, { mode }] = await findDirectory(shadow.root, path)
        record.directories.others.set(directory, mode & RIGHTS)
      }
    }
  }
  record.tree = await shadow.commit('refs/vesk/added', '', record.tree, changes())
}

/** The deepest that is there, of the directories that lead to a path. */
async function findDirectory(root: string, path: string): Promise<[string, Stats]> {
  const directory = dirname(path)
  const stats = await stat(join(root, directory)).catch(() => undefined)
  return stats?.isDirectory() ? [directory, stats] : findDirectory(root, directory)
}

async function bringUpToDate(shadow: ShadowRepository): Promise<RecordedNow> {
  const late = AbortSignal.timeout(TIMEOUT_MS)
  const started = Date.now()
  const [folder, index, changed] = await Promise.all([readFolder(shadow.root, late), StatIndex.load(shadow.indexFile), shadow.findChanged()])
  const stale = new Set(changed)
  const gone = [...index.paths].filter((path) => !folder.files.has(path))
  const fresh = [...folder.files].filter((path) => !index.has(path) || stale.has(path))
  if (gone.length || fresh.length) {
    const reader = new Reader(shadow, index, folder, started, late)
    index.tree = await shadow.commit(LAST_REF, '', index.tree, reader.read(gone, fresh))
    await index.save()
  }
  // What has been read spares the next turn that part of the work.
  if (late.aborted) failLate()
  const { hidden, skipped } = folder
  const files = [...index.paths].map((path) => [path, index.modeOf(path)] as const)
  const directories = rightsFrom([...folder.directories])
  for (const path of [...folder.empty, ...skipped.map(dirname)]) {
    const mode = folder.directories.get(path)
    if (mode !== undefined) directories.others.set(path, mode & RIGHTS)
  }
  const rights = rightsFrom(files.filter(([, mode]) => !isLink(mode)))
  return { files: index, record: { tree: index.tree, skipped: new Set(skipped), hidden, absent: new Set(), rights, directories } }
}

const RIGHTS = 0o7777

function rightsFrom(modes: (readonly [string, number])[]): Rights {
  const counts = new Map<number, number>()
  for (const [, mode] of modes) counts.set(mode & RIGHTS, (counts.get(mode & RIGHTS) ?? 0) + 1)
  const [usual] = [...counts].sort(([, one], [, other]) => other - one)[0] ?? []
  const others = modes.filter(([, mode]) => (mode & RIGHTS) !== usual)
  return { usual, others: new Map(others.map(([path, mode]) => [path, mode & RIGHTS])) }
}

/** So many small files are read side by side, each into a buffer that is used again. */
const AT_ONCE = 32
const BUFFER_BYTES = 64 * 1024
const LARGE_AT_ONCE = 8

interface LargeFile { path: string; size: number }

/** Reads what is new in a folder, as commands for git, and notes it in the index. */
class Reader {
  private readonly shadow: ShadowRepository
  private readonly index: StatIndex
  private readonly folder: Folder
  private readonly late: AbortSignal
  private readonly settledBefore: bigint
  private readonly leftOut: string[] = []

  constructor(shadow: ShadowRepository, index: StatIndex, folder: Folder, started: number, late: AbortSignal) {
    this.shadow = shadow
    this.index = index
    this.folder = folder
    this.late = late
    // The clock of a disk may be a little late.
    this.settledBefore = BigInt(Math.floor((started - 50) / 1000)) * 1_000_000_000n
  }

  async* read(gone: string[], fresh: string[]): AsyncGenerator<Buffer | string> {
    for (const path of gone) this.index.delete(path)
    yield gone.map(remove).join('')
    const others: string[] = []
    yield* this.readSmall(fresh, others)
    const large = await this.measure(others)
    yield* this.readLarge(await this.chooseByRoom(large))
    yield this.leftOut.map(remove).join('')
  }

  /** Most files are small. `others` gets the rest. */
  private async* readSmall(paths: string[], others: string[]): AsyncGenerator<Buffer> {
    const buffers = Array.from({ length: AT_ONCE }, () => Buffer.allocUnsafe(BUFFER_BYTES))
    for (let at = 0; at < paths.length && !this.late.aborted; at += AT_ONCE) {
      const portion = paths.slice(at, at + AT_ONCE)
      const found = await Promise.all(portion.map((path, index) => readStart(join(this.shadow.root, path), buffers[index]!)))
      yield Buffer.concat(portion.flatMap((path, index) => {
        const { bytes, stats } = found[index]!
        if (stats && bytes < BUFFER_BYTES) return this.take(path, stats, buffers[index]!.subarray(0, bytes))
        others.push(path)
        return []
      }))
    }
  }

  private async measure(paths: string[]): Promise<LargeFile[]> {
    const files: LargeFile[] = []
    await atOnce(AT_ONCE, paths, async (path) => {
      const stats = await lstat(join(this.shadow.root, path)).catch(() => undefined)
      if (stats && stats.size <= MAX_FILE_BYTES) files.push({ path, size: stats.size })
      else this.leaveOut(path, stats !== undefined || isNoText(path))
    })
    return files.sort((one, other) => one.size - other.size)
  }

  /** Of the large files that are new only the smallest, as many as there is room for. */
  private async chooseByRoom(files: LargeFile[]): Promise<LargeFile[]> {
    const isNew = ({ path, size }: LargeFile) => size > SMALL_FILE_BYTES && !this.index.has(path)
    if (!files.some(isNew)) return files
    let room = Math.min(ROOM_BYTES - await this.shadow.size(), await this.shadow.freeSpace() / 4)
    return files.filter((file) => {
      const hasRoom = !isNew(file) || (room -= file.size) >= 0
      if (!hasRoom) this.leaveOut(file.path, true)
      return hasRoom
    })
  }

  private async* readLarge(files: LargeFile[]): AsyncGenerator<Buffer> {
    if (!files.length) return
    const taken: { path: string; stats: BigIntStats }[] = []
    const readNext = async function* (this: Reader) {
      for (let at = 0; at < files.length && !this.late.aborted; at += LARGE_AT_ONCE) {
        const portion = files.slice(at, at + LARGE_AT_ONCE)
        const contents = await Promise.all(portion.map(({ path }) => readContent(join(this.shadow.root, path))))
        for (const [index, found] of contents.entries()) {
          const { path } = portion[index]!
          if (typeof found !== 'object') {
            this.leaveOut(path, found === 'unreadable')
            continue
          }
          taken.push({ path, stats: found.stats })
          yield found.bytes
        }
      }
    }
    const ids = await this.shadow.store(readNext.call(this))
    for (const [index, { path, stats }] of taken.entries()) yield this.take(path, stats, ids[index]!)
  }

  private take(path: string, stats: BigIntStats, content: Buffer | string): Buffer {
    this.index.set(path, stats, stats.ctimeNs < this.settledBefore)
    return modify(path, Number(stats.mode), content)
  }

  private leaveOut(path: string, isThere: boolean): void {
    this.index.delete(path)
    this.leftOut.push(path)
    if (isThere) this.folder.skipped.push(path)
  }
}
