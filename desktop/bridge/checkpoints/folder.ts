import { lstatSync, type Dirent } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isLeftover, isTemporary } from '../files/atomic-write.ts'
import { lstatAt, readdirAt, unlinkAt } from '../files/directory.ts'
import { hasCode, openRegularFile } from '../files/regular.ts'
import { runGit } from '../git.ts'
import { ownDataIn } from '../security/own-data.ts'
import { atOnce } from '../util/at-once.ts'
import { Breath } from '../util/breath.ts'
import { isIgnored, parseRules, type GitRules } from './git-rules.ts'
import { failLate } from './shadow.ts'

/** What a checkpoint has to know of a folder, by path. */
export interface Folder {
  /** Files and links. */
  files: Set<string>
  /** With their modes. */
  directories: Map<string, number>
  /** What the folder's rules leave out, and what is no file; of an ignored directory only its own path. */
  hidden: Set<string>
  /** What can't be recorded. */
  skipped: Set<string>
}

/** Nobody writes longer rules, and a file of 1 TB would never end. */
const MAX_RULES_BYTES = 1024 * 1024

/**
 * The host looks for itself: git would read whatever is called `.gitignore` or `.gitattributes`, and wait
 * for good at a named pipe.
 */
export async function readFolder(root: string, late: AbortSignal): Promise<Folder> {
  const folder: Folder = { files: new Set(), directories: new Map(), hidden: new Set(), skipped: new Set() }
  const own = new Set(ownDataIn(root))
  const breath = new Breath()

  const visit = async (directory: string, above: GitRules) => {
    const entries = await readDirectory(root, directory, folder)
    if (late.aborted) failLate()
    const place = directory && `${directory}/`
    const hasRules = entries.some((entry) => entry.name === '.gitignore' && entry.isFile())
    const rules = hasRules ? { start: place.length, rules: await readRules(join(root, place, '.gitignore')), above } : above
    const inner: string[] = []
    for (const entry of entries) {
      if (breath.isDue) await breath.take()
      const path = place + entry.name
      if (entry.name === '.git' || own.has(path)) continue
      if (isTemporary(entry.name)) await removeLeftover(join(root, path))
      else if (isIgnored(rules, path, entry.isDirectory())) folder.hidden.add(path)
      else if (isRefusedByGit(entry)) folder.skipped.add(path)
      else if (entry.isDirectory()) inner.push(path)
      else if (entry.isFile() || entry.isSymbolicLink()) folder.files.add(path)
      else folder.hidden.add(path)
    }
    await Promise.all(inner.map((path) => visit(path, rules)))
  }

  const [tracked] = await Promise.all([listTracked(root), readOwnRules(root).then((rules) => visit('', rules))])
  const kept = tracked.filter((path) => !folder.files.has(path) && isWithin(folder.hidden, path))
  await atOnce(64, kept, async (path) => {
    if (await isFileHere(join(root, path))) folder.files.add(path)
  })
  return folder
}

async function readDirectory(root: string, path: string, folder: Folder): Promise<Dirent[]> {
  try {
    const entries = await readdirAt(join(root, path))
    // Now it waits for no disk, and takes half the time.
    if (path) folder.directories.set(path, lstatSync(join(root, path)).mode)
    return entries
  } catch (error) {
    const isGone = hasCode(error, 'ENOENT', 'ENOTDIR')
    // The user may have moved the whole folder: that doesn't make it an empty one.
    if (isGone && !path) throw error
    if (!isGone || isNoText(path)) folder.skipped.add(path)
    return []
  }
}

/** Whether a path is one of these or lies below one; '' is the folder itself. */
export function isWithin(entries: Set<string>, path: string): boolean {
  for (let at = path; at; at = at.slice(0, Math.max(0, at.lastIndexOf('/')))) {
    if (entries.has(at)) return true
  }
  return entries.has('')
}

/** The names of such files are bytes that make no text: they can't be asked for. */
export function isNoText(path: string): boolean {
  return basename(path).includes('\uFFFD')
}

/** No tree may hold these names. */
function isRefusedByGit(entry: Dirent): boolean {
  return /^\.git$/i.test(entry.name) || (entry.isSymbolicLink() && /^\.gitmodules$/i.test(entry.name))
}

async function removeLeftover(abs: string): Promise<void> {
  if (isLeftover(abs)) await unlinkAt(abs).catch(() => {})
}

async function readRules(path: string): Promise<GitRules['rules']> {
  const file = await openRegularFile(path).catch(() => undefined)
  if (!file) return []
  try {
    return file.stats.size > MAX_RULES_BYTES ? [] : parseRules(await file.handle.readFile('utf8'))
  } catch {
    return []
  } finally {
    await file.handle.close()
  }
}

/** The list that the folder's own repository keeps beside its ignore files. */
async function readOwnRules(root: string): Promise<GitRules> {
  const path = await realpath(join(root, '.git/info/exclude')).catch(() => '')
  return { start: 0, rules: path ? await readRules(path) : [] }
}

/**
 * Nobody ignores what the user's own repository keeps, whatever the rules say. Its list may be out of
 * date, or made to mislead: only what lies in the folder itself counts.
 */
async function listTracked(root: string): Promise<string[]> {
  const { code, stdout, truncated } = await runGit(root, 'ls-files', ['-z', '--cached'], { maxOutputBytes: 256 * 1024 * 1024 })
  return code === 0 && !truncated ? stdout.split('\0') : []
}

function isFileHere(abs: string): Promise<boolean> {
  return lstatAt(abs).then((stats) => stats.isFile() || stats.isSymbolicLink(), () => false)
}
