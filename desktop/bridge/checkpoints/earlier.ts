import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { Checkpoint } from './checkpoint.ts'
import { isIgnored, parseRules, type GitRules } from './git-rules.ts'
import { rightsIn } from './modes.ts'
import type { RecordedNow } from './record.ts'
import type { Entry, ShadowRepository } from './shadow.ts'

/** Checkpoints of earlier versions tell neither what they left out nor the rights of files. */
export function isEarlier({ hidden }: Checkpoint): boolean {
  return hidden.has('')
}

/** What a restore has to know of such a checkpoint, as far as the folder and the checkpoint's own rules can tell. */
export async function completeEarlier(shadow: ShadowRepository, checkpoint: Checkpoint, { record, files }: RecordedNow): Promise<void> {
  const { hidden, directories, rights } = checkpoint
  const entries = await shadow.entries(checkpoint.tree)
  const rulesOf = await readRules(shadow, entries, checkpoint.facts.excludes)
  hidden.delete('')
  for (const path of files.paths) {
    const steps = path.split('/').map((_, index, names) => names.slice(0, index + 1).join('/'))
    const ignored = entries.has(path) ? undefined : steps.find((step) => isIgnored(rulesOf(dirname(step)), step, step !== path))
    if (ignored) hidden.add(ignored)
  }
  // What is empty now may have been there.
  for (const [path, mode] of record.directories.others) directories.others.set(path, mode)

  // A private file must not come back readable by everybody.
  const unusual = await readFile(join(shadow.dir, 'modes.json'), 'utf8').then(JSON.parse).catch(() => ({})) as Record<string, number>
  for (const [path, { mode }] of entries) {
    const known = rights.others.get(path) ?? (rightsIn(files.modeOf(path)) || unusual[path])
    if (known) rights.others.set(path, mode & 0o100 ? known | ((known & 0o444) >> 2) : known & ~0o111)
  }
}

/** Of each directory, from the ignore files that the checkpoint holds. */
async function readRules(shadow: ShadowRepository, entries: Map<string, Entry>, excludes: unknown): Promise<(directory: string) => GitRules> {
  const own = { start: 0, rules: parseRules(typeof excludes === 'string' ? excludes : '') }
  const texts = new Map<string, string>()
  for (const [path, { blob }] of entries) {
    if (basename(path) === '.gitignore') texts.set(dirname(path), await shadow.run(['cat-file', 'blob', blob]))
  }
  const known = new Map<string, GitRules>()
  const rulesOf = (directory: string): GitRules => {
    const found = known.get(directory)
    if (found) return found
    const isTop = directory === '.'
    const rules: GitRules = {
      start: isTop ? 0 : directory.length + 1,
      rules: parseRules(texts.get(directory) ?? ''),
      above: isTop ? own : rulesOf(dirname(directory)),
    }
    known.set(directory, rules)
    return rules
  }
  return rulesOf
}
