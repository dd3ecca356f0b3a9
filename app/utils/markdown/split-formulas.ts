/**
 * Cuts markup at its formulas by looking for an opener, then a closer, and testing what stands
 * between them. Every mark is two characters long, which the steps of 2 rely on.
 */
const OPENERS = ['$$', '\\(', '\\[']
const CLOSERS = ['$$', '\\)', '\\]']
const FORMULA_CHARACTER = /[A-Za-zА-Яа-яЁё\d\s|._^!(){}+=,/-]/

export interface FormulaPiece { formula: boolean; text: string }

export function hasFormulaCharacters(text: string): boolean {
  return FORMULA_CHARACTER.test(text) || text.includes('\\')
}

/** Cuts markup into text and formulas; none when it holds no formula. */
export function splitFormulas(markup: string): FormulaPiece[] | undefined {
  const pieces: FormulaPiece[] = []
  let textStart = 0
  let from = 0
  while (true) {
    const open = firstOf(OPENERS, markup, from)
    if (open < 0) break
    const close = firstOf(CLOSERS, markup, open + 2)
    if (close < 0) break
    const formula = markup.slice(open + 2, close)
    if (!isFormula(formula)) {
      // `textStart` stays behind, so a refused opener remains in the text. In `$$5 &lt; $$x$$` the
      // `&` refuses the first pair, and the second `$$` then opens `x`.
      from = open + 2
      continue
    }
    addText(markup.slice(textStart, open))
    pieces.push({ formula: true, text: formula })
    from = textStart = close + 2
  }
  if (!pieces.length) return undefined
  addText(markup.slice(textStart))
  return pieces

  function addText(text: string) {
    if (text.trim()) pieces.push({ formula: false, text: text.trim() })
  }
}

// Commands and brace groups go first, whatever they hold: one pattern for all of it could backtrack without end.
function isFormula(text: string): boolean {
  // `\text{a: b}` passes although a colon isn't a formula character: the command and its group are
  // blanked before the check.
  const rest = text.replace(/\\(?:[A-Za-z]+|[^A-Za-z])/g, ' ').replace(/\{[^{}]*\}/g, ' ')
  return text.trim() !== '' && [...rest].every((character) => FORMULA_CHARACTER.test(character))
}

function firstOf(marks: string[], text: string, from: number): number {
  // Marks that aren't found give -1 and must go first, or they would win the minimum.
  const found = marks.map((mark) => text.indexOf(mark, from)).filter((index) => index >= 0)
  return found.length ? Math.min(...found) : -1
}
