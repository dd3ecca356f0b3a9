import fs, { constants, promises, type BigIntStats, type Dirent } from 'node:fs'
import { basename, dirname } from 'node:path'
import { promisify } from 'node:util'
import { fail } from '../errors.ts'
import { IS_LINUX } from '../platform.ts'

/**
 * Works on the entries of the directory at a real path. A command that runs in the folder can put a link
 * in the place of any directory at any moment, and lead the host to where the command itself can't go:
 * so the directory is held, looked at once more, and every step starts from there.
 */
export async function inDirectory<T>(path: string, work: (directory: Directory) => Promise<T>): Promise<T> {
  if (!IS_LINUX) return work(new Directory(path, (step) => stepFrom(path, step)))
  const descriptor = await open(path, O_PATH | constants.O_DIRECTORY)
  try {
    if (!isAt(descriptor, path)) refuse()
    const held = pathTo(descriptor)
    return await work(new Directory(held, (step) => step(promises, held)))
  } finally {
    fs.closeSync(descriptor)
  }
}

/** Of what lies at a real path, a link not followed. */
export function lstatAt(path: string): Promise<BigIntStats> {
  return inDirectory(dirname(path), (directory) => directory.lstat(basename(path)))
}

/** Whoever opens a real path takes this along, and asks `isAt` before anything else. */
export const NO_LINKS = IS_LINUX ? constants.O_NOFOLLOW : 0x2000_0000 /* O_NOFOLLOW_ANY */

/** False when a link on the way has led to another place. On macOS it couldn't even be opened then. */
export function isAt(descriptor: number, path: string): boolean {
  if (!IS_LINUX) return true
  const place = fs.readlinkSync(pathTo(descriptor))
  // Another file may have taken its place since.
  return isSamePath(place, path) || place === `${path} (deleted)`
}

/** Does one thing with entries of the directory, to which `here` leads. */
type Step<T> = (files: Files, here: string) => Promise<T>
type Files = Pick<typeof promises, typeof USED[number]>

const USED = ['access', 'lstat', 'mkdir', 'readdir', 'rename', 'unlink'] as const

/** A directory that is held. Its entries go by their names alone. */
export class Directory {
  private readonly path: string
  private readonly take: <T>(step: Step<T>) => Promise<T>

  constructor(path: string, take: <T>(step: Step<T>) => Promise<T>) {
    this.path = path
    this.take = take
  }

  open(name: string, flags: number, mode?: number): Promise<promises.FileHandle> {
    return promises.open(`${this.path}/${name}`, flags | NO_LINKS, mode)
  }

  access(name: string, mode: number): Promise<void> {
    return this.take((files, here) => files.access(`${here}/${name}`, mode))
  }

  lstat(name: string): Promise<BigIntStats> {
    return this.take((files, here) => files.lstat(`${here}/${name}`, { bigint: true }))
  }

  readdir(): Promise<Dirent[]> {
    return this.take((files, here) => files.readdir(here, { withFileTypes: true }))
  }

  async mkdir(name: string): Promise<void> {
    await this.take((files, here) => files.mkdir(`${here}/${name}`))
  }

  rename(from: string, to: string): Promise<void> {
    return this.take((files, here) => files.rename(`${here}/${from}`, `${here}/${to}`))
  }

  unlink(name: string): Promise<void> {
    return this.take((files, here) => files.unlink(`${here}/${name}`))
  }
}

const open = promisify(fs.open)

/** Linux: whoever holds a directory need not be allowed to list it. Not among Node's constants. */
const O_PATH = 0x20_0000

/** Linux: leads to what is open, wherever that is by now. */
const pathTo = (descriptor: number) => `/proc/self/fd/${descriptor}`

/**
 * macOS has no such path: there the current directory is the one that is held. It's the whole host's, so
 * each step is done at once, before anything else has its turn.
 */
async function stepFrom<T>(path: string, step: Step<T>): Promise<T> {
  const before = process.cwd()
  process.chdir(path)
  try {
    if (!isSamePath(process.cwd(), path)) refuse()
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

function refuse(): never {
  fail('path_denied', 'На пути появилась ссылка, которая ведёт в другое место')
}
