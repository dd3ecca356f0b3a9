import { access, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { readRegularFile } from '../files/regular.ts'
import { compile, globToRegExpSource, type Pattern } from './glob.ts'
import { isInside } from './inside.ts'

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

/** The rules of one directory above an entry, and where its path goes on below that directory. */
interface RulesAbove { start: number; rules: IgnoreRule[] }

/**
 * What a connected folder hides from listings and searches. Rules are read once for each directory:
 * a changed ignore file counts when the folder is opened again.
 */
export class IgnoreStore {
  readonly root: string
  private readonly rules = new Map<string, Promise<IgnoreRule[]>>()
  private readonly rulesAbove = new Map<string, RulesAbove[] | Promise<RulesAbove[]>>()

  constructor(root: string) {
    this.root = root
  }

  async isIgnored(rel: string, isDir: boolean): Promise<boolean> {
    const path = rel.replace(/^\.\//, '').replace(/\/+$/, '')
    if (!path || path === '.') return false
    if (path === '.git' || path.startsWith('.git/') || path.includes('/.git/') || path.endsWith('/.git')) return true
    const above = this.allRulesFor(path.slice(0, Math.max(0, path.lastIndexOf('/'))))
    let isIgnored = false
    // From the root down: the last rule that matches wins.
    for (const { start, rules } of Array.isArray(above) ? above : await above) {
      const subject = path.slice(start)
      const isFileHere = !isDir && !subject.includes('/')
      for (const rule of rules) {
        if (rule.dirOnly && isFileHere) continue
        if (rule.negate === isIgnored && rule.re.test(subject)) isIgnored = !rule.negate
      }
    }
    return isIgnored
  }

  rulesFor(relDir: string): Promise<IgnoreRule[]> {
    const rules = this.rules.get(relDir) ?? loadRules(this.root, relDir)
    this.rules.set(relDir, rules)
    return rules
  }

  /** Those of the directory and of all above it that have any. */
  private allRulesFor(relDir: string): RulesAbove[] | Promise<RulesAbove[]> {
    const known = this.rulesAbove.get(relDir)
    if (known) return known
    const loading = this.collectRules(relDir)
    this.rulesAbove.set(relDir, loading)
    loading.then((all) => this.rulesAbove.set(relDir, all))
    return loading
  }

  private async collectRules(relDir: string): Promise<RulesAbove[]> {
    const rules = await this.rulesFor(relDir)
    const above = relDir ? await this.allRulesFor(relDir.slice(0, Math.max(0, relDir.lastIndexOf('/')))) : []
    return rules.length ? [...above, { start: relDir ? relDir.length + 1 : 0, rules }] : above
  }
}

export async function loadRules(root: string, relDir: string): Promise<IgnoreRule[]> {
  const rules: IgnoreRule[] = []
  for (const name of IGNORE_FILES) {
    const path = join(root, relDir, name)
    // Most directories have none, and a real path takes long to find deep down.
    const content = await access(path).then(() => realpath(path))
      .then((real) => isInside(root, real) ? readRegularFile(real, MAX_FILE_BYTES) : undefined).catch(() => undefined)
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

/** Most paths don't hold what a rule asks for: nothing is compiled or compared for these. */
function patternOf(glob: string, isAnchored: boolean): Pattern {
  const needed = glob.split(/\[[^\]]*\]|[*?/]/).reduce((longest, each) => each.length > longest.length ? each : longest)
  const isPlain = !/[*?[]/.test(glob)
  let pattern: Pattern | undefined
  return {
    test(path) {
      if (!path.includes(needed)) return false
      if (isPlain) return isAnchored ? `${path}/`.startsWith(`${glob}/`) : `/${path}/`.includes(`/${glob}/`)
      pattern ??= compile(`^${isAnchored ? '' : '(?:.*/)?'}${globToRegExpSource(glob)}(?:/.*)?$`, true)
      return pattern.test(path)
    },
  }
}
