/*
 * Reads a file whole, remembers its state for later writes, and returns a range of its lines with
 * secrets redacted. Limits apply in turn: size before reading, then line count, then bytes.
 */
import { redactLines } from '../../../code-protocol/redaction.ts'
import { fail } from '../errors.ts'
import { stateOf } from '../files/regular.ts'
import { rememberSeen } from '../files/seen.ts'
import type { RunTool } from './context.ts'
import { HARD_READ_FACTOR, openTarget } from './target.ts'

/** A zero byte this early makes a file binary. */
export const BINARY_HEAD_BYTES = 8000

export const readFile: RunTool<'read_file'> = async ({ path, offset, limit }, context) => {
  const { maxFileBytes, maxFileLines } = context.workspace.limits
  const file = await openTarget(path, context)
  let content: Buffer
  try {
    const bytes = Number(file.stats.size)
    const largest = HARD_READ_FACTOR * maxFileBytes
    if (bytes > largest) fail('too_large', 'Файл слишком велик для чтения', { path: file.rel, bytes, limit: largest })
    content = await file.handle.readFile()
  } finally {
    await file.handle.close()
  }
  // Comes before the binary check, so a binary file counts as seen too.
  await rememberSeen(context, file.abs, stateOf(file.stats), content)
  if (content.subarray(0, BINARY_HEAD_BYTES).includes(0)) return { content: '', totalLines: 0, encoding: 'binary', truncated: true }

  const lines = content.toString('utf8').split('\n')
  // "a\nb\n" splits into three pieces but has two lines. An empty file keeps its single empty
  // line.
  if (lines.length > 1 && lines.at(-1) === '') lines.pop()
  const start = Math.min(offset, lines.length)
  const end = Math.min(start + Math.min(limit ?? maxFileLines, maxFileLines), lines.length)
  // The byte limit is applied after redaction, to the text that is really returned.
  const fitting = cutLines(redactLines(lines, [[start, end]])[0]!, maxFileBytes)
  return {
    content: fitting.text,
    totalLines: lines.length,
    encoding: 'utf-8',
    truncated: offset > 0 || end < lines.length || fitting.isCut,
  }
}

/** As many whole lines as fit; a first line that is too long alone gives its start. */
function cutLines(lines: string[], maxBytes: number): { text: string; isCut: boolean } {
  const text = lines.join('\n')
  if (Buffer.byteLength(text) <= maxBytes) return { text, isCut: false }
  let bytes = 0
  // The 1 is for the newline. Lines of 4 and 5 bytes with a limit of 9 add up to 5, then 11, so
  // one line is kept.
  const end = lines.findIndex((line) => (bytes += Buffer.byteLength(line) + 1) > maxBytes)
  return { text: end > 0 ? lines.slice(0, end).join('\n') : startOf(lines[0]!, maxBytes), isCut: true }
}

/** The start of a text that fits into so many bytes, without half a character at its end. */
export function startOf(text: string, maxBytes: number): string {
  const bytes = Buffer.from(text)
  let end = maxBytes
  // Bytes of the form 10xxxxxx continue a character. For "aé" and a limit of 2 the end moves back
  // to 1, leaving "a".
  while (end > 0 && (bytes[end]! & 0xc0) === 0x80) end--
  return bytes.subarray(0, end).toString('utf8')
}
