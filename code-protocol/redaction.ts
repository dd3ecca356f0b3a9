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
  ['anthropic-key', matches(/\bsk-ant-[\w-]{16,}/g)],
  ['api-key', matches(/\bsk-[\w-]{16,}/g)],
  ['stripe-key', matches(/\b[rs]k_live_[A-Za-z0-9]{20,}/g)],
  ['aws-key', matches(/\bA[KS]IA[A-Z0-9]{16}\b/g)],
  ['github-token', matches(/\bgh[oprsu]_[A-Za-z0-9]{20,}\b/g)],
  ['github-token', matches(/\bgithub_pat_\w{22,}/g)],
  ['gitlab-token', matches(/\bglpat-[\w-]{20,}/g)],
  ['google-key', matches(/\bAIza[\w-]{35}/g)],
  ['telegram-token', matches(/\b\d{8,10}:AA[\w-]{30,}/g)],
  ['slack-token', matches(/\b(?:xox[abeprs]|xapp)-[A-Za-z0-9-]{10,}/g)],
  // The rest of the word first: what follows is then looked at once, at the word's end.
  ['jwt', continued(/\beyJ[\w-]{10,}/g, /\.[\w-]{10,}\.[\w-]{10,}/y)],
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

function matches(pattern: RegExp): Find {
  return function* (text) {
    for (const { 0: match, index } of text.matchAll(pattern)) yield [index, index + match.length]
  }
}

/** `head` together with the `rest` that follows it at once. */
function continued(head: RegExp, rest: RegExp): Find {
  return function* (text) {
    for (const [start, , end] of pairs(text, head, rest)) yield [start, end]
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

function* privateKeys(text: string): Iterable<Range> {
  const begin = /-----BEGIN [A-Z ]*PRIVATE KEY-----/g
  const end = /-----END [A-Z ]*PRIVATE KEY-----/g
  for (let found = begin.exec(text); found; found = begin.exec(text)) {
    end.lastIndex = begin.lastIndex
    if (!end.exec(text)) return
    yield [found.index, end.lastIndex]
    begin.lastIndex = end.lastIndex
  }
}
