import { createHash, randomBytes } from 'node:crypto'
import { lstat, mkdir, readFile, readlink, rename, rm, rmdir, symlink, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { fileState, hasCode, readRegularFile, stateOf, type FileState } from '../files/regular.ts'
import { IGNORE_FILES } from '../security/ignore.ts'
import { hasOwnParent } from '../security/path-scope.ts'
import { atOnce } from '../util/at-once.ts'
import { Modes, withExecution } from './modes.ts'
import type { Recorded } from './record.ts'
import type { ShadowRepository } from './shadow.ts'

export interface Checkpoint {
  commit: string
  /** Of these the checkpoint knows nothing. */
  skipped: string[]
  /** These weren't there, although the rules of that time would have hidden them. */
  absent: string[]
  /** Rules that hid files from it and are no files of the folder. */
  excludes: string
}

/** One path that differs between now and the checkpoint. */
export interface Change {
  path: string
  /** Absent: no such file. */
  now?: Entry
  wanted?: Entry
}

interface Entry { mode: string; blob: string }

/** So many files are replaced side by side. */
const AT_ONCE = 16

const LINK = '120000'
const EXECUTABLE = '100755'
const REPOSITORY = '160000'

export async function listChanges(shadow: ShadowRepository, from: string, to: string): Promise<Change[]> {
  const fields = await shadow.paths(['diff-tree', '-r', '-z', '--no-renames', from, to])
  const changes: Change[] = []
  for (let at = 0; at + 1 < fields.length; at += 2) {
    const [oldMode = '', newMode = '', oldBlob = '', newBlob = ''] = fields[at]!.slice(1).split(' ')
    const entry = (mode: string, blob: string) => mode === '000000' ? undefined : { mode, blob }
    changes.push({ path: fields[at + 1]!, now: entry(oldMode, oldBlob), wanted: entry(newMode, newBlob) })
  }
  return changes
}

/**
 * Files that a restore is about to replace or remove although the folder's rules hide them now: they
 * have to be in the undo checkpoint as well.
 */
export async function findHidden(shadow: ShadowRepository, undo: Recorded, target: Checkpoint): Promise<string[]> {
  const missing = (await listChanges(shadow, undo.tree, target.commit)).filter(({ now }) => !now).map(({ path }) => path)
  const hidden: string[] = []
  for (const path of new Set([...missing, ...target.absent])) {
    const abs = join(shadow.root, path)
    const stats = await lstat(abs).catch(() => undefined)
    const isThere = stats?.isFile() || stats?.isSymbolicLink()
    if (isThere && !isAmong(undo.skipped, path) && await hasOwnParent(abs)) hidden.push(path)
  }
  return hidden
}

/** Of the files that a restore brings, those that the present rules hide: an undo has to know that they are new. */
export async function wereAbsent(shadow: ShadowRepository, changes: Change[]): Promise<string[]> {
  return findIgnored(shadow, changes.filter(({ now }) => !now).map(({ path }) => path))
}

/**
 * Makes the folder what the checkpoint says, file by file, each replaced whole. Only what is exactly in
 * the undo checkpoint is touched; the rest is named in `left`.
 */
export async function applyChanges(
  shadow: ShadowRepository, changes: Change[], undo: Recorded, target: Checkpoint,
): Promise<{ changed: string[]; left: string[] }> {
  const unknown = await findUnknown(shadow, changes, target)
  const left = changes
    .filter(({ path, wanted }) => isAmong(undo.skipped, path) || isAmong(target.skipped, path) || wanted?.mode === REPOSITORY)
    .map(({ path }) => path)
  const spared = new Set([...left, ...unknown])
  const changed: string[] = []

  const staging = join(shadow.dir, `staging-${randomBytes(6).toString('hex')}`)
  const modes = await Modes.load(shadow.dir)
  const due = changes.filter(({ path }) => !spared.has(path))
  await checkOut(shadow, target.commit, due.filter(({ wanted }) => wanted).map(({ path }) => path), staging)
  try {
    const needed = new Set(due.filter(({ wanted }) => wanted).map(({ path }) => dirname(path)))
    for (const step of inSteps(due)) {
      await atOnce(AT_ONCE, step, async (change) => {
        const isDone = await applyChange(shadow.root, change, join(staging, change.path), modes)
        if (isDone && !change.wanted) await removeEmpty(shadow.root, dirname(change.path), needed)
        const outcome = isDone ? changed : left
        outcome.push(change.path)
      })
    }
  } finally {
    await rm(staging, { recursive: true, force: true })
  }
  return { changed: changed.sort(), left }
}

/**
 * Removals make room for what comes. The ignore rules change last: as long as the others aren't all
 * done, a restore that was cut short is seen by the same rules as before.
 */
function inSteps(changes: Change[]): Change[][] {
  const isRule = ({ path }: Change) => IGNORE_FILES.includes(basename(path))
  const [rules, others] = [changes.filter(isRule), changes.filter((change) => !isRule(change))]
  return [others, rules].flatMap((group) => [group.filter(({ wanted }) => !wanted), group.filter(({ wanted }) => wanted)])
}

/** False when the file is no longer what the undo checkpoint holds, or something else is in its way. */
async function applyChange(root: string, { path, now, wanted }: Change, source: string, modes: Modes): Promise<boolean> {
  const abs = join(root, path)
  try {
    if (!await hasOwnParent(abs)) return false
    if (wanted && !now) await mkdir(dirname(abs), { recursive: true })
    const state = await stateIfRecorded(abs, now)
    if (state === undefined) return false
    if (wanted && wanted.mode !== LINK) {
      const isExecutable = wanted.mode === EXECUTABLE
      const mode = now && now.mode !== LINK ? withExecution((await lstat(abs)).mode, isExecutable) : modes.of(path, isExecutable)
      await writeFileAtomic(abs, await readFile(source), state, mode)
    } else {
      if (await fileState(abs) !== state) return false
      await (wanted ? placeLink(abs, source) : unlink(abs))
    }
    return true
  } catch {
    return false
  }
}

/** Undefined when the path doesn't hold what was recorded of it. */
async function stateIfRecorded(abs: string, now: Entry | undefined): Promise<FileState | undefined> {
  const stats = await lstat(abs, { bigint: true }).catch((error) => {
    if (!hasCode(error, 'ENOENT')) throw error
  })
  if (!stats || !now) return !stats && !now ? '' : undefined
  const content = stats.isSymbolicLink() ? await readlink(abs, { encoding: 'buffer' }) : await readRegularFile(abs)
  if (!content || stats.isSymbolicLink() !== (now.mode === LINK)) return undefined
  return blobId(content) === now.blob ? stateOf(stats) : undefined
}

function blobId(content: Buffer): string {
  return createHash('sha1').update(`blob ${content.length}\0`).update(content).digest('hex')
}

async function placeLink(abs: string, source: string): Promise<void> {
  const temporary = join(dirname(abs), `.${randomBytes(6).toString('hex')}.${randomBytes(6).toString('hex')}.vesk-tmp`)
  await symlink(await readlink(source, { encoding: 'buffer' }), temporary)
  await rename(temporary, abs)
}

/** Files that were made since, as far as the checkpoint can tell: its own rules may have hidden them. */
async function findUnknown(shadow: ShadowRepository, changes: Change[], target: Checkpoint): Promise<string[]> {
  const rules = changes.filter(({ path }) => basename(path) === '.gitignore')
  const absent = new Set(target.absent)
  const removed = changes.filter(({ path, wanted }) => !wanted && !absent.has(path)).map(({ path }) => path)
  if ((!rules.length && !target.excludes) || !removed.length) return []
  const staging = join(shadow.dir, `staging-${randomBytes(6).toString('hex')}`)
  const excludes = `${staging}-excludes`
  try {
    const files = await shadow.paths(['ls-tree', '-r', '-z', '--name-only', target.commit])
    await mkdir(staging)
    await checkOut(shadow, target.commit, files.filter((path) => basename(path) === '.gitignore'), staging)
    await writeFile(excludes, target.excludes)
    return await findIgnored(shadow, removed, staging, ['-c', `core.excludesFile=${excludes}`])
  } finally {
    await rm(staging, { recursive: true, force: true })
    await rm(excludes, { force: true })
  }
}

async function findIgnored(shadow: ShadowRepository, paths: string[], workTree = shadow.root, settings: string[] = []): Promise<string[]> {
  if (!paths.length) return []
  const { code, stdout } = await shadow.try([...settings, '-C', workTree, 'check-ignore', '--no-index', '-z', '--stdin'], {
    input: paths.join('\0'), env: { GIT_WORK_TREE: workTree },
  })
  return code === 0 ? stdout.split('\0').filter(Boolean) : []
}

/** Writes these files of a checkpoint below another directory. */
async function checkOut(shadow: ShadowRepository, commit: string, paths: string[], directory: string): Promise<void> {
  if (!paths.length) return
  const env = { GIT_INDEX_FILE: `${directory}-index` }
  try {
    await shadow.run(['read-tree', commit], { env })
    await shadow.run(['checkout-index', '-z', '--stdin', `--prefix=${directory}/`], { env, input: paths.join('\0') })
  } finally {
    await rm(env.GIT_INDEX_FILE, { force: true })
  }
}

/** The directories that a removed file leaves empty, unless another file comes there. */
async function removeEmpty(root: string, dir: string, needed: Set<string>): Promise<void> {
  for (let path = dir; path !== '.' && !needed.has(path); path = dirname(path)) {
    const isRemoved = await rmdir(join(root, path)).then(() => true, () => false)
    if (!isRemoved) return
  }
}

function isAmong(skipped: string[], path: string): boolean {
  return skipped.some((each) => path === each || path.startsWith(`${each}/`))
}
