import { spawnSync } from 'node:child_process'
import { lstatSync, readdirSync, readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { git } from '../folder.fixture.ts'
import { isWithin } from './folder.ts'

/** By path: what there is, with its rights and every byte; `.git` apart. */
export type Folder = Map<string, string>

/** Larger files are left out of every checkpoint. */
const MOST_BYTES = 20 * 1024 * 1024

/** A folder at the time of a checkpoint, remembered whole, and what the checkpoint has to know of it. */
export class Moment {
  readonly folder: Folder
  /** What the assistant wrote from then until the next moment. */
  readonly written = new Set<string>()
  /** What the folder's rules leave out, as git itself tells, and what can't be recorded. */
  private readonly hidden: Set<string>
  /** What was there all the same, where the assistant came by. */
  private readonly learned = new Map<string, string | undefined>()

  constructor(root: string, rules: string) {
    this.folder = readFolder(root)
    this.hidden = findHidden(root, rules, this.folder)
  }

  knows(path: string): boolean {
    return this.learned.has(path) || !(isFile(this.folder.get(path)) ? this.hidden.has(path) : isWithin(this.hidden, path))
  }

  /** Undefined when no file was there. */
  fileAt(path: string): string | undefined {
    const found = this.learned.has(path) ? this.learned.get(path) : this.folder.get(path)
    return isFile(found) ? found : undefined
  }

  /** The assistant came by and found this. */
  learn(path: string, found: string | undefined): void {
    if (!this.written.has(path) && !this.knows(path) && !isLarge(found)) this.learned.set(path, found)
  }

  write(path: string, before: string | undefined): void {
    this.learn(path, before)
    this.written.add(path)
  }

  isHiddenDirectory(path: string): boolean {
    return isWithin(this.hidden, path)
  }
}

/**
 * What is wrong with a folder after the first of these moments was restored. The last is from just before;
 * it learns what the restore wrote.
 */
export function findFaults(since: Moment[], after: Folder, skipped: string[]): string[] {
  const [target, before] = [since[0]!, since.at(-1)!]
  const written = new Set(since.flatMap((moment) => [...moment.written]))
  const faults: string[] = []
  for (const path of new Set([...since.flatMap((moment) => [...moment.folder.keys()]), ...written, ...after.keys()])) {
    const now = before.fileAt(path)
    const source = target.knows(path) ? target : written.has(path) ? since.find((moment) => moment.knows(path)) : undefined
    const wanted = source?.fileAt(path)
    // A hidden file that the assistant didn't write stays, whatever it was at the checkpoint.
    const isCovered = source && (wanted !== undefined || written.has(path) || before.knows(path))
    if (isCovered) before.learn(path, now)
    const expected = isCovered && !isLarge(now) ? wanted : now
    const found = isFile(after.get(path)) ? after.get(path) : undefined
    if (expected !== now) before.written.add(path)
    if (found === expected) {
      const isLeft = isCovered ? isLarge(now) && now !== wanted : written.has(path) && now !== undefined
      if (isLeft && !skipped.includes(path)) faults.push(`${JSON.stringify(path)} can't come back and isn't named`)
    } else if (found !== now || !skipped.includes(path) || !isObstructed(path, after)) {
      faults.push(`${JSON.stringify(path)} is ${short(found)} instead of ${short(expected)}; it was ${short(now)}`)
    }
  }
  return [...faults, ...findDirectoryFaults(target, before, after)]
}

function findDirectoryFaults(target: Moment, before: Moment, after: Folder): string[] {
  const faults: string[] = []
  for (const [path, state] of target.folder) {
    const isExpected = !isFile(state) && !target.isHiddenDirectory(path) && !isObstructed(`${path}/`, after)
    if (isExpected && after.get(path) !== state) faults.push(`${JSON.stringify(path)} is ${short(after.get(path))} instead of ${state}`)
  }
  const paths = [...after.keys()]
  for (const [path, state] of after) {
    const isNew = !isFile(state) && !target.folder.has(path) && !target.isHiddenDirectory(path) && !before.isHiddenDirectory(path)
    if (isNew && !paths.some((other) => other.startsWith(`${path}/`))) faults.push(`${JSON.stringify(path)} stays empty`)
  }
  return faults
}

/** Something that has to stay is in the way: a directory that isn't empty, or a file where one has to be. */
function isObstructed(path: string, folder: Folder): boolean {
  const parents = path.split('/').map((_, index, names) => names.slice(0, index).join('/')).slice(1)
  return folder.get(path)?.startsWith('directory') || parents.some((parent) => isFile(folder.get(parent)))
}

export function readFolder(root: string): Folder {
  const folder: Folder = new Map()
  const visit = (directory: string) => {
    for (const entry of readdirSync(join(root, directory), { withFileTypes: true })) {
      if (entry.name === '.git') continue
      const path = directory + entry.name
      const abs = join(root, path)
      const { mode, size } = lstatSync(abs)
      const rights = (mode & 0o7777).toString(8)
      if (entry.isDirectory()) {
        folder.set(path, `directory ${rights}`)
        visit(`${path}/`)
      } else if (entry.isSymbolicLink()) folder.set(path, `link ${readlinkSync(abs)}`)
      else folder.set(path, size > MOST_BYTES ? `large ${size}` : `file ${rights} ${readFileSync(abs, 'latin1')}`)
    }
  }
  visit('')
  return folder
}

const isFile = (state: string | undefined) => state !== undefined && !state.startsWith('directory')
const isLarge = (state: string | undefined) => state?.startsWith('large') ?? false
const short = (state: string | undefined) => JSON.stringify(state?.slice(0, 60)) ?? 'missing'

/** `rules` is an empty repository: git needs one to tell what the ignore files say. */
function findHidden(root: string, rules: string, folder: Folder): Set<string> {
  const env = { PATH: process.env.PATH, HOME: '/', GIT_DIR: rules, GIT_WORK_TREE: root, GIT_CONFIG_GLOBAL: '/dev/null', GIT_CONFIG_NOSYSTEM: '1' }
  const settings = ['-c', `core.excludesFile=${join(root, '.git/info/exclude')}`]
  const input = [...folder.keys()].map((path) => `./${path}`).join('\0')
  const { stdout } = spawnSync('git', [...settings, 'check-ignore', '--no-index', '-z', '--stdin'], { cwd: root, env, input, encoding: 'utf8' })
  const ignored = stdout.split('\0').map((path) => path.slice(2))
  const tracked = new Set(git(root, 'ls-files', '-z').split('\0'))
  const left = [...folder].filter(([path, state]) => isLarge(state) || /(^|\/)\.git(\/|$)/i.test(path)).map(([path]) => path)
  return new Set([...ignored.filter((path) => path && !(tracked.has(path) && isFile(folder.get(path)))), ...left])
}
