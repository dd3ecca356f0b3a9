/** Where a text stands among the shown text of an element; case and the dots of `ё` don't count. */
export function findTextRange(element: Element, text: string): Range | null {
  const needle = normalized(text)
  if (!needle) return null
  const nodes: { node: Text; start: number }[] = []
  let joined = ''
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    if (!isRendered(node.parentElement)) continue
    nodes.push({ node, start: joined.length })
    joined += node.data
  }
  const start = normalized(joined).indexOf(needle)
  if (start < 0) return null
  const end = start + needle.length
  const first = nodes.findLast((piece) => piece.start <= start)!
  const last = nodes.findLast((piece) => piece.start < end)!
  const range = document.createRange()
  range.setStart(first.node, start - first.start)
  range.setEnd(last.node, end - last.start)
  return range
}

// Russian and English texts keep their length, so places in the normalised text are places in the text.
function normalized(text: string): string {
  return text.toLocaleLowerCase('ru-RU').replaceAll('ё', 'е')
}

function isRendered(element: HTMLElement | null): boolean {
  return Boolean(element && (element.offsetParent || element.getClientRects().length))
}
