/*
 * Reads the files and links at the given paths and hands their bytes to the shadow repository.
 * `readContent` sorts each path into content, 'unreadable' or undefined; content streams into one
 * `store` call, and the other two outcomes go straight into the result. Stats wait in `read` until
 * the blobs are known.
 */
import type { BigIntStats } from 'node:fs'
import { join } from 'node:path'
import { lstatAt, readlinkAt } from '../files/directory.ts'
import { hasCode, openRegularFile } from '../files/regular.ts'
import type { ShadowRepository } from './shadow.ts'

/** Larger files are left out of every checkpoint. */
export const MAX_FILE_BYTES = 20 * 1024 * 1024

const AT_ONCE = 8

/** A file or link whose content git has. */
export interface Stored { stats: BigIntStats; blob: string }

/** By path; undefined where neither a file nor a link is. What takes too long is missing. */
export async function storeContents(shadow: ShadowRepository, paths: string[], late?: AbortSignal): Promise<Map<string, Stored | 'unreadable' | undefined>> {
  const found = new Map<string, Stored | 'unreadable' | undefined>()
  const read: [string, BigIntStats][] = []
  async function* contents() {
    // Lateness is checked between portions of eight: with 20 paths and an abort during the first,
    // paths 8 to 19 get no key at all, which differs from a key holding undefined.
    for (let at = 0; at < paths.length && !late?.aborted; at += AT_ONCE) {
      const portion = paths.slice(at, at + AT_ONCE)
      for (const [index, content] of (await Promise.all(portion.map((path) => readContent(join(shadow.root, path))))).entries()) {
        if (typeof content === 'object') {
          read.push([portion[index]!, content.stats])
          yield content.bytes
        } else found.set(portion[index]!, content)
      }
    }
  }
  const blobs = paths.length ? await shadow.store(contents()) : []
  // Pairs by position, so blobs must come back in the order the contents were yielded.
  read.forEach(([path, stats], index) => found.set(path, { stats, blob: blobs[index]! }))
  return found
}

async function readContent(abs: string): Promise<{ stats: BigIntStats; bytes: Buffer } | 'unreadable' | undefined> {
  try {
    const stats = await lstatAt(abs)
    if (stats.isDirectory()) return undefined
    if (stats.isSymbolicLink()) return { stats, bytes: await readlinkAt(abs) }
    // A file of exactly 20971520 bytes is still read; one byte more makes it 'unreadable'.
    const file = stats.isFile() && stats.size <= MAX_FILE_BYTES ? await openRegularFile(abs) : undefined
    if (!file) return 'unreadable'
    try {
      return { stats: file.stats, bytes: await file.handle.readFile() }
    } finally {
      await file.handle.close()
    }
  } catch (error) {
    return hasCode(error, 'ENOENT', 'ENOTDIR') ? undefined : 'unreadable'
  }
}
