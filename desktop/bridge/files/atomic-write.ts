import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { inDirectory, onEntry, openAt, unlinkAt } from './directory.ts'
import { fileState, hasCode, stateOf, type FileState } from './regular.ts'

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
  const [directory, name] = [dirname(path), basename(path)]
  const temporary = temporaryName(name)
  writing.add(temporary)
  try {
    const state = await writeNew(join(directory, temporary), bytes, mode ?? await modeOf(path))
    if (expected !== undefined && await fileState(path) !== expected) throw new FileChangedError(path)
    await inDirectory(directory, ({ rename }, here) => rename(`${here}/${temporary}`, `${here}/${name}`))
    return { bytes: bytes.length, state }
  } catch (error) {
    await unlinkAt(join(directory, temporary)).catch(() => {})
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
  return isTemporary(path) && !writing.has(basename(path))
}

async function writeNew(path: string, bytes: Buffer, mode?: number): Promise<FileState> {
  const handle = await openAt(path, constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL, mode ?? 0o644)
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
async function modeOf(path: string): Promise<number | undefined> {
  try {
    const [{ mode }] = await onEntry(path, ({ lstat, access }, entry) => Promise.all([lstat(entry), access(entry, constants.W_OK)]))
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
