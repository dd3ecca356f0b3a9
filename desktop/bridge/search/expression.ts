import { RE2JS } from 're2js'

/** Letters, digits and marks of every alphabet: what `rg` takes for a word. */
const WORD = '\\p{L}\\p{M}\\p{Nd}\\p{Nl}\\p{Pc}'

const CLASSES: Record<string, string> = { w: WORD, d: '\\p{Nd}', s: '\\s\\v\\x{85}\\p{Z}' }

/** A larger expression takes seconds for a whole text: it is tried line by line, with time for other work. */
const MAX_TEXT_PROGRAM = 1000

export interface Expression {
  /** Tests one line. */
  test(line: string): boolean
  /** False: no line of this text matches. */
  mayMatch(text: string): boolean
}

/** Takes linear time whatever the pattern. Throws when it is none; look-around is none. */
export function compileExpression(pattern: string, caseSensitive: boolean): Expression {
  const flags = RE2JS.MULTILINE | (caseSensitive ? 0 : RE2JS.CASE_INSENSITIVE)
  RE2JS.compile(pattern, flags)
  const expression = RE2JS.compile(forEveryAlphabet(pattern), flags)
  // These two mean the start and the end of a line here.
  const isForLines = /\\[Az]/.test(pattern) || expression.programSize() > MAX_TEXT_PROGRAM
  return {
    test: (line) => expression.test(line),
    mayMatch: (text) => isForLines || expression.test(text),
  }
}

/**
 * The engine knows only ASCII words, so "\bслово\b" would never match. At the pattern's ends a word
 * boundary can be written as "not a letter before it"; further inside it stays as it is.
 */
export function forEveryAlphabet(pattern: string): string {
  let source = pattern
  let before = ''
  let after = ''
  if (!/(^|[^\\])(\\\\)*\|/.test(pattern.replace(/\([^()]*\)/g, ''))) {
    if (/^\\b([\p{L}\p{N}_([]|\\[wd])/u.test(source)) [before, source] = [`(?:^|[^${WORD}])`, source.slice(2)]
    if (/([\p{L}\p{N}_)\]+*?}]|\\[wd])\\b$/u.test(source) && !source.endsWith('\\\\b')) [after, source] = [`(?:$|[^${WORD}])`, source.slice(0, -2)]
  }
  let inClass = false
  const translated = source.replace(/\\[\s\S]|[[\]]/g, (token) => {
    if (token === '[') inClass = true
    if (token === ']') inClass = false
    const letter = token[1]
    const set = letter && CLASSES[letter.toLowerCase()]
    if (!set) return token
    if (letter === letter.toLowerCase()) return inClass ? set : `[${set}]`
    return inClass ? token : `[^${set}]`
  })
  return before + translated + after
}
