import { randomBytes } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { StringDecoder } from 'node:string_decoder'
import type { SearchFilesResult } from '../../../code-protocol/tools.ts'
import { memoryReader } from '../files/regular.ts'
import { isReached } from '../files/walk.ts'
import { execCommand } from '../util/exec.ts'
import type { Workspace } from '../workspace.ts'
import { AT_ONCE, lineReader, type SearchedFile } from './lines.ts'
import { MAX_LINE_CHARS, type Match, type Search } from './match.ts'
import { rulesForRipgrep } from './rules.ts'

/** "./path", a zero byte, the line's number, ":", the line. A path may itself have several lines. */
const ENTRY = /^\.\/((?:[^\0\n]|\n(?!\.\/))+)\0(\d+):([^\n]*)\n/gm

/** What `rg` found in a file, by the number of the line. */
interface FoundFile { rel: string; lines: Map<number, string> }

/** Undefined when `rg` failed to do the search. */
export async function searchWithRipgrep(rg: string, search: Search): Promise<SearchFilesResult | undefined> {
  const { workspace, pattern, caseSensitive, glob, isWanted, limit, signal } = search
  const rules = join(tmpdir(), `vesk-rules-${randomBytes(8).toString('hex')}`)
  const enough = new AbortController()
  const matches: Match[] = []
  const files: FoundFile[] = []
  const decoder = new StringDecoder('utf8')
  let output = ''
  const takeOutput = (piece: Buffer) => {
    output += decoder.write(piece)
    let end = 0
    for (const { 0: entry, 1: rel, 2: line, 3: text, index } of output.matchAll(ENTRY)) {
      if (files.at(-1)?.rel !== rel) files.push({ rel: rel!, lines: new Map() })
      files.at(-1)!.lines.set(Number(line), text!.slice(0, MAX_LINE_CHARS))
      end = index + entry.length
    }
    output = output.slice(end)
  }

  // `rg` has just read them.
  const read = lineReader(search, memoryReader(50))
  const readFound = async () => {
    while (files.length && matches.length <= limit) {
      const next = files.splice(0, Math.min(AT_ONCE, countNeeded(files, limit + 1 - matches.length)))
      const areAllowed = await Promise.all(next.map(async ({ rel }) => isWanted(rel) && isReached(workspace, rel)))
      matches.push(...await read(next.filter((_, index) => areAllowed[index]).map((file) => inFolder(workspace, file))))
    }
    if (matches.length > limit) enough.abort()
  }
  let reading = Promise.resolve()

  try {
    // At once, as it is a small file: with other threads the search would wait for its turn on a busy computer.
    writeFileSync(rules, await rulesForRipgrep(rg, workspace.ignore), { mode: 0o600 })
    const { code, stderr } = await execCommand(rg, [
      '--no-config', '--no-ignore', '--hidden', '--ignore-file', rules,
      // What is no UTF-8 reads as it does here: any character may stand there.
      '--encoding', 'utf-8',
      // Of a longer line this gives the beginning.
      '--max-columns', String(4 * MAX_LINE_CHARS), '--max-columns-preview',
      '--line-number', '--no-heading', '--color', 'never', '--null', '--no-messages', '--max-count', String(limit + 1),
      caseSensitive ? '--case-sensitive' : '--ignore-case', ...narrowBy(glob),
      '--regexp', pattern, '--', '.',
    ], {
      cwd: workspace.root,
      timeoutMs: 30_000,
      maxOutputBytes: 4096,
      signal: AbortSignal.any([signal, enough.signal]),
      onOutput: (stream, piece) => {
        if (stream !== 'stdout' || enough.signal.aborted) return undefined
        takeOutput(piece)
        // A common word would be found far more often than anybody asked: `rg` waits until it is clear what counts.
        // Its last output, after its end, waits for nothing and still has to come last.
        return reading = reading.then(readFound)
      },
    })
    await reading
    // With 2 and no word about it, `rg` couldn't enter some directory.
    const isDone = code === 0 || code === 1 || enough.signal.aborted || (code === 2 && !stderr && matches.length > 0)
    return isDone ? { matches: matches.slice(0, limit), truncated: matches.length > limit } : undefined
  } catch {
    return undefined
  } finally {
    rmSync(rules, { force: true })
  }
}

/**
 * The lines are read again where they stand: only there a private key is known for one, and a link may have
 * been in the place of the file's directory while `rg` read.
 */
function inFolder({ root }: Workspace, { rel, lines }: FoundFile): SearchedFile {
  const numbers = [...lines.keys()]
  return {
    rel,
    abs: join(root, rel),
    wanted: {
      mayMatch: (_text, first, last) => numbers.some((number) => number >= first && number <= last),
      test: (line, number) => lines.has(number) && line.startsWith(lines.get(number)!),
      end: numbers.at(-1)!,
    },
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

/** How many of the files it takes for so many lines. */
function countNeeded(files: FoundFile[], lines: number): number {
  const last = files.findIndex((file) => (lines -= file.lines.size) <= 0)
  return last < 0 ? files.length : last + 1
}
