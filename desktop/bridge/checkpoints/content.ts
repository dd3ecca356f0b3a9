import type { BigIntStats } from 'node:fs'
import { lstat, readlink } from 'node:fs/promises'
import { hasCode, openRegularFile } from '../files/regular.ts'
import { hasOwnParent } from '../security/path-scope.ts'

/** Larger files are left out of every checkpoint. */
export const MAX_FILE_BYTES = 20 * 1024 * 1024

export interface Content { stats: BigIntStats; bytes: Buffer }

/** A file's or a link's content. Undefined: neither is there. */
export async function readContent(abs: string): Promise<Content | 'unreadable' | undefined> {
  try {
    const stats = await lstat(abs, { bigint: true })
    // Behind a link on the way lies another place, perhaps outside of the folder.
    if (stats.isDirectory() || !await hasOwnParent(abs)) return undefined
    if (stats.isSymbolicLink()) return { stats, bytes: await readlink(abs, { encoding: 'buffer' }) }
    return stats.isFile() && stats.size <= MAX_FILE_BYTES ? await readFile(abs) : 'unreadable'
  } catch (error) {
    return hasCode(error, 'ENOENT', 'ENOTDIR') ? undefined : 'unreadable'
  }
}

async function readFile(abs: string): Promise<Content | 'unreadable'> {
  const file = await openRegularFile(abs)
  if (!file) return 'unreadable'
  try {
    return { stats: file.stats, bytes: await file.handle.readFile() }
  } finally {
    await file.handle.close()
  }
}
