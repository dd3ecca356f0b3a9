/*
 * Finds a folder's rule files and returns their text with imports, secrets redacted, within a
 * budget of bytes. Names become candidates through `judge`, which refuses denied, outside and
 * irregular paths; `readWithin` then reads them, its `take` and `follow` calling each other for
 * imports. Two maps outlive the calls: the imports last seen under a root and the directories each
 * turn has had. The signature therefore covers imports only once `readRootInstructions` has run
 * for that root.
 */
import { realpath } from 'node:fs/promises'
import { join, posix, relative } from 'node:path'
import {
  INSTRUCTION_IMPORT_MAX_DEPTH, INSTRUCTION_IMPORT_MAX_FILES, INSTRUCTIONS_MAX_BYTES, NESTED_INSTRUCTION_FILES,
  ROOT_INSTRUCTION_FILES, instructionImports, isExplicitInstructionImport, type InstructionFile, type InstructionImportReason,
} from '../../code-protocol/instructions.ts'
import { redactParts } from '../../code-protocol/redaction.ts'
import { openRegularFile, readBytes } from './files/regular.ts'
import { isDeniedPath } from './security/deny-list.ts'
import { isInside } from './security/inside.ts'
import { isOwnData } from './security/own-data.ts'

/** A rule file that may be read. */
export interface RuleCandidate {
  /** As asked for, from the folder's root. */
  rel: string
  /**
   * The path with links resolved. Duplicates are recognised by this, not by `rel`, since two names
   * may lead to one file.
   */
  real: string
  size: number
  mtimeMs: number
}

/** What the root's rule files imported when they were last read: these count for the signature too. */
const importedByRoot = new Map<string, RuleCandidate[]>()

/** The rule files at the folder's root, each followed by its imports. */
export async function readRootInstructions(root: string): Promise<InstructionFile[]> {
  const found = await existing(root, ROOT_INSTRUCTION_FILES)
  const main = found.find(({ rel }) => rel === ROOT_INSTRUCTION_FILES[0])
  // Comparing `real` keeps a link to the main file from taking the second place. With no main file
  // both comparisons hold for any candidate, so this is the first one found.
  const second = found.find(({ rel, real }) => rel !== main?.rel && real !== main?.real)
  const { files, imported } = await readWithin(root, [main, second].filter((each) => each !== undefined))
  importedByRoot.set(root, imported)
  return files
}

/** Changes whenever a rule file of the root, or an import of one, does. */
export async function rootInstructionsSignature(root: string): Promise<string> {
  // Names without a file leave an empty place in the result, so a file that appears or vanishes
  // changes it. The empty name marks where the imports begin and is never looked up.
  const names = [...ROOT_INSTRUCTION_FILES, '', ...(importedByRoot.get(root) ?? []).map(({ rel }) => rel)]
  const found = await Promise.all(names.map((name) => name ? candidate(root, name) : undefined))
  return found.map((each) => each ? `${each.rel}:${each.real}:${each.size}:${Math.trunc(each.mtimeMs)}` : '').join('|')
}

/** By folder and turn: the directories whose rule files the turn has had. */
const deliveredByTurn = new Map<string, Set<string>>()
const MAX_TRACKED_TURNS = 64

/** The rule files of the directories that a turn enters first on the way to `relDir`, the root's apart. */
export async function nestedInstructions(root: string, folderId: string, relDir: string, turnKey: string): Promise<InstructionFile[]> {
  const delivered = deliveredIn(`${folderId}:${turnKey}`)
  const segments = relDir ? relDir.split('/') : []
  // "a/b/c" gives "a", "a/b" and "a/b/c"; an empty `relDir` gives none.
  const dirs = segments.map((_, index) => segments.slice(0, index + 1).join('/')).filter((dir) => !delivered.has(dir))
  // Marked before the first `await`, so that a parallel call of the same turn doesn't deliver
  // these directories again. Directories without rule files are marked as well.
  for (const dir of dirs) delivered.add(dir)

  const found = await existing(root, dirs.flatMap((dir) => NESTED_INSTRUCTION_FILES.map((name) => `${dir}/${name}`)))
  const distinct = found.filter(({ real }, index) => found.findIndex((other) => other.real === real) === index)
  return (await readWithin(root, distinct)).files
}

function deliveredIn(key: string): Set<string> {
  const delivered = deliveredByTurn.get(key) ?? new Set()
  deliveredByTurn.set(key, delivered)
  // A `Map` keeps the order of first insertion, and setting a key again doesn't move it: the turn
  // that began first goes, and the key just added stays.
  while (deliveredByTurn.size > MAX_TRACKED_TURNS) deliveredByTurn.delete(deliveredByTurn.keys().next().value!)
  return delivered
}

/** Reads the files and what they import, depth first, within one budget of bytes. */
async function readWithin(root: string, candidates: RuleCandidate[], budget = INSTRUCTIONS_MAX_BYTES): Promise<{ files: InstructionFile[]; imported: RuleCandidate[] }> {
  const files: InstructionFile[] = []
  const imported: RuleCandidate[] = []
  const seenTexts = new Set<string>()
  const seenFiles = new Set<string>()
  let left = budget

  const take = async (file: RuleCandidate, depth: number, importedFrom?: string): Promise<void> => {
    // Marked before its imports are followed, so a circle of imports ends here.
    seenFiles.add(file.real)
    const text = await readHead(file, left)
    // A file that is unreadable, binary, blank or a repetition costs no budget, and its imports
    // aren't followed.
    if (text === undefined || text.includes('\0') || !text.trim() || seenTexts.has(text.trim())) return
    seenTexts.add(text.trim())
    const content = cutToBytes(text, left)
    const truncated = content.length < text.length || file.size > left + SPARE_BYTES
    // `content` is a beginning of `text`, so its length serves as the range. The whole `text` is
    // passed so that a secret lying across the cut can still be recognised.
    const taken: InstructionFile = { path: file.rel, content: redactParts(text, [[0, content.length]])[0]!, truncated, ...(importedFrom && { importedFrom }) }
    files.push(taken)
    // After a cut nothing is left, even if it fell short of the budget: with 100 bytes left and a
    // line's end at 90, the other 10 aren't given to a later file.
    left = truncated ? 0 : left - Buffer.byteLength(content)

    const unresolved: NonNullable<InstructionFile['unresolved']> = []
    // Imports are looked for in the cut text, so those beyond the cut don't count. They are
    // followed one by one, as all of them draw on `left` and the sets.
    for (const spec of instructionImports(content)) {
      const reason = await follow(spec, file, depth)
      if (reason && isExplicitInstructionImport(spec) && unresolved.length < INSTRUCTION_IMPORT_MAX_FILES) unresolved.push({ path: redactParts(spec, [[0, 1024]])[0]!, reason })
    }
    if (unresolved.length) taken.unresolved = unresolved
  }

  const follow = async (spec: string, from: RuleCandidate, depth: number): Promise<InstructionImportReason | undefined> => {
    if (depth >= INSTRUCTION_IMPORT_MAX_DEPTH) return 'depth'
    const target = await resolveImport(root, from.rel, spec)
    if (typeof target === 'string') return target
    if (seenFiles.has(target.real)) return undefined
    if (left <= 0 || imported.length >= INSTRUCTION_IMPORT_MAX_FILES) return 'limit'
    // Recorded before reading: an import that turns out blank or repeated still counts towards the
    // limit and the signature.
    imported.push(target)
    await take(target, depth + 1, from.rel)
    return undefined
  }

  for (const file of candidates) {
    if (left <= 0) break
    // An earlier file may already have imported this one.
    if (!seenFiles.has(file.real)) await take(file, 0)
  }
  return { files, imported }
}

async function resolveImport(root: string, fromRel: string, spec: string): Promise<RuleCandidate | InstructionImportReason> {
  const path = spec.replaceAll('\\', '/')
  if (/^(~|\/|[a-z]:)/i.test(path)) return 'outside'
  // Relative to the importing file: "../style.md" in "docs/sub/more.md" becomes "docs/style.md",
  // while "../x.md" in a root file stays "../x.md" and is refused below.
  const rel = posix.join(posix.dirname(fromRel), path).replace(/\/+$/, '')
  if (rel === '..' || rel.startsWith('../')) return 'outside'
  if (!rel || rel === '.') return 'not_found'
  return judge(root, rel)
}

async function existing(root: string, names: string[]): Promise<RuleCandidate[]> {
  const found = await Promise.all(names.map((name) => candidate(root, name)))
  return found.filter((each) => each !== undefined)
}

async function candidate(root: string, rel: string): Promise<RuleCandidate | undefined> {
  const found = await judge(root, rel)
  return typeof found === 'string' ? undefined : found
}

/** The file, or why it can't be had. */
async function judge(root: string, rel: string): Promise<RuleCandidate | InstructionImportReason> {
  if (isDeniedPath(rel)) return 'denied'
  const real = await realpath(join(root, rel)).catch(() => undefined)
  if (!real) return 'not_found'
  if (!isInside(root, real)) return 'outside'
  // Judged a second time by the real path, because a link with an allowed name may lead to a
  // denied file.
  if (isDeniedPath(relative(root, real)) || isOwnData(root, relative(root, real))) return 'denied'
  // Opened just to learn that it is a regular file and to get its size and time; `readHead` opens
  // it anew.
  const file = await openRegularFile(real).catch(() => undefined)
  if (!file) return 'not_found'
  await file.handle.close()
  return { rel, real, size: Number(file.stats.size), mtimeMs: Number(file.stats.mtimeMs) }
}

/** Read beyond the budget, to see what the cut leaves of a character or a secret. */
const SPARE_BYTES = 16_384

async function readHead({ real, size }: RuleCandidate, limit: number): Promise<string | undefined> {
  const file = await openRegularFile(real).catch(() => undefined)
  if (!file) return undefined
  try {
    // `size` is that of the earlier look, so what was appended since isn't read.
    return (await readBytes(file.handle, Math.min(size, limit + SPARE_BYTES))).toString('utf8')
  } catch {
    return undefined
  } finally {
    await file.handle.close()
  }
}

/** Ends at a line's end where there is one. */
function cutToBytes(text: string, bytes: number): string {
  const whole = Buffer.from(text)
  if (whole.length <= bytes) return text
  // A cut inside a character leaves one replacement mark at the end, which is removed: 5 bytes of
  // "яяя" give "яя".
  const cut = whole.subarray(0, bytes).toString('utf8').replace(/\uFFFD$/, '')
  const lineEnd = cut.lastIndexOf('\n')
  // "ab\ncd" cut to 4 bytes is "ab\nc" and ends as "ab". A line's end at the very start doesn't
  // count, as nothing would remain.
  return lineEnd > 0 ? cut.slice(0, lineEnd) : cut
}
