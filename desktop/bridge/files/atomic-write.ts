import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import { basename, dirname } from 'node:path'
import { inDirectory, type Directory } from './directory.ts'
import { hasCode, stateOf, stateOfNothing, type FileState } from './regular.ts'

const SUFFIX = '.vesk-tmp'
const LONGEST_NAME = 255

/** Somebody else wrote the file since the caller looked at it. Nothing was changed. */
export class FileChangedError extends Error {
  override readonly name = 'FileChangedError'
}

const writing = new Set<string>()

/**
 * Puts the whole content in place of the file at a real path, or leaves the file as it was. With
 * `expected`, only a file that is still in this state is replaced.
 */
export function writeFileAtomic(
  path: string, content: Buffer | string, expected?: FileState, mode?: number,
): Promise<{ bytes: number; state: FileState }> {
  const bytes = typeof content === 'string' ? Buffer.from(content) : content
  const name = basename(path)
  const temporary = temporaryName(name)
  return inDirectory(dirname(path), async (directory) => {
    writing.add(temporary)
    try {
      const state = await writeNew(directory, temporary, bytes, mode ?? await modeOf(directory, name))
      const isExpected = expected === undefined || await directory.lstat(name).then(stateOf, stateOfNothing) === expected
      if (!isExpected) throw new FileChangedError(path)
      await directory.rename(temporary, name)
      return { bytes: bytes.length, state }
    } catch (error) {
      await directory.unlink(temporary).catch(() => {})
      throw error
    } finally {
      writing.delete(temporary)
    }
  })
}

/** A file that a write is about to put in place. */
export function isTemporary(path: string): boolean {
  return /^\..*\.[0-9a-f]{12}\.vesk-tmp$/s.test(basename(path))
}

/** One that a killed write left behind. */
export function isLeftover(path: string): boolean {
  return isTemporary(path) && !writing.has(basename(path))
}

async function writeNew(directory: Directory, name: string, bytes: Buffer, mode?: number): Promise<FileState> {
  const handle = await directory.open(name, constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL, mode ?? 0o644)
  try {
    await handle.writeFile(bytes)
    // The process's mask has cut the rights of the new file. Some disks know none.
    if (mode !== undefined) await handle.chmod(mode).catch(() => {})
    await handle.sync()
    return stateOf(await handle.stat({ bigint: true }))
  } finally {
    await handle.close()
  }
}

/** The rights to keep, or none for a new file. A file that the user protected stays as it is. */
async function modeOf(directory: Directory, name: string): Promise<number | undefined> {
  try {
    const { mode } = await directory.lstat(name)
    await directory.access(name, constants.W_OK)
    return Number(mode) & 0o777
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return undefined
    throw error
  }
}

function temporaryName(name: string): string {
  const end = `.${randomBytes(6).toString('hex')}${SUFFIX}`
  let start = name
  while (Buffer.byteLength(start) > LONGEST_NAME - end.length - 1) start = start.slice(0, -1)
  return `.${start}${end}`
}
