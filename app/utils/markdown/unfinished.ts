import { FORMULA_CLOSERS, isFormulaOpener, LONGEST_FORMULA, readFormula } from './formulas.ts'

/** A fence or a display formula at the start of a line, behind the marks of its quotes and lists. */
const BLOCK_OPENERS = /^[ \t>]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,}|\$\$|\\\[)/gm

const FENCE_ENDS = /^[ \t>]*(`{3,}|~{3,})[ \t]*$/gm

/** How much of a line may wait for the end of a formula in the text. */
const LONGEST_WAIT = 200

/** Of an endless line only the end is looked at. */
const LONGEST_LINE = 2000

/** A row of a table that is longer than this shows while it is being written. */
const LONGEST_ROW = 160

/**
 * What to show of a text that is still being written. Marks that the next words will complete are completed or
 * left out, so that nothing stands there as stars and brackets first and changes its shape a moment later.
 * Only the last line is changed, or the text ends earlier.
 */
export function showableText(text: string): string {
  const { fence, halfBlock, end } = findOpenBlock(text)
  if (fence) return withoutHalfFence(text, fence)
  if (halfBlock !== undefined) return text.slice(0, halfBlock)

  const start = Math.max(text.lastIndexOf('\n') + 1, end, text.length - LONGEST_LINE)
  const row = findHalfRow(text.slice(end))
  if (row !== undefined) return text.slice(0, end + row)

  const line = text.slice(start)
  return text.slice(0, start) + (isOnlyMarks(line) ? '' : completeLine(line))
}

/** A dash may become a list, a line or a heading of what stands above it. */
function isOnlyMarks(line: string): boolean {
  return /^[\s>|=#~`*+-]*$/.test(line.replace(/^[\s>]*\d+[.)]?/, ''))
}

/**
 * The marks of an open fence, or the place of a block that can't show yet: an open formula, a fence whose language
 * is being written. `end` is where the last closed block ends.
 */
function findOpenBlock(text: string): { fence?: string; halfBlock?: number; end: number } {
  let end = 0
  const unclosed = new Set<string>()
  BLOCK_OPENERS.lastIndex = 0
  for (let found = BLOCK_OPENERS.exec(text); found; found = BLOCK_OPENERS.exec(text)) {
    const marks = found[1]!
    const inner = BLOCK_OPENERS.lastIndex
    if (isFormulaOpener(marks)) {
      const closing = unclosed.has(marks) ? -1 : text.indexOf(FORMULA_CLOSERS[marks], inner)
      if (closing >= 0) BLOCK_OPENERS.lastIndex = end = closing + 2
      else if (text.length - found.index <= LONGEST_FORMULA && !beginsWithWords(text.slice(inner))) return { halfBlock: found.index, end }
      else unclosed.add(marks)
    } else if (marks[0] === '~' || !/^.*`/.test(text.slice(inner))) {
      const closing = findFenceEnd(text, inner, marks)
      if (closing < 0) return text.includes('\n', inner) ? { fence: marks, end } : { halfBlock: found.index, end }
      BLOCK_OPENERS.lastIndex = end = closing
    }
  }
  return { end }
}

/** Words after an opener, before any command: it is a sign of its own, such as the shell's `$$`. */
function beginsWithWords(inner: string): boolean {
  const [plain = ''] = inner.split('\\', 1)
  return /[а-яё]|\b[a-z]{2,}(?:[ ,]+[a-z]{2,}){2}/i.test(plain)
}

function findFenceEnd(text: string, from: number, marks: string): number {
  FENCE_ENDS.lastIndex = from
  for (let found = FENCE_ENDS.exec(text); found; found = FENCE_ENDS.exec(text)) {
    if (found[1]!.startsWith(marks)) return FENCE_ENDS.lastIndex
  }
  return -1
}

function withoutHalfFence(text: string, fence: string): string {
  const lineStart = text.lastIndexOf('\n') + 1
  const line = text.slice(lineStart).trim()
  return lineStart && line && fence.startsWith(line) ? text.slice(0, lineStart) : text
}

/**
 * A table shows from its second line on: before that, its head is a line of bars. Its rows come whole, since each word
 * of a row can move all columns.
 */
function findHalfRow(text: string): number | undefined {
  const lines = text.slice(text.lastIndexOf('\n\n') + 1).split('\n')
  const written = lines.pop()!
  if (written && !isRow(written)) return undefined

  const rows = lines.length - 1 - lines.findLastIndex((line) => !isRow(line))
  const mayBeHead = rows === 0 || (rows === 1 && /^[\s|:-]*$/.test(written))
  if (mayBeHead) return text.length - [...lines.slice(lines.length - rows), written].join('\n').length
  return written.length <= LONGEST_ROW ? text.length - written.length : undefined
}

function isRow(line: string): boolean {
  return line.trimStart().startsWith('|')
}

function completeLine(source: string): string {
  // Only what follows the last dollar tells whether it ends a formula or begins a price.
  let line = source.replace(/\$$/, '')
  const open: string[] = []
  const marks = /`+|\*+|!?\[|\\.?|\$/g
  for (let found = marks.exec(line); found; found = marks.exec(line)) {
    const [mark] = found
    const before = line.slice(0, found.index)
    const rest = line.slice(found.index)

    if (mark[0] === '`') {
      const end = line.indexOf(mark, marks.lastIndex)
      if (end < 0) return closeMarks(before + completeCode(rest, mark), open)
      marks.lastIndex = end + mark.length
    } else if (mark[0] === '*') {
      if (open.at(-1) === mark) open.pop()
      else if (rest === mark) return closeMarks(before, open)
      else if (!/\s/.test(rest[mark.length]!)) open.push(mark)
    } else if (mark === '[' || mark === '![') {
      const shown = completeLink(rest)
      if (shown === undefined) return closeMarks(before, open)
      if (shown === rest) continue
      line = before + shown
      marks.lastIndex = before.length
    } else {
      const formula = readFormula(line, found.index)
      if (!formula && mayBecomeFormula(rest)) return closeMarks(before, open)
      if (formula) marks.lastIndex = formula.end
    }
  }
  return closeMarks(line, open)
}

function completeCode(rest: string, mark: string): string {
  const code = rest.slice(mark.length).replace(/`+$/, '')
  return code.trim() ? mark + code + mark : ''
}

/** The label while the address is being written; nothing for half an image, citation or tick box; all else as it stands. */
function completeLink(rest: string): string | undefined {
  const unfinished = /^(!?)\[([^\]]*)(?:\]?|\]\((?:[^()]|\([^()]*(?:\)|$))*)$/.exec(rest)
  if (!unfinished) return rest
  const [, image, label = ''] = unfinished
  if (image) return undefined
  if (/^(?:\d*|[ x])$/i.test(label)) return rest.endsWith(']') ? rest : undefined
  return label
}

function mayBecomeFormula(rest: string): boolean {
  if (rest.length > LONGEST_WAIT || (isFormulaOpener(rest.slice(0, 2)) && beginsWithWords(rest.slice(2)))) return false
  return /^\\(?:$|[([])/.test(rest) || /^\$(?:$|\$|(?:[^\s\d$]|\d[^$а-яё]*[\\^])[^$а-яё]*$)/i.test(rest)
}

function closeMarks(line: string, open: string[]): string {
  return open.reduceRight((text, mark) => {
    const words = text.trimEnd()
    return words.endsWith(mark) ? words.slice(0, -mark.length) : words + mark
  }, line)
}
