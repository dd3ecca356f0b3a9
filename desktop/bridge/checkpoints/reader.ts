import type { BigIntStats } from 'node:fs'
import { join } from 'node:path'
import { lstatAt } from '../files/directory.ts'
import { memoryReader } from '../files/regular.ts'
import { atOnce } from '../util/at-once.ts'
import { Breath } from '../util/breath.ts'
import { MAX_FILE_BYTES, storeContents } from './content.ts'
import { isNoText } from './folder.ts'
import { modeOf } from './modes.ts'
import { modify, remove, type ShadowRepository } from './shadow.ts'
import type { StatIndex } from './stat-index.ts'

/**
 * New files beyond this size are recorded only while the folder's checkpoints take less than `ROOM_BYTES`
 * and a quarter of the free disk: somebody's photographs must not fill it a second time.
 */
const SMALL_FILE_BYTES = 1024 * 1024
const ROOM_BYTES = 2 * 1024 * 1024 * 1024

/** So many files below this size are read side by side, each into a buffer that is used again. */
const AT_ONCE = 32
const BUFFER_BYTES = 64 * 1024
/** A portion of them holds up everything else for no longer than this. */
const PORTION_MS = 10

interface Measured { path: string; size: number }

/** Reads what is new in a folder: as commands for git, and into the index. */
export class Reader {
  private readonly buffers = Array.from({ length: AT_ONCE }, () => Buffer.allocUnsafe(BUFFER_BYTES))
  private readonly breath = new Breath()
  private readonly shadow: ShadowRepository
  private readonly index: StatIndex
  private readonly skipped: Set<string>
  private readonly late: AbortSignal
  private readonly settledBefore: bigint

  /** `skipped` gets the files that are there, but can't be recorded. */
  constructor(shadow: ShadowRepository, index: StatIndex, skipped: Set<string>, late: AbortSignal) {
    this.shadow = shadow
    this.index = index
    this.skipped = skipped
    this.late = late
    // Git looks at whole seconds, and the clock of a disk may be a little late.
    this.settledBefore = BigInt(Math.floor((Date.now() - 50) / 1000)) * 1_000_000_000n
  }

  async* read(gone: string[], fresh: string[]): AsyncGenerator<Buffer | string> {
    for (const path of gone) this.index.delete(path)
    yield gone.map(remove).join('')
    const others: string[] = []
    for (let at = 0; at < fresh.length && !this.late.aborted; at += AT_ONCE) yield await this.readSmall(fresh.slice(at, at + AT_ONCE), others)
    const large = await this.chooseByRoom(await this.measure(others))
    for (const [path, found] of await storeContents(this.shadow, large, this.late)) {
      if (typeof found === 'object') yield* this.take(path, found.stats, found.blob)
      else this.leaveOut(path, found === 'unreadable')
    }
    yield fresh.filter((path) => !this.index.has(path)).map(remove).join('')
  }

  /** Most files are small. `others` gets the rest. */
  private async readSmall(paths: string[], others: string[]): Promise<Buffer> {
    if (this.breath.isDue) await this.breath.take()
    const read = memoryReader(PORTION_MS)
    const found = await Promise.all(paths.map((path, index) => read(join(this.shadow.root, path), this.buffers[index]!)))
    return Buffer.concat(paths.flatMap((path, index) => {
      const { bytes, stats } = found[index]!
      if (stats?.size === BigInt(bytes)) return this.take(path, stats, this.buffers[index]!.subarray(0, bytes))
      others.push(path)
      return []
    }))
  }

  /** The smallest first. */
  private async measure(paths: string[]): Promise<Measured[]> {
    const files: Measured[] = []
    await atOnce(AT_ONCE, paths, async (path) => {
      const stats = await lstatAt(join(this.shadow.root, path)).catch(() => undefined)
      if (stats && stats.size <= MAX_FILE_BYTES) files.push({ path, size: Number(stats.size) })
      else this.leaveOut(path, stats !== undefined || isNoText(path))
    })
    return files.sort((one, other) => one.size - other.size)
  }

  private async chooseByRoom(files: Measured[]): Promise<string[]> {
    const isNew = ({ path, size }: Measured) => size > SMALL_FILE_BYTES && !this.index.has(path)
    let room = files.some(isNew) ? Math.min(ROOM_BYTES - await this.shadow.size(), await this.shadow.freeSpace() / 4) : 0
    const chosen: string[] = []
    for (const file of files) {
      if (!isNew(file) || (room -= file.size) >= 0) chosen.push(file.path)
      else this.leaveOut(file.path, true)
    }
    return chosen
  }

  private take(path: string, stats: BigIntStats, content: Buffer | string): Buffer[] {
    this.index.set(path, stats, stats.ctimeNs < this.settledBefore)
    return modify(path, modeOf(stats), content)
  }

  private leaveOut(path: string, isThere: boolean): void {
    this.index.delete(path)
    if (isThere) this.skipped.add(path)
  }
}
