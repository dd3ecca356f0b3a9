/**
 * Ignore files as git reads them: undo leaves out what git leaves out, no more and no less. The
 * folder's listings have a dialect of their own (`security/ignore.ts`).
 */
import { IS_LINUX } from '../platform.ts'
import { compile, type Pattern } from '../security/glob.ts'

/** The rules of one directory, and those of all above it. */
export interface GitRules {
  /** Where the path goes on below this directory. */
  start: number
  /** The last first: it wins. */
  rules: Rule[]
  above?: GitRules
}

interface Rule {
  isException: boolean
  isForDirectories: boolean
  /** Takes a path from the rule's directory, and its last name. */
  matches: (path: string, name: string) => boolean
}

/** For an entry whose directory isn't ignored itself. */
export function isIgnored(given: GitRules | undefined, path: string, isDirectory: boolean): boolean {
  const wanted = anyCase(path)
  const name = wanted.slice(wanted.lastIndexOf('/') + 1)
  for (let at = given; at; at = at.above) {
    const subject = wanted.slice(at.start)
    const rule = at.rules.find((each) => (isDirectory || !each.isForDirectories) && each.matches(subject, name))
    if (rule) return !rule.isException
  }
  return false
}

export function parseRules(text: string): Rule[] {
  const lines = text.replace(/^\uFEFF/, '').split('\n')
  return lines.filter((line) => !line.startsWith('#')).map(parseRule).filter((rule) => rule !== undefined).reverse()
}

function parseRule(line: string): Rule | undefined {
  const [, exception, pattern, end] = /^(!?)(.*?)(\/?)$/s.exec(withoutEnd(line.replace(/\r$/, '')))!
  if (!pattern) return undefined
  const glob = anyCase(pattern.replace(/^\//, ''))
  return { isException: exception !== '', isForDirectories: end !== '', matches: matcher(glob, pattern.includes('/')) }
}

/** Without the blanks at its end, unless a backslash stands before them. */
function withoutEnd(line: string): string {
  let end = 0
  for (let at = 0; at < line.length; at++) {
    if (line[at] === ' ') continue
    if (line[at] === '\\') at++
    end = at + 1
  }
  return line.slice(0, end)
}

function matcher(glob: string, isPath: boolean): Rule['matches'] {
  const subjectOf = (path: string, name: string) => isPath ? path : name
  const plain = /^[^*?[\\]*/.exec(glob)![0]
  if (plain === glob) return (path, name) => subjectOf(path, name) === glob
  if (!isPath && /^\*[^*?[\\]*$/.test(glob)) return (_, name) => name.endsWith(glob.slice(1))
  let pattern: Pattern | undefined
  return (path, name) => {
    const subject = subjectOf(path, name)
    if (!subject.startsWith(plain)) return false
    pattern ??= compile(`^${sourceOf(asBytes(glob.slice(plain.length)), isPath)}$`, true)
    return pattern.test(asBytes(subject.slice(plain.length)))
  }
}

const NEVER = '[^\\x{0}-\\x{10FFFF}]'

function sourceOf(glob: string, isPath: boolean): string {
  let source = ''
  for (let at = 0; at < glob.length; at++) {
    const char = glob[at]!
    if (char === '*') {
      const start = at
      while (glob[at + 1] === '*') at++
      const isDeep = isPath && at > start && (start === 0 || glob[start - 1] === '/') && /^(\\?\/|$)/.test(glob.slice(at + 1))
      if (isDeep && glob[at + 1] === '/') {
        source += '(?:.*/)?'
        at++
      } else source += isDeep || !isPath ? '.*' : '[^/]*'
    } else if (char === '?') {
      source += '[^/]'
    } else if (char === '[') {
      const set = characterSet(glob, at)
      if (!set) return NEVER
      source += set.source
      at = set.end
    } else {
      const literal = char === '\\' ? glob[++at] : char
      if (!literal) return NEVER
      source += escaped(literal)
    }
  }
  return source
}

const CLASSES: Record<string, string> = {
  alnum: 'a-zA-Z0-9', alpha: 'a-zA-Z', blank: ' \\t', cntrl: '\\x00-\\x1f\\x7f', digit: '0-9', graph: '!-~', lower: 'a-z',
  print: ' -~', punct: '!-\\/:-@[-`{-~', space: ' \\t-\\r', upper: 'A-Z', xdigit: 'a-fA-F0-9',
}

/** Undefined for a set that git can't read: it matches nothing. */
function characterSet(glob: string, start: number): { source: string; end: number } | undefined {
  const isNegated = /[!^]/.test(glob[start + 1] ?? '')
  const first = start + (isNegated ? 2 : 1)
  const code = (char: string) => `\\x${char.charCodeAt(0).toString(16).padStart(2, '0')}`
  let members = ''
  let previous = ''
  let at = first
  for (; at === first || glob[at] !== ']'; at++) {
    const name = /^\[:([^\]]*):\]/.exec(glob.slice(at))
    const isRange = glob[at] === '-' && previous !== '' && !/^(\]|$)/.test(glob.slice(at + 1))
    if (isRange) at++
    if (glob[at] === '\\') at++
    const char = glob[at]
    if (!char) return undefined
    if (name && !isRange) {
      if (!Object.hasOwn(CLASSES, name[1]!)) return undefined
      members += CLASSES[name[1]!]
      at += name[0].length - 1
    } else if (!isRange) members += code(char)
    else if (char >= previous) members += `${code(previous)}-${code(char)}`
    previous = isRange || name ? '' : char
  }
  const set = new RegExp(`[${members}]`)
  const accepted = BYTES.filter((byte) => byte !== '/' && set.test(byte) !== isNegated)
  return { source: accepted.length ? `[${accepted.map(escaped).join('')}]` : NEVER, end: at }
}

const BYTES = Array.from({ length: 255 }, (_, index) => String.fromCharCode(index + 1))

const escaped = (char: string) => /\w/.test(char) ? char : `\\x{${char.charCodeAt(0).toString(16)}}`

/** Git compares bytes: a "?" stands for half a Cyrillic letter. */
const asBytes = (text: string) => Buffer.from(text).toString('latin1')

/** As the system's own files: on a Mac a name is the same in capitals. */
const anyCase = (text: string) => IS_LINUX ? text : text.toLowerCase()
