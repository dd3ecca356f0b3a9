import { RE2JS } from 're2js'

/** Tests a text in linear time: patterns come from the service and from the folder's own files. */
export interface Pattern { test(text: string): boolean }

/** The glob as one anchored pattern. Throws when it is too large. */
export function globToRegExp(glob: string, caseSensitive: boolean): Pattern {
  return compile(`^${globToRegExpSource(glob, true)}$`, caseSensitive)
}

export function compile(source: string, caseSensitive: boolean): Pattern {
  return RE2JS.compile(source, caseSensitive ? RE2JS.DOTALL : RE2JS.DOTALL | RE2JS.CASE_INSENSITIVE)
}

/** A backslash is an ordinary character here, and so are braces unless asked for. */
export function globToRegExpSource(glob: string, braces = false): string {
  let source = ''
  let at = 0
  while (at < glob.length) {
    const char = glob[at]!
    if (char === '*') {
      const stars = /^\*+/.exec(glob.slice(at))![0].length
      at += stars
      if (stars === 1) source += '[^/]*'
      else if (glob[at] !== '/') source += '.*'
      else {
        source += '(?:.*/)?'
        at++
      }
      continue
    }
    const group = char === '{' && braces ? braceGroup(glob, at) : undefined
    const set = char === '[' ? characterClass(glob, at) : undefined
    if (group) {
      source += `(?:${group.alternatives.map((each) => globToRegExpSource(each, true)).join('|')})`
      at = group.end + 1
    } else if (set) {
      source += set.source
      at = set.end + 1
    } else {
      source += char === '?' ? '[^/]' : char.replace(/[.+^$(){}|[\]\\]/, '\\$&')
      at++
    }
  }
  return source
}

/** The alternatives of the group that opens at `start`; none when it never closes or has only one. */
export function braceGroup(glob: string, start: number): { alternatives: string[]; end: number } | undefined {
  const alternatives: string[] = []
  let depth = 0
  let from = start + 1
  for (let at = start; at < glob.length; at++) {
    const char = glob[at]
    if (char === '{') depth++
    else if (char === '}') depth--
    if (depth === 0 || (depth === 1 && char === ',')) {
      alternatives.push(glob.slice(from, at))
      from = at + 1
    }
    if (depth === 0) return alternatives.length > 1 ? { alternatives, end: at } : undefined
  }
  return undefined
}

function characterClass(glob: string, start: number): { source: string; end: number } | undefined {
  const end = glob.indexOf(']', start + 1)
  if (end < 0) return undefined
  const source = `[${glob.slice(start + 1, end).replace(/^!/, '^')}]`
  try {
    RE2JS.compile(source)
    return { source, end }
  } catch {
    return undefined
  }
}
