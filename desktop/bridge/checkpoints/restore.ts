/*
 * Brings a folder's files back to what a checkpoint says, from a list of changes worked out
 * beforehand. New contents are first fetched into a staging directory inside the checkpoint
 * repository, so a failed fetch ends the restore before the folder is touched. Removals come next,
 * then emptied directories, then writes, and last the directories that the checkpoint wants. Each
 * path is handled on its own: a mismatch or an error puts it in `left`, and the others go on.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { inDirectory, lstatAt, readlinkAt, unlinkAt } from '../files/directory.ts'
import { makeDirectory } from '../files/make-directory.ts'
import { fileState, hasCode, openRegularFile, readRegularFile, stateOf, type FileState } from '../files/regular.ts'
import { atOnce } from '../util/at-once.ts'
import { covers, type Recorded } from './checkpoint.ts'
import { listDirectories, removeEmpty, restoreDirectories, wasThere } from './directories.ts'
import { isLink, rightsIn } from './modes.ts'
import type { Change } from './plan.ts'
import type { RecordedNow } from './record.ts'
import type { Entry, ShadowRepository } from './shadow.ts'

/** So many files are replaced side by side. */
const AT_ONCE = 16

/**
 * Makes the folder what the checkpoint says, file by file, each replaced whole. Only what is exactly as
 * it was recorded just before is touched; the rest is named in `left`.
 */
export async function applyChanges(
  shadow: ShadowRepository, changes: Change[], target: Recorded, later: Recorded[], { record, directories }: RecordedNow,
): Promise<{ changed: string[]; left: string[] }> {
  const { root } = shadow
  const wantedDirectories = await listDirectories(shadow, target)
  const isWanted = (path: string) => wantedDirectories.has(path) || (!covers(target, path) && wasThere(later, path))
  const writes = changes.filter(({ wanted }) => wanted)
  const staging = join(shadow.dir, `staging-${randomBytes(6).toString('hex')}`)
  const changed: string[] = []
  const left: string[] = []
  try {
    // Changes of rights alone need no staged content. Paths that want the same blob share one
    // staged file, named by its id.
    await shadow.fetch(new Set(writes.filter(hasNewContent).map(({ wanted }) => wanted!.blob)), staging)
    const applyAll = (step: Change[]) => atOnce(AT_ONCE, step, async (change) => {
      const isDone = await applyChange(root, change, staging).catch(() => false)
      const outcome = isDone ? changed : left
      outcome.push(change.path)
    })
    // They make room for what comes.
    await applyAll(changes.filter(({ wanted }) => !wanted))
    // So far `changed` holds removals only. describeFolder puts directories with nothing recorded
    // in them among `others`, so those that were empty before the restore are looked at too.
    const emptied = [...changed.map(dirname), ...record.directories.others.keys()]
    for (const path of new Set(emptied)) await removeEmpty(root, path, isWanted)
    await applyAll(writes)
  } finally {
    await rm(staging, { recursive: true, force: true })
  }
  await restoreDirectories(root, wantedDirectories, directories)
  return { changed: changed.sort(), left }
}

function hasNewContent({ now, wanted }: Change): boolean {
  // Comparing ids isn't enough: git stores a link's target as its content, so a link to `a.txt`
  // and a file holding just the text `a.txt` have the same blob.
  return wanted !== undefined && (wanted.blob !== now?.blob || isLink(wanted.mode) !== isLink(now.mode))
}

/** False when the path isn't what was recorded of it, or something is in the way. */
async function applyChange(root: string, change: Change, staging: string): Promise<boolean> {
  const { path, now, wanted } = change
  const abs = join(root, path)
  if (wanted && !hasNewContent(change)) {
    const file = await openRegularFile(abs)
    await file?.handle.chmod(rightsIn(wanted.mode)).finally(() => file.handle.close())
    return file !== undefined
  }
  if (!now) await makeDirectory(dirname(abs))
  const state = await stateIfRecorded(abs, now)
  if (state === undefined) return false
  if (wanted && !isLink(wanted.mode)) {
    await writeFileAtomic(abs, await readFile(join(staging, wanted.blob)), state, rightsIn(wanted.mode))
  } else {
    // Neither unlinkAt nor placeLink is given the expected state, so it is compared here once
    // more: the path may have changed while its content was read and hashed.
    if (await fileState(abs) !== state) return false
    await (wanted ? placeLink(abs, await readFile(join(staging, wanted.blob))) : unlinkAt(abs))
  }
  return true
}

/** Undefined when the path doesn't hold what was recorded of it. */
async function stateIfRecorded(abs: string, now: Entry | undefined): Promise<FileState | undefined> {
  const stats = await lstatAt(abs).catch((error) => {
    if (!hasCode(error, 'ENOENT')) throw error
  })
  // Absent both on disk and in the record is a match; absent in only one of them means the path
  // has changed since.
  if (!stats || !now) return !stats && !now ? '' : undefined
  const content = stats.isSymbolicLink() ? await readlinkAt(abs) : await readRegularFile(abs)
  if (!content || stats.isSymbolicLink() !== isLink(now.mode)) return undefined
  return blobId(content) === now.blob ? stateOf(stats) : undefined
}

function blobId(content: Buffer): string {
  // Git's own id for a blob: five bytes of content are hashed after `blob 5` and a zero byte.
  return createHash('sha1').update(`blob ${content.length}\0`).update(content).digest('hex')
}

async function placeLink(abs: string, target: Buffer): Promise<void> {
  // A symlink can't be created over an existing name, so it is made under a random one beside the
  // path, and the rename replaces what is there in one step.
  const temporary = `.${randomBytes(6).toString('hex')}.${randomBytes(6).toString('hex')}.vesk-tmp`
  await inDirectory(dirname(abs), ({ symlink }, here) => symlink(target, `${here}/${temporary}`))
  await inDirectory(dirname(abs), ({ rename }, here) => rename(`${here}/${temporary}`, `${here}/${basename(abs)}`))
}
