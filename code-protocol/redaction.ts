export interface Redaction<T> { value: T; redacted: boolean }

/** What stands in place of a secret. */
export const MARKER = /\[REDACTED:[a-z-]+\]/g

export type Range = [start: number, end: number]

/** Cuts out whatever looks like a secret; the marker left in its place names its kind. */
export function redactText(text: string): Redaction<string> {
  const value = redactParts(text, [[0, text.length]])[0]!
  return { value, redacted: value !== text }
}

/**
 * Parts of a text, in their order, as they are once the whole has lost its secrets. Whoever shows a part
 * takes it from here: half a secret looks like none, and so do lines from the middle of a private key.
 */
export function redactParts(text: string, parts: Range[]): string[] {
  let cut = linesAround(cutOut({ text, parts }, 'private-key', privateKeys))
  for (const [kind, find] of SECRETS) cut = cutOut(cut, kind, find)
  return cut.parts.map(([start, end]) => cut.text.slice(start, end))
}

/** The same for stretches of lines, from the first up to the second of each pair; a private key leaves one line. */
export function redactLines(lines: string[], stretches: Range[]): string[][] {
  const starts = [0]
  for (const line of lines) starts.push(starts.at(-1)! + line.length + 1)
  const parts = redactParts(lines.join('\n'), stretches.map(([from, to]) => [starts[from]!, starts[to]! - 1]))
  return stretches.map(([from, to], index) => from < to ? parts[index]!.split('\n') : [])
}

/** Every text inside a JSON value, but not the keys. */
export function redactDeep<T>(value: T): Redaction<T> {
  let redacted = false
  const walk = (part: unknown): unknown => {
    if (typeof part === 'string') {
      const result = redactText(part)
      redacted ||= result.redacted
      return result.value
    }
    if (Array.isArray(part)) return part.map(walk)
    if (part && typeof part === 'object') return Object.fromEntries(Object.entries(part).map(([key, inner]) => [key, walk(inner)]))
    return part
  }
  return { value: walk(value) as T, redacted }
}

type Find = (text: string) => Iterable<Range>
interface Cut { text: string; parts: Range[] }

/**
 * After the private keys in this order, each over what the ones before it left. They see megabytes of any
 * text, so none may look at a stretch again and again: no pattern here has a repetition in front of what it
 * looks for.
 */
const SECRETS: [kind: string, find: Find][] = [
  ['anthropic-key', words(/sk-ant-[\w-]{16}[\w-]*/)],
  ['api-key', words(/sk-[\w-]{16}[\w-]*/)],
  ['stripe-key', words(/[rs]k_live_[A-Za-z0-9]{20}[A-Za-z0-9]*/)],
  ['aws-key', words(/A[KS]IA[A-Z0-9]{16}\b/)],
  ['github-token', words(/gh[oprsu]_[A-Za-z0-9]{20}[A-Za-z0-9]*\b/)],
  ['github-token', words(/github_pat_\w{22}\w*/)],
  ['gitlab-token', words(/glpat-[\w-]{20}[\w-]*/)],
  ['google-key', words(/AIza[\w-]{35}/)],
  ['telegram-token', words(/\d{8,10}:AA[\w-]{30}[\w-]*/)],
  ['slack-token', words(/(?:xox[abeprs]|xapp)-[A-Za-z0-9-]{10}[A-Za-z0-9-]*/)],
  // The rest of the word first: what follows is then looked at once, at the word's end.
  ['jwt', continued(/eyJ[\w-]{10}[\w-]*/, /\.[\w-]{10}[\w-]*\.[\w-]{10}[\w-]*/y)],
  ['bearer', values(/bearer(?=\s)/gi, /\s+([\w.~+/=-]{16}[\w.~+/=-]*)/y)],
  ['secret', values(
    /(?:secret|token|passwd|password|(?:api|access|private)[_-]?key|credential)[\w.-]*/gi,
    // JSON within a JSON text has its quotes escaped.
    /\\*["']?\s*[:=]\s*\\*["']?([\w+/=-]{12}[\w+/=-]*)/y,
  )],
]

/** The parts keep their places in the text; where one begins or ends within a secret, it has the whole marker. */
function cutOut({ text, parts }: Cut, kind: string, find: Find): Cut {
  const secrets = [...find(text)]
  if (!secrets.length) return { text, parts }
  const marker = `[REDACTED:${kind}]`
  const ends = parts.flat()
  const moved: number[] = []
  let result = ''
  let done = 0
  const moveUpTo = (limit: number) => {
    while (moved.length < ends.length && ends[moved.length]! <= limit) moved.push(result.length + ends[moved.length]! - done)
  }
  for (const [from, to] of secrets) {
    moveUpTo(from)
    result += text.slice(done, from) + marker
    done = to
    while (ends[moved.length]! < to) moved.push(result.length - (moved.length % 2 ? 0 : marker.length))
  }
  moveUpTo(Infinity)
  return { text: result + text.slice(done), parts: parts.map((_, index) => [moved[2 * index]!, moved[2 * index + 1]!]) }
}

/** All that the other secrets need: a value can stand two lines below its name, not counting empty ones. */
function linesAround({ text, parts }: Cut): Cut {
  let from = parts[0]?.[0] ?? 0
  for (let line = 0; line < 3; line++) from = text.lastIndexOf('\n', text.slice(0, from).trimEnd().length - 1) + 1
  const to = text.indexOf('\n', parts.at(-1)?.[1])
  return { text: text.slice(from, to < 0 ? text.length : to), parts: parts.map(([start, end]) => [start - from, end - from]) }
}

/** What begins a word, also right behind an escaped line end, an encoded sign, a colour, or the "/bot" of Telegram's addresses. */
function atWordStart({ source }: RegExp): RegExp {
  return new RegExp(String.raw`(?:\b|(?<=\\[bfnrt]|%[\dA-Fa-f]{2}|\x1b\[[\d;]{0,16}[mK]|/bot))${source}`, 'g')
}

function words(pattern: RegExp): Find {
  const word = atWordStart(pattern)
  return function* (text) {
    for (const { 0: match, index } of text.matchAll(word)) yield [index, index + match.length]
  }
}

/** The word `head` together with the `rest` that follows it at once. */
function continued(head: RegExp, rest: RegExp): Find {
  const word = atWordStart(head)
  return function* (text) {
    for (const [start, , end] of pairs(text, word, rest)) yield [start, end]
  }
}

/** Only the value behind a name, and only when it has letters and digits, as secrets do. */
function values(name: RegExp, value: RegExp): Find {
  return function* (text) {
    for (const [, found, end] of pairs(text, name, value)) {
      const secret = found[1]!
      if (/\d/.test(secret) && /[a-z]/i.test(secret)) yield [end - secret.length, end]
    }
  }
}

function* pairs(text: string, head: RegExp, rest: RegExp): Generator<[start: number, rest: RegExpExecArray, end: number]> {
  let from = 0
  for (;;) {
    head.lastIndex = from
    const found = head.exec(text)
    if (!found) return
    from = rest.lastIndex = head.lastIndex
    const continuation = rest.exec(text)
    if (!continuation) continue
    from = rest.lastIndex
    yield [found.index, continuation, from]
  }
}

/** From a first line to the next last line. Of a key that the text cuts off, what stands beside the one that is there. */
function* privateKeys(text: string): Iterable<Range> {
  let begun: Range[] = []
  let done = 0
  for (const { 0: line, 1: side, index } of text.matchAll(/-----(BEGIN|END) [A-Z ]*PRIVATE KEY-----/g)) {
    const end = index + line.length
    if (side === 'BEGIN') {
      begun.push([index, end])
      continue
    }
    const start = begun[0]?.[0] ?? index - lengthAt(text.slice(done, index), index - done, KEY_LINES_BEFORE)
    if (begun.length || start < index) yield [start, end]
    begun = []
    done = end
  }
  for (const [start, end] of begun) {
    if (start < done) continue
    const length = lengthAt(text, end, KEY_LINES_AFTER)
    if (!length) continue
    done = end + length
    yield [start, done]
  }
}

const KEY_LINE = String.raw`(?<![\w+/=])[\w+/=]{40}[\w+/=]*(?![^\s\\"'\x1b])(?<=\d[\w+/=]{0,39})`

/** Lines can be printed with much around them: quotes, numbers, names of files or programs, colours. */
const BETWEEN = '[^]{0,200}?'

// No key has more lines. The last one is short, and the text may end before the one that closes the key.
const KEY_LINES_BEFORE = new RegExp(`(?<=((?:${KEY_LINE}${BETWEEN}){1,500}))`, 'y')
const KEY_LINES_AFTER = new RegExp(String.raw`((?:${BETWEEN}${KEY_LINE}){1,500}(?:[^\n]{0,200}\n*[^\n]{0,200}\S(?=\s*$))?)`, 'y')

function lengthAt(text: string, index: number, lines: RegExp): number {
  lines.lastIndex = index
  return lines.exec(text)?.[1]!.length ?? 0
}
