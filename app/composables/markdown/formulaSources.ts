/** A typeset formula holds its letters several times over: in what leaves the page, its source takes its place. */
export function withFormulaSources<Content extends Element>(content: Content): Content {
  for (const formula of content.querySelectorAll('.katex')) {
    const marks = formula.closest('.katex-display') ? '$$' : '$'
    formula.replaceWith(marks + formula.querySelector('annotation')?.textContent + marks)
  }
  return content
}

/** Takes over the copying of a selection with formulas; any other is left to the browser. */
export function copySelectedFormulas(event: ClipboardEvent) {
  const selection = getSelection()
  if (!selection?.rangeCount || !event.clipboardData) return
  const copy = document.createElement('div')
  copy.append(withWholeFormulas(selection.getRangeAt(0)).cloneContents())
  if (!copy.querySelector('.katex')) return

  withFormulaSources(copy)
  for (const control of copy.querySelectorAll('.md-head, .md-cite')) control.remove()
  // Only text that stands on the page has its line breaks.
  copy.style.cssText = 'position: fixed; opacity: 0; pointer-events: none'
  document.body.append(copy)
  event.clipboardData.setData('text/plain', copy.innerText)
  event.clipboardData.setData('text/html', copy.innerHTML)
  copy.remove()
  event.preventDefault()
}

function withWholeFormulas(range: Range): Range {
  const whole = range.cloneRange()
  const first = formulaAround(range.startContainer)
  const last = formulaAround(range.endContainer)
  if (first) whole.setStartBefore(first)
  if (last) whole.setEndAfter(last)
  return whole
}

function formulaAround({ parentElement }: Node) {
  return parentElement?.closest('.katex')
}
