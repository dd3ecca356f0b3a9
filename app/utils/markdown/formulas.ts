export interface Formula { value: string; isDisplay: boolean; end: number }

export type FormulaOpener = '$$' | '\\[' | '\\('
export const FORMULA_CLOSERS: Record<FormulaOpener, string> = { '$$': '$$', '\\[': '\\]', '\\(': '\\)' }

/** An opener with nothing to close it in this many characters is text, so that a stray one costs and hides little. */
export const LONGEST_FORMULA = 4000

/** The formula that opens at `start`, if one does. */
export function readFormula(text: string, start: number): Formula | undefined {
  const opener = text.slice(start, start + 2)
  if (isFormulaOpener(opener)) return readDelimited(text, start, opener)
  return text[start] === '$' ? readDollars(text, start) : undefined
}

export function isFormulaOpener(text: string): text is FormulaOpener {
  return Object.hasOwn(FORMULA_CLOSERS, text)
}

function readDelimited(text: string, start: number, opener: FormulaOpener): Formula | undefined {
  const inner = text.slice(start + 2, start + 2 + LONGEST_FORMULA)
  const length = inner.indexOf(FORMULA_CLOSERS[opener])
  const value = inner.slice(0, Math.max(length, 0)).trim()
  const isDisplay = opener !== '\\('
  if (!value || (!isDisplay && isProse(value))) return undefined
  return { value, isDisplay, end: start + length + 4 }
}

/** Single dollars are money more often than mathematics: the first other dollar decides. */
function readDollars(text: string, start: number): Formula | undefined {
  if (isDigit(text[start - 1]) || isSpace(text[start + 1])) return undefined
  const last = Math.min(text.length, start + LONGEST_FORMULA)
  for (let at = start + 1; at < last; at++) {
    if (text[at] === '\\') at++
    else if (text[at] === '`') return undefined
    else if (text[at] === '$') {
      const value = text.slice(start + 1, at)
      const isMoney = isSpace(text[at - 1]) || text[at + 1] === '$' || isDigit(text[at + 1])
      return isMoney || isProse(value) ? undefined : { value, isDisplay: false, end: at + 1 }
    }
  }
  return undefined
}

function isProse(value: string): boolean {
  return /[а-яё]/i.test(value) && !value.includes('\\')
}

function isDigit(character: string | undefined): boolean {
  return character !== undefined && character >= '0' && character <= '9'
}

function isSpace(character: string | undefined): boolean {
  return character === undefined || /\s/.test(character)
}
