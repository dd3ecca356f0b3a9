export type EditOutcome =
  | { ok: true; updated: string; replacements: number }
  | { ok: false; error: 'no_match' }
  | { ok: false; error: 'ambiguous_match'; occurrences: number }
  | { ok: false; error: 'too_large' }

/** No checkpoint would hold a larger file, and a few letters replaced everywhere can ask for any size. */
const MAX_RESULT_CHARS = 20 * 1024 * 1024

/** Replaces text as it stands. The model writes line feeds also where the file has CR LF. */
export function applyEdit(text: string, oldString: string, newString: string, replaceAll: boolean): EditOutcome {
  const asGiven = [oldString, newString] as const
  const candidates = lineEndingOf(text) === 'crlf'
    ? [[toCrlf(oldString), toCrlf(newString)] as const, asGiven]
    : [asGiven, [toLf(oldString), toLf(newString)] as const]
  for (const [needle, replacement] of candidates) {
    const occurrences = countOccurrences(text, needle)
    if (!occurrences) continue
    if (text.length + occurrences * (replacement.length - needle.length) > MAX_RESULT_CHARS) return { ok: false, error: 'too_large' }
    if (replaceAll) return { ok: true, updated: text.split(needle).join(replacement), replacements: occurrences }
    if (occurrences > 1) return { ok: false, error: 'ambiguous_match', occurrences }
    const start = text.indexOf(needle)
    return { ok: true, updated: text.slice(0, start) + replacement + text.slice(start + needle.length), replacements: 1 }
  }
  return { ok: false, error: 'no_match' }
}

export function countOccurrences(haystack: string, needle: string): number {
  let count = 0
  for (let at = haystack.indexOf(needle); at >= 0; at = haystack.indexOf(needle, at + needle.length)) count++
  return count
}

/** A text is what its first line is. */
export function lineEndingOf(text: string): 'crlf' | 'lf' {
  const first = text.indexOf('\n')
  return first > 0 && text[first - 1] === '\r' ? 'crlf' : 'lf'
}

export const toCrlf = (text: string) => text.replace(/\r?\n/g, '\r\n')
export const toLf = (text: string) => text.replaceAll('\r\n', '\n')

export function matchLineEndings(existing: string, content: string): string {
  return lineEndingOf(existing) === 'crlf' ? toCrlf(content) : content
}
