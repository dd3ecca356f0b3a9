import { constants, type BigIntStats } from 'node:fs'
import { lstat, open, type FileHandle } from 'node:fs/promises'

export interface OpenFile { handle: FileHandle; stats: BigIntStats }

/**
 * Opens a real path for reading. Undefined for anything but a regular file: a named pipe would
 * block the host for good, and a link was put there after the path had been checked.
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
    if (stats.isFile()) return { handle, stats }
  } catch (error) {
    await handle.close()
    throw error
  }
  await handle.close()
  return undefined
}

export async function readRegularFile(path: string): Promise<Buffer | undefined> {
  const file = await openRegularFile(path)
  if (!file) return undefined
  try {
    return await file.handle.readFile()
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
