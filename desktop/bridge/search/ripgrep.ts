import { randomBytes } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import { openRegularFile, readBytes } from '../files/regular.ts'
import { isReached } from '../files/walk.ts'
import { execCommand } from '../util/exec.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { rulesForRipgrep } from './rules.ts'
import { isBinary } from './text.ts'

/** Longer lines are cut before they are looked at: a character takes up to four bytes. */
const MAX_LINE_BYTES = 4 * MAX_LINE_CHARS + 8192

/** Undefined when `rg` failed to do the search. */
export async function searchWithRipgrep(rg: string, search: Search): Promise<SearchFilesResult | undefined> {
  const { workspace, pattern, caseSensitive, glob, isWanted, limit, signal } = search
  const rules = join(tmpdir(), `vesk-rules-${randomBytes(8).toString('hex')}`)
  const enough = new AbortController()
  const matches: Match[] = []
  const verdicts = new Map<string, Promise<boolean>>()
  const judge = async (path: string) => isWanted(path) && await isReached(workspace, path) && !await isBinary(join(workspace.root, path))
  const isAllowed = (path: string) => {
    const verdict = verdicts.get(path) ?? judge(path)
    verdicts.set(path, verdict)
    return verdict
  }

  // Files are judged while `rg` goes on; their lines are taken in the order in which they came.
  let taking = Promise.resolve()
  let begun: Buffer = Buffer.of()
  const splitter = new LineSplitter((line) => {
    // A file's name may itself have several lines; only the first starts like this.
    begun = line.indexOf('./') === 0 ? line : Buffer.concat([begun, Buffer.from('\n'), line])
    const found = enough.signal.aborted ? undefined : parseLine(begun)
    if (!found) return
    begun = Buffer.of()
    const verdict = isAllowed(found.path).then((isRight) => isRight && holds(join(workspace.root, found.path), found))
    taking = taking.then(async () => {
      if (matches.length > limit || !await verdict) return
      matches.push({ path: found.path, line: found.line, text: found.bytes.toString('utf8').slice(0, MAX_LINE_CHARS) })
      if (matches.length > limit) enough.abort()
    })
  })

  try {
    await writeFile(rules, await rulesForRipgrep(rg, workspace.ignore), { mode: 0o600 })
    const { code, stderr } = await execCommand(rg, [
      '--no-config', '--no-ignore', '--hidden', '--ignore-file', rules,
      '--line-number', '--byte-offset', '--no-heading', '--color', 'never', '--null', '--no-messages', '--max-count', String(limit + 1),
      caseSensitive ? '--case-sensitive' : '--ignore-case', ...narrowBy(glob),
      '--regexp', pattern, '--', '.',
    ], {
      cwd: workspace.root,
      timeoutMs: 30_000,
      maxOutputBytes: 4096,
      signal: AbortSignal.any([signal, enough.signal]),
      onOutput: (stream, piece) => {
        if (stream === 'stdout') splitter.push(piece)
      },
    })
    splitter.end()
    await taking
    // With 2 and no word about it, `rg` couldn't enter some directory.
    const isDone = code === 0 || code === 1 || enough.signal.aborted || (code === 2 && !stderr && matches.length > 0)
    return isDone ? { matches: matches.slice(0, limit), truncated: matches.length > limit } : undefined
  } catch {
    return undefined
  } finally {
    await rm(rules, { force: true })
  }
}

/**
 * Spares `rg` the files whose name can't match. As a file type, since a plain glob would bring
 * ignored files back; names are compared without regard to case, as everywhere here.
 */
function narrowBy(glob = ''): string[] {
  const name = posix.basename(glob)
  if (!name || !/^[\p{L}\p{N}._*? -]+$/u.test(name) || name.includes('**')) return []
  const eitherCase = name.replace(/\p{L}/gu, (letter) => {
    const both = new Set([letter, letter.toLowerCase(), letter.toUpperCase()].filter((each) => each.length === letter.length))
    return both.size > 1 ? `[${[...both].join('')}]` : letter
  })
  return ['--type-add', `wanted:${eitherCase}`, '--type', 'wanted']
}

/** A line of a file as `rg` saw it; a long one is cut. */
interface FoundLine { path: string; line: number; offset: number; bytes: Buffer }

/** "./path", a zero byte, the line's number, ":", its place in the file, ":", the line. */
function parseLine(line: Buffer): FoundLine | undefined {
  const nameEnd = line.indexOf(0)
  const numberEnd = line.indexOf(':', nameEnd)
  const offsetEnd = line.indexOf(':', numberEnd + 1)
  if (nameEnd < 0 || numberEnd < 0 || offsetEnd < 0) return undefined
  const [number, offset] = [line.toString('latin1', nameEnd + 1, numberEnd), line.toString('latin1', numberEnd + 1, offsetEnd)].map(Number)
  if (!Number.isInteger(number) || !Number.isInteger(offset) || number! < 1) return undefined
  const path = line.toString('utf8', 0, nameEnd).replace(/^\.\//, '')
  return { path, line: number!, offset: offset!, bytes: line.subarray(offsetEnd + 1) }
}

const BYTE_ORDER_MARK_BYTES = 3

/**
 * Whether the file really has this line: a link may have been in the place of its directory while `rg`
 * read there. For `rg` a byte order mark takes no room.
 */
async function holds(path: string, { offset, bytes }: FoundLine): Promise<boolean> {
  const file = await openRegularFile(path).catch(() => undefined)
  if (!file) return false
  try {
    const found = await readBytes(file.handle, bytes.length + BYTE_ORDER_MARK_BYTES, offset)
    return found.subarray(0, bytes.length).equals(bytes) || found.subarray(BYTE_ORDER_MARK_BYTES).equals(bytes)
  } catch {
    return false
  } finally {
    await file.handle.close()
  }
}

/** Hands on each line, long ones cut. */
class LineSplitter {
  private readonly take: (line: Buffer) => void
  private pieces: Buffer[] = []
  private bytes = 0

  constructor(take: (line: Buffer) => void) {
    this.take = take
  }

  push(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(10); end >= 0; end = chunk.indexOf(10, start)) {
      this.keep(chunk.subarray(start, end))
      this.finish()
      start = end + 1
    }
    this.keep(chunk.subarray(start))
  }

  end(): void {
    if (this.bytes) this.finish()
  }

  private finish(): void {
    this.take(Buffer.concat(this.pieces))
    this.pieces = []
    this.bytes = 0
  }

  private keep(piece: Buffer): void {
    const fitting = piece.subarray(0, MAX_LINE_BYTES - this.bytes)
    if (!fitting.length) return
    this.pieces.push(fitting)
    this.bytes += fitting.length
  }
}
