import { constants, type BigIntStats } from 'node:fs'
import { lstat, open, readlink, realpath, type FileHandle } from 'node:fs/promises'
import { IS_LINUX } from '../platform.ts'

export interface OpenFile { handle: FileHandle; stats: BigIntStats }

/**
 * Opens a real path for reading. Undefined for anything but a regular file: a named pipe would
 * block the host for good, and a link was put there, or on the way, after the path had been checked.
 */
export async function openRegularFile(path: string): Promise<OpenFile | undefined> {
  let handle: FileHandle
  try {
    handle = await open(path, constants.O_RDONLY | constants.O_NONBLOCK | constants.O_NOFOLLOW)
  } catch (error) {
    // A socket, and a link.
    if (hasCode(error, 'ENXIO', 'ELOOP')) return undefined
    throw error
  }
  try {
    const stats = await handle.stat({ bigint: true })
    if (stats.isFile() && await isAt(handle, path)) return { handle, stats }
  } catch (error) {
    await handle.close()
    throw error
  }
  await handle.close()
  return undefined
}

/**
 * Whether an open file really lies at this path. A command that runs in the folder can put a link in
 * the place of a directory at any moment, and lead the host to where the command itself can't go.
 */
export async function isAt(handle: FileHandle, path: string): Promise<boolean> {
  const actual = await (IS_LINUX ? readlink(`/proc/self/fd/${handle.fd}`) : realpath(path)).catch(() => realpath(path))
  // Some file systems take a name in any case.
  return actual.toLowerCase() === path.toLowerCase()
}

/** The whole file, or its first bytes. */
export async function readRegularFile(path: string, maxBytes = Infinity): Promise<Buffer | undefined> {
  const file = await openRegularFile(path)
  if (!file) return undefined
  try {
    return await (file.stats.size > maxBytes ? readBytes(file.handle, maxBytes) : file.handle.readFile())
  } finally {
    await file.handle.close()
  }
}

/** From `position` on; fewer bytes than asked for only at the file's end. */
export async function readBytes(handle: FileHandle, bytes: number, position = 0): Promise<Buffer> {
  const content = Buffer.allocUnsafe(bytes)
  let filled = 0
  while (filled < bytes) {
    const { bytesRead } = await handle.read(content, filled, bytes - filled, position + filled)
    if (!bytesRead) break
    filled += bytesRead
  }
  return content.subarray(0, filled)
}

/** Tells one content of a path from the next without reading it; '' when nothing is there. */
export type FileState = string

export function stateOf(stats: BigIntStats): FileState {
  return `${stats.ino}:${stats.size}:${stats.mtimeNs}`
}

export async function fileState(path: string): Promise<FileState> {
  try {
    return stateOf(await lstat(path, { bigint: true }))
  } catch (error) {
    if (hasCode(error, 'ENOENT', 'ENOTDIR')) return ''
    throw error
  }
}

export function hasCode(error: unknown, ...codes: string[]): boolean {
  return error instanceof Error && 'code' in error && codes.includes(String(error.code))
}
