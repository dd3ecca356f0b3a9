import { z } from 'zod'

export const ROOT_INSTRUCTION_FILES = ['AGENTS.md', 'CLAUDE.md', '.claude/CLAUDE.md', '.cursorrules', '.github/copilot-instructions.md']
export const NESTED_INSTRUCTION_FILES = ['AGENTS.md', 'CLAUDE.md']

/** Of all rule files read together, imports included. */
export const INSTRUCTIONS_MAX_BYTES = 256 * 1024
export const INSTRUCTION_IMPORT_MAX_DEPTH = 5
export const INSTRUCTION_IMPORT_MAX_FILES = 32
export const INSTRUCTION_FILES_MAX = 8 + INSTRUCTION_IMPORT_MAX_FILES

export const InstructionImportReason = z.enum(['not_found', 'outside', 'denied', 'depth', 'limit'])
export type InstructionImportReason = z.infer<typeof InstructionImportReason>

const path = z.string().min(1).max(1024)

export const InstructionFile = z.object({
  path,
  content: z.string().max(2 * INSTRUCTIONS_MAX_BYTES),
  truncated: z.boolean(),
  importedFrom: path.optional(),
  unresolved: z.array(z.object({ path, reason: InstructionImportReason })).max(INSTRUCTION_IMPORT_MAX_FILES).optional(),
})
export type InstructionFile = z.infer<typeof InstructionFile>

/** The paths that a rule file imports with `@path`, outside of its code. */
export function instructionImports(text: string): string[] {
  const imports = new Set<string>()
  let fence: string | undefined
  for (const line of text.split(/\r?\n/)) {
    const marker = /^ {0,3}(`{3,}|~{3,})/.exec(line)?.[1]
    if (fence) {
      if (marker?.startsWith(fence) && line.trim() === marker) fence = undefined
      continue
    }
    if (marker) {
      fence = marker
      continue
    }
    for (const [, word = ''] of blankCodeSpans(line).matchAll(/(?<=^|[\s([{<«"'])@(\S+)/g)) {
      const target = stripClosingMarks(word)
      if (target && target !== '/' && !target.startsWith('@') && !target.includes('://')) imports.add(target)
    }
  }
  return [...imports]
}

/** Clearly a file, and no package scope or decorator: worth a report when it can't be read. */
export function isExplicitInstructionImport(path: string): boolean {
  if (/^(\.{0,2}|~)\//.test(path)) return true
  return path.split('/').findLast(Boolean)?.includes('.') ?? false
}

function blankCodeSpans(line: string): string {
  if (!line.includes('`')) return line
  let result = ''
  let done = 0
  // A run this long has no partner further on, so neither has a longer one.
  let unpaired = Infinity
  const runs = /`+/g
  for (let run = runs.exec(line); run; run = runs.exec(line)) {
    const { 0: ticks, index } = run
    if (ticks.length >= unpaired) continue
    const close = line.indexOf(ticks, runs.lastIndex)
    if (close < 0) {
      unpaired = ticks.length
      continue
    }
    result += line.slice(done, index)
    // A longer run can close the code and open the next one.
    done = runs.lastIndex = close + ticks.length
    result += ' '.repeat(done - index)
  }
  return result + line.slice(done)
}

function stripClosingMarks(word: string): string {
  let end = word.length
  while (end > 0 && '.,;:!?)]}>"\'»'.includes(word[end - 1]!)) end--
  return word.slice(0, end)
}
