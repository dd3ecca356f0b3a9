import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { readRegularFile } from '../files/regular.ts'
import { compile, globToRegExpSource, type Pattern } from './glob.ts'

/** In a directory the rules of the later file win. */
export const IGNORE_FILES = ['.gitignore', '.veskignore']

/** Beyond these, nobody wrote the rules by hand. */
const MAX_FILE_BYTES = 256 * 1024
const MAX_LINE_CHARS = 1024
const MAX_RULES = 5000

export interface IgnoreRule {
  /** Tested against a path relative to the directory of the rule's file. */
  re: Pattern
  negate: boolean
  dirOnly: boolean
  /** What is ignored, as a glob from that directory: another program can take it over. */
  glob: string
}

/**
 * What a connected folder hides from listings and searches. Rules are read once for each directory:
 * a changed ignore file counts when the folder is opened again.
 */
export class IgnoreStore {
  readonly root: string
  private readonly rules = new Map<string, IgnoreRule[] | Promise<IgnoreRule[]>>()

  constructor(root: string) {
    this.root = root
  }

  async isIgnored(rel: string, isDir: boolean): Promise<boolean> {
    const path = rel.replace(/^\.\//, '').replace(/\/+$/, '')
    if (!path || path === '.') return false
    if (path === '.git' || path.startsWith('.git/') || path.includes('/.git/') || path.endsWith('/.git')) return true
    let isIgnored = false
    // From the root down: the last rule that matches wins.
    for (let end = -1; end !== path.length;) {
      const dir = end < 0 ? '' : path.slice(0, end)
      const subject = path.slice(end + 1)
      const next = path.indexOf('/', end + 1)
      const known = this.rules.get(dir)
      for (const rule of Array.isArray(known) ? known : await this.rulesFor(dir)) {
        if (rule.dirOnly && !isDir && next < 0) continue
        if (rule.negate === isIgnored && rule.re.test(subject)) isIgnored = !rule.negate
      }
      end = next < 0 ? path.length : next
    }
    return isIgnored
  }

  async rulesFor(relDir: string): Promise<IgnoreRule[]> {
    const known = this.rules.get(relDir)
    if (known) return known
    const loading = loadRules(join(this.root, relDir))
    this.rules.set(relDir, loading)
    const rules = await loading
    this.rules.set(relDir, rules)
    return rules
  }
}

export async function loadRules(dir: string): Promise<IgnoreRule[]> {
  const rules: IgnoreRule[] = []
  for (const name of IGNORE_FILES) {
    const content = await realpath(join(dir, name)).then((path) => readRegularFile(path, MAX_FILE_BYTES)).catch(() => undefined)
    for (const line of content?.toString('utf8').split('\n') ?? []) {
      const rule = rules.length < MAX_RULES ? parseLine(line) : undefined
      if (rule) rules.push(rule)
    }
  }
  return rules
}

export function parseLine(line: string): IgnoreRule | undefined {
  let text = line.replace(/\r$/, '')
  if (text.length > MAX_LINE_CHARS || /^\s*(#|$)/.test(text)) return undefined
  while (/\s$/.test(text) && text.at(-2) !== '\\') text = text.slice(0, -1)
  const negate = text.startsWith('!')
  if (negate) text = text.slice(1)
  const dirOnly = text.endsWith('/')
  if (dirOnly) text = text.slice(0, -1)
  if (!text) return undefined

  const isAnchored = text.includes('/')
  if (isAnchored) text = text.replace(/^\//, '')
  return { re: patternOf(text, isAnchored), negate, dirOnly, glob: isAnchored ? text : `**/${text}` }
}

/** Most rules are plain names, and most others never meet a path that holds what they ask for. */
function patternOf(glob: string, isAnchored: boolean): Pattern {
  if (!/[*?[]/.test(glob)) {
    return { test: (path) => isAnchored ? `${path}/`.startsWith(`${glob}/`) : `/${path}/`.includes(`/${glob}/`) }
  }
  const needed = glob.split(/\[[^\]]*\]|[*?/]/).reduce((longest, each) => each.length > longest.length ? each : longest)
  let pattern: Pattern | undefined
  return {
    test(path) {
      if (!path.includes(needed)) return false
      pattern ??= compile(`^${isAnchored ? '' : '(?:.*/)?'}${globToRegExpSource(glob)}(?:/.*)?$`, true)
      return pattern.test(path)
    },
  }
}
