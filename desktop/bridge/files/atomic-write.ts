import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import { access, open, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { fileState, hasCode, isAt, placeOf, stateOf, type FileState } from './regular.ts'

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
export async function writeFileAtomic(
  path: string, content: Buffer | string, expected?: FileState, mode?: number,
): Promise<{ bytes: number; state: FileState }> {
  const bytes = typeof content === 'string' ? Buffer.from(content) : content
  const known = mode ?? await modeOf(path)
  const temporary = join(dirname(path), temporaryName(basename(path)))
  writing.add(temporary)
  try {
    const handle = await open(temporary, 'wx', known ?? 0o644)
    let state: FileState
    try {
      if (!await isAt(handle, temporary)) {
        await rm(await placeOf(handle, temporary), { force: true })
        throw new FileChangedError(path)
      }
      await handle.writeFile(bytes)
      // The process's mask has cut the rights of the new file. Some disks know none.
      if (known !== undefined) await handle.chmod(known).catch(() => {})
      await handle.sync()
      state = stateOf(await handle.stat({ bigint: true }))
    } finally {
      await handle.close()
    }
    if (expected !== undefined && await fileState(path) !== expected) throw new FileChangedError(path)
    await rename(temporary, path)
    return { bytes: bytes.length, state }
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  } finally {
    writing.delete(temporary)
  }
}

/** A file that a write is about to put in place. */
export function isTemporary(path: string): boolean {
  return /^\..*\.[0-9a-f]{12}\.vesk-tmp$/s.test(basename(path))
}

/** One that a killed write left behind. */
export function isLeftover(path: string): boolean {
  return isTemporary(path) && !writing.has(path)
}

/** The rights to keep, or none for a new file. A file that the user protected stays as it is. */
async function modeOf(path: string): Promise<number | undefined> {
  try {
    const { mode } = await stat(path)
    await access(path, constants.W_OK)
    return mode & 0o777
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
