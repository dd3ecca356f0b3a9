import { createHash } from 'node:crypto'
import type { BigIntStats } from 'node:fs'
import { readFile, rename, utimes, writeFile } from 'node:fs/promises'
import { modeOf } from './modes.ts'
import { EMPTY_TREE } from './shadow.ts'

const HEADER_BYTES = 12
const MODE_AT = 24
const ID_AT = 40
const NAME_AT = 62
const CHECKSUM_BYTES = 20
/** It comes last; the tree's id stands before it. */
const TREE_AT = -2 * CHECKSUM_BYTES

/** Never older than a file: git would read again what was written since. */
const FAR_FUTURE = 2 ** 31 - 1

const EMPTY_BLOB = Buffer.from('e69de29bb2d1d6434b8b29ae775ad8c2e48c5391', 'hex')

/**
 * The state in which every file was when it was last recorded. It's an index of git's, because git compares
 * 50,000 files with one in less than a tenth of a second, and Node would need many times as long.
 */
export class StatIndex {
  /** What was recorded. */
  tree: string
  private readonly file: string
  private readonly bytes: Buffer
  /** Where an entry stands in `bytes`, or the entry itself if it's new. */
  private readonly entries = new Map<string, number | Buffer>()

  private constructor(file: string, bytes: Buffer) {
    this.file = file
    this.bytes = bytes
    this.tree = bytes.length ? bytes.toString('hex', bytes.length + TREE_AT, bytes.length - CHECKSUM_BYTES) : EMPTY_TREE
    let at = HEADER_BYTES
    for (let left = bytes.length && bytes.readUInt32BE(8); left > 0; left--) {
      const end = bytes.indexOf(0, at + NAME_AT)
      this.entries.set(bytes.toString('utf8', at + NAME_AT, end), at)
      at += sizeFor(end - at - NAME_AT)
    }
  }

  static async load(file: string): Promise<StatIndex> {
    const bytes = await readFile(file).catch(() => Buffer.alloc(0))
    // A power cut may have torn it.
    const isWhole = checksum(bytes.subarray(0, -CHECKSUM_BYTES)).equals(bytes.subarray(-CHECKSUM_BYTES))
    return new StatIndex(file, isWhole ? bytes : Buffer.alloc(0))
  }

  has(path: string): boolean {
    return this.entries.has(path)
  }

  /** Type and rights; 0 for a file that isn't in it. */
  modeOf(path: string): number {
    const entry = this.entries.get(path) ?? 0
    return typeof entry === 'number' ? entry && this.bytes.readUInt32BE(entry + MODE_AT) : entry.readUInt32BE(MODE_AT)
  }

  get paths(): Iterable<string> {
    return this.entries.keys()
  }

  /** `isSettled` is false for a file that may change once more within the second that git looks at. */
  set(path: string, stats: BigIntStats, isSettled: boolean): void {
    const name = Buffer.from(path)
    const entry = Buffer.allocUnsafe(sizeFor(name.length)).fill(0)
    const times = isSettled ? [stats.ctimeNs / SECOND, stats.ctimeNs % SECOND, stats.mtimeNs / SECOND, stats.mtimeNs % SECOND] : [0n, 0n, 0n, 0n]
    const fields = [...times, stats.dev, stats.ino, BigInt(modeOf(stats)), stats.uid, stats.gid, stats.size]
    fields.forEach((field, index) => entry.writeUInt32BE(Number(BigInt.asUintN(32, field)), index * 4))
    EMPTY_BLOB.copy(entry, ID_AT)
    entry.writeUInt16BE(Math.min(name.length, 0xFFF), NAME_AT - 2)
    name.copy(entry, NAME_AT)
    this.entries.set(path, entry)
  }

  delete(path: string): void {
    this.entries.delete(path)
  }

  async save(): Promise<void> {
    const header = Buffer.alloc(HEADER_BYTES)
    header.write('DIRC')
    header.writeUInt32BE(2, 4)
    header.writeUInt32BE(this.entries.size, 8)
    // An extension that git knows: the tree of so many entries, and of its subtrees nothing.
    const facts = Buffer.from(`\0${this.entries.size} 0\n`)
    const extension = Buffer.alloc(8)
    extension.write('TREE')
    extension.writeUInt32BE(facts.length + CHECKSUM_BYTES, 4)
    const body = Buffer.concat([header, ...this.inOrder(), extension, facts, Buffer.from(this.tree, 'hex')])
    await writeFile(`${this.file}.new`, Buffer.concat([body, checksum(body)]))
    await utimes(`${this.file}.new`, FAR_FUTURE, FAR_FUTURE)
    await rename(`${this.file}.new`, this.file)
  }

  private inOrder(): Buffer[] {
    return [...this.entries.keys()].sort().map((path) => {
      const entry = this.entries.get(path)!
      return typeof entry === 'number' ? this.bytes.subarray(entry, entry + sizeFor(Buffer.byteLength(path))) : entry
    })
  }
}

const SECOND = 1_000_000_000n

const checksum = (bytes: Buffer) => createHash('sha1').update(bytes).digest()

/** Of an entry with a name of so many bytes. */
const sizeFor = (nameBytes: number) => Math.ceil((NAME_AT + nameBytes + 1) / 8) * 8
