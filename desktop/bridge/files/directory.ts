import fs, { constants, promises, type BigIntStats, type Dirent } from 'node:fs'
import { basename, dirname } from 'node:path'
import { promisify } from 'node:util'
import { IS_LINUX } from '../platform.ts'

/**
 * Does one thing in the directory at a real path: `here` leads there, whatever happens meanwhile. A command
 * that runs in the folder can put a link in the place of any directory at any moment, and lead the host to
 * where the command itself can't go. So the directory is held open, and looked at once more.
 */
export async function inDirectory<T>(path: string, step: Step<T>): Promise<T> {
  if (!IS_LINUX) return asCurrentDirectory(path, step)
  const descriptor = await open(path, O_PATH | constants.O_DIRECTORY)
  try {
    if (!isAt(descriptor, path)) throw nothingAt(path)
    return await step(promises, pathTo(descriptor))
  } finally {
    fs.closeSync(descriptor)
  }
}

/** Does one thing with what itself lies at a real path: `entry` leads there. */
export function onEntry<T>(path: string, step: Step<T>): Promise<T> {
  return inDirectory(dirname(path), (files, here) => step(files, `${here}/${basename(path)}`))
}

export const lstatAt = (path: string): Promise<BigIntStats> => onEntry(path, ({ lstat }, entry) => lstat(entry, { bigint: true }))
export const readdirAt = (path: string): Promise<Dirent[]> => inDirectory(path, ({ readdir }, here) => readdir(here, { withFileTypes: true }))
export const readlinkAt = (path: string): Promise<Buffer> => onEntry(path, ({ readlink }, entry) => readlink(entry, { encoding: 'buffer' }))
export const unlinkAt = (path: string): Promise<void> => onEntry(path, ({ unlink }, entry) => unlink(entry))

/** Opens or makes a file at a real path; a link is refused with `ELOOP`. */
export function openAt(path: string, flags: number, mode?: number): Promise<promises.FileHandle> {
  const openEntry = (entry: string) => promises.open(entry, flags | NO_LINKS, mode)
  return IS_LINUX ? onEntry(path, (_files, entry) => openEntry(entry)) : openEntry(path)
}

/** On macOS this is O_NOFOLLOW_ANY, which refuses links on the whole way. */
export const NO_LINKS = IS_LINUX ? constants.O_NOFOLLOW : 0x2000_0000

/** Whether what was opened at a real path, with `NO_LINKS`, lies there and nowhere else. */
export function isAt(descriptor: number, path: string): boolean {
  if (!IS_LINUX) return true
  const place = fs.readlinkSync(pathTo(descriptor))
  // Another file may have taken its place since.
  return isSamePath(place, path) || place === `${path} (deleted)`
}

/** Has to call all that it needs at once, without waiting in between. */
type Step<T> = (files: Files, path: string) => Promise<T>
type Files = Pick<typeof promises, typeof USED[number]>

const USED = ['access', 'chmod', 'lstat', 'mkdir', 'readdir', 'readlink', 'rename', 'rmdir', 'symlink', 'unlink'] as const

const open = promisify(fs.open)

/** Whoever holds a directory by this need not be allowed to list it. Not among Node's constants. */
const O_PATH = 0x20_0000

/** Linux has a path to whatever is open. */
const pathTo = (descriptor: number) => `/proc/self/fd/${descriptor}`

/**
 * For macOS, where only the current directory can be held. It is the whole host's: the step is done before
 * anything else has its turn.
 */
async function asCurrentDirectory<T>(path: string, step: Step<T>): Promise<T> {
  const before = process.cwd()
  process.chdir(path)
  try {
    if (!isSamePath(process.cwd(), path)) throw nothingAt(path)
    return step(doneAtOnce, '.')
  } finally {
    process.chdir(before)
  }
}

const doneAtOnce = Object.fromEntries(USED.map((name) => {
  const work = fs[`${name}Sync`] as (...args: unknown[]) => unknown
  return [name, async (...args: unknown[]) => work(...args)]
})) as unknown as Files

/** Some disks take a name in any case. On the others a neighbour may differ in nothing else. */
function isSamePath(place: string, path: string): boolean {
  if (place === path) return true
  if (place.toLowerCase() !== path.toLowerCase()) return false
  const [names, others] = [place.split('/'), path.split('/')]
  const end = names.findIndex((name, index) => name !== others[index]) + 1
  const [one, other] = [names, others].map((each) => fs.lstatSync(each.slice(0, end).join('/')))
  return one!.ino === other!.ino && one!.dev === other!.dev
}

function nothingAt(path: string): Error {
  return Object.assign(new Error(`A link leads away from ${path}`), { code: 'ENOENT' })
}
