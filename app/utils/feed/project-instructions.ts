/*
 * Reads the project rules files embedded in an event text and words what the user should know
 * about them. The parser walks from opening to closing tag, strips the service's notes from the
 * end of each block and turns them into fields; the hint functions then build a sentence from
 * those fields. Without a translator they fall back to the Russian texts kept here.
 */
import { fileSizeText } from '~/utils/files/file-size'
import { fillText, type Translate } from '~/utils/kit/translate'

/** A rules file that the assistant has read from the user's folder. */
export interface ProjectInstructions {
  /**
   * Empty if the tag names no path.
   */
  path: string
  /**
   * Without the trailing notes, and with escaped closing tags restored.
   */
  content: string
  /** Only the beginning was read. */
  truncated: boolean
  /** The rules file that imported this one. */
  importedFrom?: string
  unresolved: UnresolvedImport[]
}

/**
 * The reason is null when the wording isn't among the known ones.
 */
export interface UnresolvedImport { path: string; reason: ImportReason | null }

type ImportReason = 'not_found' | 'outside' | 'denied' | 'depth' | 'limit'

/**
 * Keys must match the words in the note's brackets exactly, or the reason is lost.
 */
const IMPORT_REASONS = new Map<string, ImportReason>([
  ['no such file', 'not_found'],
  ['outside the folder', 'outside'],
  ['closed to agents', 'denied'],
  ['imports nested too deep', 'depth'],
  ['over the size limit for project instructions', 'limit'],
])

/**
 * Scope has to be the first attribute. The others are captured as one string with their leading
 * space, which readBlock's patterns rely on.
 */
const OPENING = /<project_instructions scope="root"((?:\s+[\w-]+="[^"]*")*)\s*>\r?\n/g
/**
 * The leading line break means that a closing tag counts only at the start of a line.
 */
const CLOSING = '\n</project_instructions>'

/** The rules files in an event text of the service. Their content comes from outside: show it as text only. */
export function parseProjectInstructions(text: string): ProjectInstructions[] {
  const found: ProjectInstructions[] = []
  // The global pattern is shared between calls and keeps its position; after the early break
  // below, the next text would otherwise be searched from the middle.
  OPENING.lastIndex = 0
  for (let opening = OPENING.exec(text); opening; opening = OPENING.exec(text)) {
    // An empty file closes with the line break that opened it.
    const end = text.indexOf(CLOSING, OPENING.lastIndex - 1)
    // A block that never closes ends the search; the files found before it are still returned.
    if (end < 0) break
    // For an empty file `end` lies one character before the content starts; Math.max lifts it,
    // giving an empty block.
    found.push(readBlock(opening[1]!, text.slice(OPENING.lastIndex, Math.max(end, OPENING.lastIndex))))
    // Searching on from behind the closing tag keeps an opening tag quoted inside a file from
    // being read as another file.
    OPENING.lastIndex = end + CLOSING.length
  }
  return found
}

function readBlock(attributes: string, block: string): ProjectInstructions {
  // The truncation note stands last, so it has to come off first; only then is the imports note
  // the last line and can be found.
  const whole = takeLastLine(block, '[truncated: ')
  const imports = takeLastLine(whole.rest, '[imports not loaded: ')
  const importedFrom = /\simported_from="([^"]*)"/.exec(attributes)?.[1]
  return {
    path: /\spath="([^"]*)"/.exec(attributes)?.[1] ?? '',
    content: imports.rest.replaceAll('<\\/project_instructions>', '</project_instructions>'),
    truncated: whole.line !== undefined,
    ...(importedFrom !== undefined && { importedFrom }),
    unresolved: unresolvedImports(imports.line),
  }
}

/**
 * Only the last non-blank line is tried. If it isn't such a note, the text comes back untouched,
 * trailing whitespace included.
 */
function takeLastLine(text: string, start: string): { rest: string; line?: string } {
  const trimmed = text.trimEnd()
  // With no line break, lastIndexOf gives -1 and the line starts at 0.
  const at = trimmed.lastIndexOf('\n') + 1
  const line = trimmed.slice(at)
  return line.startsWith(start) && line.endsWith(']') ? { rest: trimmed.slice(0, at).trimEnd(), line } : { rest: text }
}

function unresolvedImports(line = ''): UnresolvedImport[] {
  // Cuts off the closing sentence, so only the list itself is searched. A missing line gives an
  // empty list.
  const list = line.split('. Do not look for them')[0]!
  return [...list.matchAll(/@(\S+) \(([^()]*)\)/g)].map(([, path, reason]) => ({ path: path!, reason: IMPORT_REASONS.get(reason!) ?? null }))
}

/**
 * The keys double as catalog keys under `cards.chatEvent.`, so renaming one here changes what the
 * translator is asked for.
 */
const RUSSIAN = {
  importedFrom: 'Подтянут импортом из {file}',
  truncatedHint: 'Прочитан не целиком: модель видит только начало ({part})',
  unresolvedHint: 'Не подтянулись импорты: {list}',
  'importReason.not_found': 'файла нет',
  'importReason.outside': 'вне папки',
  'importReason.denied': 'закрыт для ассистента',
  'importReason.depth': 'слишком глубокая вложенность',
  'importReason.limit': 'не влез в лимит правил',
}

/** What the user should know about one rules file, or nothing. */
export function instructionsHint(instructions: ProjectInstructions, translate?: Translate): string | undefined {
  const { importedFrom, truncated, unresolved } = instructions
  // Conditions that don't hold leave falsy entries, which the filter removes before joining.
  const hints = [
    importedFrom && say('importedFrom', { file: importedFrom }, translate),
    truncated && say('truncatedHint', { part: instructionsShownPart(instructions, translate) }, translate),
    unresolved.length > 0 && say('unresolvedHint', { list: unresolvedImportsText(unresolved, translate) }, translate),
  ].filter(Boolean)
  return hints.length ? hints.join('. ') : undefined
}

/** How much of a truncated file the model sees. */
export function instructionsShownPart({ content }: ProjectInstructions, translate?: Translate): string {
  // Counts UTF-8 bytes, not characters: a Cyrillic letter takes two.
  const size = fileSizeText(new TextEncoder().encode(content).length, translate)
  // Trailing line breaks add no lines; empty content still counts as 1.
  const count = content.trimEnd().split('\n').length
  if (!translate) return `${size}, ${count} строк`
  return translate('cards.chatEvent.shownPart', { size, lines: translate('cards.chatEvent.lines', { n: count }, count) })
}

export function unresolvedImportsText(list: UnresolvedImport[], translate?: Translate): string {
  return list.map(({ path, reason }) => `@${path}${reason ? ` — ${say(`importReason.${reason}`, {}, translate)}` : ''}`).join('; ')
}

function say(key: keyof typeof RUSSIAN, named: Record<string, unknown>, translate?: Translate): string {
  return translate ? translate(`cards.chatEvent.${key}`, named) : fillText(RUSSIAN[key], named)
}
