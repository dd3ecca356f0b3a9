import { constants } from 'node:fs'
import { access, lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { fail } from '../errors.ts'
import { isLeftover, isTemporary } from '../files/atomic-write.ts'
import { hasCode, readStart } from '../files/regular.ts'
import { runGit } from '../git.ts'
import { hasOwnParent } from '../security/path-scope.ts'
import { atOnce } from '../util/at-once.ts'
import { Modes } from './modes.ts'
import { isTimeout, type ShadowRepository } from './shadow.ts'

/** Larger files are left out. */
const MAX_FILE_BYTES = 20 * 1024 * 1024

/**
 * New files beyond this size are recorded only while the folder's checkpoints take less than `ROOM_BYTES`
 * and a quarter of the free disk: somebody's photographs must not fill it a second time.
 */
const SMALL_FILE_BYTES = 1024 * 1024
const ROOM_BYTES = 2 * 1024 * 1024 * 1024

/** From so many new files on, their contents go into one pack instead of a file each. */
const MANY_FILES = 1000

/** Larger files are few: git may write these one by one. */
const PACKED_FILE_BYTES = 64 * 1024

const ATTEMPTS = 3

const EMPTY_BLOB = 'e69de29bb2d1d6434b8b29ae775ad8c2e48c5391'

export interface Recorded {
  tree: string
  /** Too large, or not readable: the record knows nothing of them. */
  skipped: string[]
  /** Rules that hid files from the record and are no files of the folder. */
  excludes: string
}

/** Records the files of the folder as they are now, those of repositories inside it included. */
export async function recordFolder(shadow: ShadowRepository): Promise<Recorded> {
  for (let attempt = 1; ; attempt++) {
    await shadow.prepare()
    try {
      const skipped = await readFolder(shadow)
      return { tree: (await shadow.run(['write-tree'])).trim(), skipped, excludes: await shadow.readOwnExcludes() }
    } catch (error) {
      if (attempt === ATTEMPTS || isTimeout(error)) throw error
      // The index is only a memory: without it everything is read again.
      await rm(join(shadow.dir, 'index'), { force: true })
    }
  }
}

/** Takes files into the record that the folder's rules hide. */
export async function recordHidden(shadow: ShadowRepository, paths: string[]): Promise<string> {
  await take(shadow, paths)
  return (await shadow.run(['write-tree'])).trim()
}

/** Brings the index up to date; gives what was left out. */
async function readFolder(shadow: ShadowRepository): Promise<string[]> {
  await shadow.writeExcludes()
  const others = await listOthers(shadow)
  const [changed, hidden, kept] = await Promise.all([
    shadow.paths(['diff-files', '-z', '--name-only', '--ignore-submodules=all']),
    shadow.paths(['ls-files', '-z', '--ignored', '--cached', '--exclude-standard']),
    listKept(shadow.root),
  ])
  const modes = await Modes.load(shadow.dir)
  const packed = others.length > MANY_FILES ? await packSmallFiles(shadow, others.filter((path) => !isTemporary(path)), modes) : new Set()
  const { leftOut, noFiles, skipped, sizes } = await judge(shadow, [...others.filter((path) => !packed.has(path)), ...changed, ...kept], modes)
  await modes.save()
  const beyond = await findBeyondRoom(shadow, others, sizes)
  leftOut.push(...beyond)
  skipped.push(...beyond)
  await forget(shadow, [...hidden.filter((path) => !kept.has(path)), ...leftOut, ...noFiles])
  await shadow.writeExcludes(leftOut)

  const { code, stderr } = await shadow.try(['add', '--all', '--ignore-errors', '--', '.'])
  if (/^(warning: adding embedded git repository: |error: '.*' does not have a commit)/m.test(stderr)) fail('internal', 'git add: в папке появился репозиторий')
  for (const [, directory] of stderr.matchAll(/^warning: could not open directory '(.+?)\/?':/gm)) skipped.push(directory!)
  if (code !== 0) {
    const missing = await shadow.paths(['ls-files', '-z', '--others', '--modified', '--exclude-standard'])
    if (!missing.length) fail('internal', `git add: ${stderr.trim().split('\n').at(-1)!.slice(0, 500) || 'ошибка'}`)
    skipped.push(...missing)
  }
  await take(shadow, kept.difference(new Set([...leftOut, ...noFiles])))
  return [...new Set(skipped)].sort()
}

/**
 * Writes the contents of small files into one pack; gives the files. `git add` takes far longer for
 * writing than for reading, and what it finds in the repository already it doesn't write.
 */
async function packSmallFiles(shadow: ShadowRepository, paths: string[], modes: Modes): Promise<Set<string>> {
  const packed = new Set<string>()
  const buffers = Array.from({ length: 32 }, () => Buffer.allocUnsafe(PACKED_FILE_BYTES))
  const readBlob = async (path: string, buffer: Buffer) => {
    const { bytes, mode } = await readStart(join(shadow.root, path), buffer)
    if (!mode || bytes === buffer.length) return []
    packed.add(path)
    modes.note(path, mode)
    return [Buffer.from(`blob\ndata ${bytes}\n`), buffer.subarray(0, bytes), Buffer.from('\n')]
  }
  async function* readBlobs() {
    for (let at = 0; at < paths.length; at += buffers.length) {
      const blobs = await Promise.all(paths.slice(at, at + buffers.length).map((path, index) => readBlob(path, buffers[index]!)))
      yield Buffer.concat(blobs.flat())
    }
  }
  await shadow.try(['-c', 'core.compression=1', 'fast-import', '--quiet', '--depth=0'], { input: Readable.from(readBlobs()) })
  return packed
}

/**
 * Files that the ignore rules name, yet the user's own repository keeps them: nobody ignores these.
 * Its list may be out of date, or made to mislead: only what lies in the folder itself counts.
 */
async function listKept(root: string): Promise<Set<string>> {
  const { code, stdout, truncated } = await runGit(root, 'ls-files', ['-z', '--ignored', '--cached', '--exclude-standard'], { maxOutputBytes: 16 * 1024 * 1024 })
  const kept = new Set<string>()
  await atOnce(64, code === 0 && !truncated ? stdout.split('\0').filter(Boolean) : [], async (path) => {
    const abs = join(root, path)
    if (abs === `${root}/${path}` && await hasOwnParent(abs)) kept.add(path)
  })
  return kept
}

/**
 * Git takes a repository inside the folder for a single link. Once its index holds any file below, it
 * goes in and reads the files like all others.
 */
async function listOthers(shadow: ShadowRepository): Promise<string[]> {
  const entered = new Set<string>()
  for (;;) {
    const others = await shadow.paths(['ls-files', '-z', '--others', '--exclude-standard'])
    const closed = others.filter((path) => path.endsWith('/') && !entered.has(path))
    if (!closed.length) return others.filter((path) => !path.endsWith('/'))
    for (const path of closed) entered.add(path)
    await shadow.run(['update-index', '--add', '--replace', '-z', '--index-info'], { input: closed.map((path) => `100644 ${EMPTY_BLOB}\t${path}.vesk-inside\0`).join('') })
  }
}

interface Judgement {
  /** Files that stay out of the record. */
  leftOut: string[]
  /** Paths that hold no file (any more). */
  noFiles: string[]
  /** What the user is told was left out. */
  skipped: string[]
  /** Of the larger files that may go in. */
  sizes: Map<string, number>
}

async function judge(shadow: ShadowRepository, paths: string[], modes: Modes): Promise<Judgement> {
  const leftOut: string[] = []
  const noFiles: string[] = []
  const skipped: string[] = []
  const sizes = new Map<string, number>()
  const look = async (path: string) => {
    const abs = join(shadow.root, path)
    const stats = await lstat(abs).catch((error) => {
      if (!hasCode(error, 'ENOENT', 'ENOTDIR')) throw error
    })
    if (!stats) {
      // A name that is no text names another file, or none.
      if (path.includes('\uFFFD')) skipped.push(path)
    } else if (isTemporary(abs)) {
      leftOut.push(path)
      if (isLeftover(abs)) await rm(abs, { force: true })
    } else if (stats.isFile()) {
      const isReadable = (stats.mode & 0o444) === 0o444 || await access(abs, constants.R_OK).then(() => true, () => false)
      if (isReadable && stats.size <= MAX_FILE_BYTES) {
        if (stats.size > SMALL_FILE_BYTES) sizes.set(path, stats.size)
        return modes.note(path, stats.mode)
      }
      leftOut.push(path)
      skipped.push(path)
    } else if (!stats.isSymbolicLink()) {
      noFiles.push(path)
    }
  }
  await atOnce(64, new Set(paths), look)
  return { leftOut, noFiles, skipped, sizes }
}

/** The largest new files, as many as there is no room for. */
async function findBeyondRoom(shadow: ShadowRepository, others: string[], sizes: Map<string, number>): Promise<string[]> {
  const large = others.filter((path) => sizes.has(path)).sort((one, other) => sizes.get(one)! - sizes.get(other)!)
  if (!large.length) return []
  let room = Math.min(ROOM_BYTES - await shadow.size(), await shadow.freeSpace() / 4)
  return large.filter((path) => (room -= sizes.get(path)!) < 0)
}

async function take(shadow: ShadowRepository, paths: Iterable<string>): Promise<void> {
  const input = [...paths].join('\0')
  if (input) await shadow.run(['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], { input })
}

async function forget(shadow: ShadowRepository, paths: string[]): Promise<void> {
  if (!paths.length) return
  await shadow.run(['update-index', '--force-remove', '-z', '--stdin'], { input: paths.join('\0') })
}
