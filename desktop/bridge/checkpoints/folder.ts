import { lstatSync } from 'node:fs'
import { lstat, readdir, realpath, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isLeftover, isTemporary } from '../files/atomic-write.ts'
import { hasCode, openRegularFile } from '../files/regular.ts'
import { runGit } from '../git.ts'
import { ownDataIn } from '../security/own-data.ts'
import { hasOwnParent } from '../security/path-scope.ts'
import { Breath } from '../util/breath.ts'
import { isIgnored, parseRules, type GitRules } from './git-rules.ts'
import { failLate } from './shadow.ts'

/** What a checkpoint has to know of a folder, by path. */
export interface Folder {
  /** Files and links. */
  files: Set<string>
  /** With their modes. */
  directories: Map<string, number>
  /** Directories that hold none of these files, nor another directory. */
  empty: string[]
  /** What the folder's rules leave out, and what is no file; of an ignored directory only its own path. */
  hidden: Set<string>
  /** What can't be recorded. */
  skipped: string[]
}

/** Nobody writes longer rules, and a file of 1 TB would never end. */
const MAX_RULES_BYTES = 1024 * 1024

/**
 * The host looks for itself: git would read whatever is called `.gitignore` or `.gitattributes`, and wait
 * for good at a named pipe.
 */
export async function readFolder(root: string, late: AbortSignal): Promise<Folder> {
  const folder: Folder = { files: new Set(), directories: new Map(), empty: [], hidden: new Set(), skipped: [] }
  const own = new Set(ownDataIn(root))
  const breath = new Breath()

  const visit = async (directory: string, above: GitRules | undefined) => {
    const abs = join(root, directory)
    const place = directory && `${directory}/`
    const entries = await readdir(abs, { withFileTypes: true }).catch((error) => {
      if (!hasCode(error, 'ENOENT', 'ENOTDIR') || isNoText(directory)) folder.skipped.push(directory)
    })
    // After that it waits for no disk, and takes half the time.
    const stats = lstatSync(abs, { throwIfNoEntry: false })
    if (!entries || !stats) return
    if (late.aborted) failLate()
    const hasRules = entries.some((entry) => entry.name === '.gitignore' && entry.isFile())
    const rules = hasRules ? { start: place.length, rules: await readRules(join(abs, '.gitignore')), above } : above
    const inner: string[] = []
    let isEmpty = true
    for (const entry of entries) {
      if (breath.isDue) await breath.take()
      const path = place + entry.name
      const isDirectory = entry.isDirectory()
      if (entry.name === '.git' || own.has(path)) continue
      if (isTemporary(entry.name)) {
        if (isLeftover(join(root, path))) await rm(join(root, path), { force: true })
      } else if (isIgnored(rules, path, isDirectory) || !(isDirectory || entry.isFile() || entry.isSymbolicLink())) {
        folder.hidden.add(path)
      } else if (isRefusedByGit(entry.name)) {
        folder.skipped.push(path)
      } else {
        if (isDirectory) inner.push(path)
        else folder.files.add(path)
        isEmpty = false
      }
    }
    if (directory) folder.directories.set(directory, stats.mode)
    if (directory && isEmpty) folder.empty.push(directory)
    await Promise.all(inner.map((path) => visit(path, rules)))
  }

  const [tracked] = await Promise.all([listTracked(root), readOwnRules(root).then((rules) => visit('', rules))])
  for (const path of tracked) {
    if (!folder.files.has(path) && isWithin(folder.hidden, path) && await isFileHere(join(root, path))) folder.files.add(path)
  }
  return folder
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

function isRefusedByGit(name: string): boolean {
  return name.toLowerCase() === '.git'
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

async function isFileHere(abs: string): Promise<boolean> {
  const stats = await lstat(abs).catch(() => undefined)
  return Boolean(stats?.isFile() || stats?.isSymbolicLink()) && hasOwnParent(abs)
}
