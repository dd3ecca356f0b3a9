/** The small markdown of short texts: bold, italic, code, citations, headings, lists and fences. */
export type InlinePart = TextRun | Citation
export interface TextRun { text: string; bold: boolean; italic: boolean; code: boolean }
/**
 * `text` is empty in a citation, so code that joins the `text` of the parts leaves citations out.
 */
export interface Citation { text: ''; cite: number }

export type MarkupBlock =
  | { type: 'p' | 'h'; inline: InlinePart[] }
  | { type: 'ul' | 'ol'; items: InlinePart[][] }
  | { type: 'code'; lang: string; text: string }

/**
 * `parseMarkupBlocks` and `findSettledEnd` share this test and so agree on which lines stand
 * inside a fence.
 */
const FENCE = /^\s*```/

/**
 * Walks the text once and flips a style at each mark, so a mark that is never closed keeps its
 * style to the end. `a **b** c` gives a plain `a `, a bold `b` and a plain ` c`.
 */
export function parseInlineMarkup(text: string): InlinePart[] {
  const parts: InlinePart[] = []
  const style = { bold: false, italic: false, code: false }
  let run = ''
  const closeRun = () => {
    // An empty run is dropped, so marks side by side leave no empty parts. The spread copies the
    // style, which later marks change in place.
    if (run) parts.push({ text: run, ...style })
    run = ''
  }

  for (let at = 0; at < text.length; at++) {
    const character = text[at]!
    if (character === '`') {
      closeRun()
      style.code = !style.code
    } else if (character === '*' && !style.code) {
      closeRun()
      const isBold = text[at + 1] === '*'
      // Two stars are one mark: without this step the second would be read as an italic mark too.
      if (isBold) at++
      const kind = isBold ? 'bold' : 'italic'
      style[kind] = !style[kind]
    } else if (character === '[' && !style.code) {
      // Four characters hold the longest marker, such as `[12]`; `[123]` stays text.
      const start = text.slice(at, at + 4)
      const marker = /^\[(\d{1,2})\]/.exec(start)
      // Half a marker at the end of a growing text never shows.
      if (!marker && at + start.length === text.length && /^\[\d{0,2}$/.test(start)) break
      if (marker) {
        closeRun()
        parts.push({ text: '', cite: Number(marker[1]) })
        // The loop itself takes the last step: for `[12]` this adds 3 and `at++` moves past the
        // bracket.
        at += marker[0].length - 1
      } else run += character
    } else run += character
  }
  closeRun()
  return parts
}

/**
 * At most one of `paragraph`, `list` and `fence` is open at a time: each kind of line closes the
 * others before it opens or extends its own.
 */
export function parseMarkupBlocks(text: string): MarkupBlock[] {
  const blocks: MarkupBlock[] = []
  let paragraph: string[] = []
  let list: { type: 'ul' | 'ol'; items: string[] } | undefined
  let fence: { lang: string; lines: string[] } | undefined

  const endParagraph = () => {
    if (paragraph.length) blocks.push({ type: 'p', inline: parseInlineMarkup(paragraph.join(' ')) })
    paragraph = []
  }
  const endList = () => {
    if (list) blocks.push({ type: list.type, items: list.items.map(parseInlineMarkup) })
    list = undefined
  }
  const endFence = () => {
    if (fence) blocks.push({ type: 'code', lang: fence.lang, text: fence.lines.join('\n') })
    fence = undefined
  }

  for (const line of text.split('\n')) {
    if (fence) {
      if (FENCE.test(line)) endFence()
      else fence.lines.push(line)
      continue
    }
    const heading = /^#{1,4}\s+(\S.*)$/.exec(line)
    // Only a bullet fills the first group, so an empty one means a numbered item. The number
    // itself isn't kept, and an indented item joins the same flat list.
    const item = /^\s*(?:([-•])|\d+[.)])\s+(\S.*)$/.exec(line)
    if (item) {
      const type = item[1] ? 'ul' : 'ol'
      endParagraph()
      if (list?.type !== type) endList()
      list ??= { type, items: [] }
      list.items.push(item[2]!)
    } else if (FENCE.test(line) || heading || !line.trim()) {
      // A blank line ends a list too: `- a`, a blank line and `- b` give two lists.
      endParagraph()
      endList()
      if (heading) blocks.push({ type: 'h', inline: parseInlineMarkup(heading[1]!) })
      else if (line.trim()) fence = { lang: line.trim().slice(3).trim(), lines: [] }
    } else {
      endList()
      paragraph.push(line.trim())
    }
  }
  // A fence that is still open when the text ends becomes a code block with the lines it has so
  // far.
  endFence()
  endParagraph()
  endList()
  return blocks
}

/** Where the last blank line outside a fence ends: what stands before it never changes while the text grows. */
export function findSettledEnd(text: string): number {
  let settled = 0
  let isInFence = false
  // Only lines that end in a break count, since the last one may still grow. For `a\n\nb` the
  // blank line ends at 2, so the result is 3.
  for (let start = 0, end = text.indexOf('\n'); end >= 0; start = end + 1, end = text.indexOf('\n', start)) {
    const line = text.slice(start, end)
    if (FENCE.test(line)) isInFence = !isInFence
    else if (!isInFence && !line.trim()) settled = end + 1
  }
  return settled
}
