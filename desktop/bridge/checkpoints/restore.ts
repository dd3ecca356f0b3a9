import { createHash, randomBytes } from 'node:crypto'
import { chmod, lstat, mkdir, readFile, readlink, rename, rm, rmdir, symlink, unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { fileState, hasCode, readRegularFile, stateOf, type FileState } from '../files/regular.ts'
import { hasOwnParent } from '../security/path-scope.ts'
import { atOnce } from '../util/at-once.ts'
import { rightsOf, type Recorded } from './checkpoint.ts'
import type { Change } from './plan.ts'
import { isLink, type Entry, type ShadowRepository } from './shadow.ts'

/** So many files are replaced side by side. */
const AT_ONCE = 16

const RIGHTS = 0o7777

/**
 * Makes the folder what the checkpoint says, file by file, each replaced whole. Only what is exactly as
 * it was recorded just before is touched; the rest is named in `left`.
 */
export async function applyChanges(
  shadow: ShadowRepository, changes: Change[], target: Recorded, before: Recorded,
): Promise<{ changed: string[]; left: string[] }> {
  const [changed, left]: string[][] = [[], []]
  const writes = changes.filter(({ wanted }) => wanted)
  const needed = new Set([...writes.map(({ path }) => dirname(path)), ...target.directories.others.keys(), ...target.hidden])
  const made = new Set<string>()
  const staging = join(shadow.dir, `staging-${randomBytes(6).toString('hex')}`)
  try {
    await shadow.fetch(new Set(writes.filter(hasNewContent).map(({ wanted }) => wanted!.blob)), staging)
    // Removals make room for what comes.
    for (const step of [changes.filter(({ wanted }) => !wanted), writes]) {
      await atOnce(AT_ONCE, step, async (change) => {
        const isDone = await applyChange(shadow.root, change, staging, made).catch(() => false)
        if (isDone && !change.wanted) await removeEmpty(shadow.root, dirname(change.path), needed)
        const outcome = isDone ? changed : left
        outcome!.push(change.path)
      })
    }
    await restoreDirectories(shadow, target, before, made, needed)
  } finally {
    await rm(staging, { recursive: true, force: true })
  }
  return { changed: changed!.sort(), left: left! }
}

function hasNewContent({ now, wanted }: Change): boolean {
  return wanted !== undefined && (wanted.blob !== now?.blob || isLink(wanted.mode) !== isLink(now.mode))
}

/** False when the path isn't what was recorded of it, or something is in the way. */
async function applyChange(root: string, change: Change, staging: string, made: Set<string>): Promise<boolean> {
  const { path, now, wanted } = change
  const abs = join(root, path)
  if (!await hasOwnParent(abs)) return false
  if (wanted && !hasNewContent(change)) {
    if (!(await lstat(abs)).isFile()) return false
    await chmod(abs, wanted.mode & RIGHTS)
    return true
  }
  if (!now) await makeDirectory(root, dirname(path), made)
  const state = await stateIfRecorded(abs, now)
  if (state === undefined) return false
  if (wanted && !isLink(wanted.mode)) {
    await writeFileAtomic(abs, await readFile(join(staging, wanted.blob)), state, wanted.mode & RIGHTS)
  } else {
    if (await fileState(abs) !== state) return false
    await (wanted ? placeLink(abs, await readFile(join(staging, wanted.blob))) : unlink(abs))
  }
  return true
}

/** Undefined when the path doesn't hold what was recorded of it. */
async function stateIfRecorded(abs: string, now: Entry | undefined): Promise<FileState | undefined> {
  const stats = await lstat(abs, { bigint: true }).catch((error) => {
    if (!hasCode(error, 'ENOENT')) throw error
  })
  if (!stats || !now) return !stats && !now ? '' : undefined
  const content = stats.isSymbolicLink() ? await readlink(abs, { encoding: 'buffer' }) : await readRegularFile(abs)
  if (!content || stats.isSymbolicLink() !== isLink(now.mode)) return undefined
  return blobId(content) === now.blob ? stateOf(stats) : undefined
}

function blobId(content: Buffer): string {
  return createHash('sha1').update(`blob ${content.length}\0`).update(content).digest('hex')
}

async function placeLink(abs: string, target: Buffer): Promise<void> {
  const temporary = join(dirname(abs), `.${randomBytes(6).toString('hex')}.${randomBytes(6).toString('hex')}.vesk-tmp`)
  await symlink(target, temporary)
  await rename(temporary, abs)
}

/** With all that lead there; `made` gets those that weren't. */
async function makeDirectory(root: string, path: string, made: Set<string>): Promise<void> {
  const first = await mkdir(join(root, path), { recursive: true })
  if (!first) return
  for (let at = path; join(root, at).length >= first.length; at = dirname(at)) made.add(at)
}

/** The directories that a removed file leaves empty, as far as they aren't needed. */
async function removeEmpty(root: string, directory: string, needed: Set<string>): Promise<void> {
  for (let path = directory; path !== '.' && !needed.has(path); path = dirname(path)) {
    const isRemoved = await rmdir(join(root, path)).then(() => true, () => false)
    if (!isRemoved) return
  }
}

/** Directories without a file, and the rights of those that were made or changed. */
async function restoreDirectories(shadow: ShadowRepository, target: Recorded, before: Recorded, made: Set<string>, needed: Set<string>): Promise<void> {
  const { others } = target.directories
  const strange = [...before.directories.others.keys()].filter((path) => !others.has(path))
  const known = new Set(strange.length ? await shadow.paths(['ls-tree', '-r', '-d', '-z', '--name-only', target.tree]) : [])
  for (const path of strange) {
    if (known.has(path)) made.add(path)
    else await removeEmpty(shadow.root, path, needed)
  }
  for (const path of others.keys()) {
    if (await hasOwnParent(join(shadow.root, path))) await makeDirectory(shadow.root, path, made).catch(() => {})
  }
  // The deepest first: a directory may forbid what is done below it.
  for (const path of [...new Set([...made, ...others.keys()])].sort().reverse()) {
    const rights = rightsOf(target.directories, path)
    const stats = await lstat(join(shadow.root, path)).catch(() => undefined)
    if (rights !== undefined && stats?.isDirectory() && (stats.mode & RIGHTS) !== rights) await chmod(join(shadow.root, path), rights).catch(() => {})
  }
}
