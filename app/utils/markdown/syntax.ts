import MarkdownIt, { type StateBlock, type StateInline } from 'markdown-it'
import { FORMULA_CLOSERS, isFormulaOpener, LONGEST_FORMULA, readFormula } from './formulas.ts'

/** Reads markdown as answers are written: with tables, bare addresses and formulas, without reference links. */
export const markdownSyntax = new MarkdownIt({ html: true, linkify: true })
  // A closing line `[1]: https://…` would turn the citations of the whole answer into links.
  .disable(['reference', 'strikethrough'])

// Which addresses become links is decided where the tree is built.
markdownSyntax.validateLink = () => true
// `README.md` and `main.py` are files, not sites.
markdownSyntax.linkify.set({ fuzzyLink: false }).add('//', null).add('www.', {
  validate: (text, at, linkify) => {
    const address = linkify.re.get_http_validator()
    address.lastIndex = 0
    const found = address.exec(`//www.${text.slice(at)}`)
    return found ? found[0].length - '//www.'.length : 0
  },
  normalize: (match) => { match.url = `http://${match.url}` },
})

markdownSyntax.block.ruler.before('fence', 'formula', readFormulaLines, { alt: ['paragraph', 'blockquote', 'list'] })
markdownSyntax.inline.ruler.before('escape', 'formula', readFormulaInText)

/** A display formula on lines of its own. It may hold blank lines, and lines that would otherwise open a list. */
function readFormulaLines(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  const start = state.bMarks[startLine]! + state.tShift[startLine]!
  const opener = state.src.slice(start, start + 2)
  if (!isFormulaOpener(opener) || opener === '\\(' || state.sCount[startLine]! - state.blkIndent >= 4) return false

  // Most stray openers are told apart here, without going through the lines.
  if (!state.src.slice(start + 2, start + LONGEST_FORMULA).includes(FORMULA_CLOSERS[opener])) return false

  const lines: string[] = []
  for (let line = startLine; line < endLine; line++) {
    const lineStart = state.bMarks[line]! + state.tShift[line]!
    if (lineStart - start > LONGEST_FORMULA) return false
    if (state.sCount[line]! < state.blkIndent && !state.isEmpty(line)) return false

    const text = state.src.slice(line === startLine ? start + 2 : lineStart, state.eMarks[line]!)
    const closing = text.indexOf(FORMULA_CLOSERS[opener])
    if (closing < 0) {
      lines.push(text)
      continue
    }
    const sentenceEnd = text.slice(closing + 2).trim()
    const value = [...lines, text.slice(0, closing)].join('\n').trim()
    if (!value || !/^[.,;:]?$/.test(sentenceEnd)) return false
    if (silent) return true
    const token = state.push('math', 'math', 0)
    token.content = value + sentenceEnd
    token.map = [startLine, line + 1]
    state.line = line + 1
    return true
  }
  return false
}

function readFormulaInText(state: StateInline, silent: boolean): boolean {
  const formula = readFormula(state.src, state.pos)
  if (!formula || formula.end > state.posMax) return false
  if (!silent) state.push(formula.isDisplay ? 'math' : 'inlineMath', 'math', 0).content = formula.value
  state.pos = formula.end
  return true
}
