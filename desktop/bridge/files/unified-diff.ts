import { redactLines } from '../../../code-protocol/redaction.ts'

const CONTEXT = 3

/** One hunk, from the first changed line to the last, without secrets. */
export function unifiedDiff(oldText: string, newText: string, path: string): string {
  if (oldText === newText) return ''
  const before = oldText.split('\n')
  const after = newText.split('\n')
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let same = 0
  while (same < shorter - start && before.at(-1 - same) === after.at(-1 - same)) same++

  const endOld = before.length - same
  const endNew = after.length - same
  const first = Math.max(0, start - CONTEXT)
  const context = Math.min(CONTEXT, same)
  const count = (end: number) => end + context - first
  const [leading, removed, trailing] = redactLines(before, [[first, start], [start, endOld], [endOld, endOld + context]])
  const [added] = redactLines(after, [[start, endNew]])
  return [
    `--- a/${path}`,
    `+++ b/${path}`,
    `@@ -${first + 1},${count(endOld)} +${first + 1},${count(endNew)} @@`,
    ...leading!.map((line) => ` ${line}`),
    ...removed!.map((line) => `-${line}`),
    ...added!.map((line) => `+${line}`),
    ...trailing!.map((line) => ` ${line}`),
  ].join('\n')
}
