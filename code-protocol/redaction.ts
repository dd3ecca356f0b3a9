export interface Redaction<T> { value: T; redacted: boolean }

/** Cuts out whatever looks like a secret; the marker left in its place names its kind. */
export function redactText(text: string): Redaction<string> {
  let value = text
  for (const [kind, find] of SECRETS) value = cut(value, kind, find)
  return { value, redacted: value !== text }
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

type Range = [start: number, end: number]
type Find = (text: string) => Iterable<Range>

/**
 * In this order, each over what the ones before it left. They see megabytes of any text, so none may
 * look at a stretch again and again: no pattern here has a repetition in front of what it looks for.
 */
const SECRETS: [kind: string, find: Find][] = [
  ['private-key', privateKeys],
  ['anthropic-key', words(/sk-ant-[\w-]{16,}/)],
  ['api-key', words(/sk-[\w-]{16,}/)],
  ['stripe-key', words(/[rs]k_live_[A-Za-z0-9]{20,}/)],
  ['aws-key', words(/A[KS]IA[A-Z0-9]{16}\b/)],
  ['github-token', words(/gh[oprsu]_[A-Za-z0-9]{20,}\b/)],
  ['github-token', words(/github_pat_\w{22,}/)],
  ['gitlab-token', words(/glpat-[\w-]{20,}/)],
  ['google-key', words(/AIza[\w-]{35}/)],
  ['telegram-token', words(/\d{8,10}:AA[\w-]{30,}/)],
  ['slack-token', words(/(?:xox[abeprs]|xapp)-[A-Za-z0-9-]{10,}/)],
  // The rest of the word first: what follows is then looked at once, at the word's end.
  ['jwt', continued(/eyJ[\w-]{10,}/, /\.[\w-]{10,}\.[\w-]{10,}/y)],
  ['bearer', values(/bearer(?=\s)/gi, /\s+([\w.~+/=-]{16,})/y)],
  ['secret', values(
    /(?:secret|token|passwd|password|(?:api|access|private)[_-]?key|credential)[\w.-]*/gi,
    // JSON within a JSON text has its quotes escaped.
    /\\*["']?\s*[:=]\s*\\*["']?([\w+/=-]{12,})/y,
  )],
]

function cut(text: string, kind: string, find: Find): string {
  let result = ''
  let done = 0
  for (const [start, end] of find(text)) {
    result += `${text.slice(done, start)}[REDACTED:${kind}]`
    done = end
  }
  return done ? result + text.slice(done) : text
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

/** From a first line to the next last line. Of a key that the text cuts off, the lines beside the one that is there. */
function* privateKeys(text: string): Iterable<Range> {
  let begun: Range[] = []
  for (const { 0: line, 1: side, index } of text.matchAll(/-----(BEGIN|END) [A-Z ]*PRIVATE KEY-----/g)) {
    const end = index + line.length
    if (side === 'BEGIN') {
      begun.push([index, end])
      continue
    }
    const start = begun[0]?.[0] ?? index - besideAt(text, index, KEY_LINES_BEFORE)
    if (begun.length || start < index) yield [start, end]
    begun = []
  }
  for (const [start, end] of begun) {
    const length = besideAt(text, end, KEY_LINES_AFTER)
    if (length) yield [start, end + length]
  }
}

// The last line of a key can be short. Line ends may be escaped, and then no line begins with their letter.
const KEY_LINES_BEFORE = /(?<=((?:(?<!\\)[\w+/=]{24,}(?:\s|\\+[nr])+)+(?:(?<!\\)[\w+/=]{1,23}(?:\s|\\+[nr])+)?))/y
const KEY_LINES_AFTER = /((?:(?:\s|\\+[nr])+[\w+/=]{24,})+)/y

function besideAt(text: string, index: number, lines: RegExp): number {
  lines.lastIndex = index
  return lines.exec(text)?.[1]!.length ?? 0
}
