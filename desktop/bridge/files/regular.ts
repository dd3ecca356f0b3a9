import fs, { constants, type BigIntStats } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { isAt, lstatAt, NO_LINKS, openAt } from './directory.ts'

export interface OpenFile { handle: FileHandle; stats: BigIntStats }

/**
 * Opens a real path for reading. Undefined for anything but a regular file: a named pipe would
 * block the host for good, and a link was put there, or on the way, after the path had been checked.
 */
export async function openRegularFile(path: string): Promise<OpenFile | undefined> {
  let handle: FileHandle
  try {
    handle = await openAt(path, constants.O_RDONLY | constants.O_NONBLOCK)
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

interface Start { bytes: number; stats?: BigIntStats }

/**
 * The start of a regular file into a buffer; gives the number of its bytes and the file's state, which
 * is missing for what can't be read or lies elsewhere. Whoever reads every file of a folder wants this:
 * plain descriptors take a fraction of the time, and what is asked of an open one waits for no disk.
 */
export function readStart(path: string, buffer: Buffer): Promise<Start> {
  const nothing = { bytes: 0 }
  return new Promise((resolve) => {
    fs.open(path, constants.O_RDONLY | constants.O_NONBLOCK | NO_LINKS, (failure, descriptor) => {
      if (failure) return resolve(nothing)
      const stats = regularFileAt(descriptor, path)
      const finish = (found: Start) => {
        quietly(() => fs.closeSync(descriptor))
        resolve(found)
      }
      if (!stats) return finish(nothing)
      fs.read(descriptor, buffer, 0, buffer.length, 0, (error, bytes) => finish(error ? nothing : { bytes, stats }))
    })
  })
}

/**
 * The same for files that most likely lie in memory: they are read at once, in a fraction of the time that
 * it takes to hand them to another thread. Should the disk be slow all the same, nothing else waits for it
 * any longer than `msLeft`.
 */
export function memoryReader(msLeft: number): (path: string, buffer: Buffer) => Start | Promise<Start> {
  return (path, buffer) => {
    if (msLeft <= 0) return readStart(path, buffer)
    const started = performance.now()
    const found = readStartNow(path, buffer)
    msLeft -= performance.now() - started
    return found
  }
}

function readStartNow(path: string, buffer: Buffer): Start {
  const descriptor = quietly(() => fs.openSync(path, constants.O_RDONLY | constants.O_NONBLOCK | NO_LINKS))
  if (descriptor === undefined) return { bytes: 0 }
  const stats = regularFileAt(descriptor, path)
  const bytes = stats && quietly(() => fs.readSync(descriptor, buffer, 0, buffer.length, 0))
  quietly(() => fs.closeSync(descriptor))
  return bytes === undefined ? { bytes: 0 } : { bytes, stats }
}

function regularFileAt(descriptor: number, path: string): BigIntStats | undefined {
  const stats = quietly(() => fs.fstatSync(descriptor, { bigint: true }))
  return stats?.isFile() && quietly(() => isAt(descriptor, path)) ? stats : undefined
}

/** An error that leaves a callback would end the host. */
function quietly<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch {
    return undefined
  }
}

/** Tells one content of a path from the next without reading it; '' when nothing is there. */
export type FileState = string

export function stateOf(stats: BigIntStats): FileState {
  return `${stats.ino}:${stats.size}:${stats.mtimeNs}`
}

export async function fileState(path: string): Promise<FileState> {
  try {
    return stateOf(await lstatAt(path))
  } catch (error) {
    if (hasCode(error, 'ENOENT', 'ENOTDIR')) return ''
    throw error
  }
}

export function hasCode(error: unknown, ...codes: string[]): boolean {
  return error instanceof Error && 'code' in error && codes.includes(String(error.code))
}
