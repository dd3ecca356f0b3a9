/** Around what a search found: an opening and a closing mark. */
export type HighlightMarks = [open: string, close: string]

export interface MarkedPiece { text: string; hit: boolean }

/** The pieces of a found text. Without a closing mark all that follows was found. */
export function splitHighlights(text: string, [open, close]: HighlightMarks): MarkedPiece[] {
  const [before = '', ...rest] = text.split(open)
  const found = rest.flatMap((piece) => {
    const end = piece.indexOf(close)
    return end < 0 ? [{ text: piece, hit: true }] : [{ text: piece.slice(0, end), hit: true }, { text: piece.slice(end + close.length), hit: false }]
  })
  return [{ text: before, hit: false }, ...found].filter((piece) => piece.text)
}

/** The pieces of a title in which the user looks for something. */
export function markQuery(title: string, query: string): MarkedPiece[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return [{ text: title, hit: false }]
  const text = title.toLowerCase()
  const pieces: MarkedPiece[] = []
  let end = 0
  for (let start = text.indexOf(wanted); start >= 0; start = text.indexOf(wanted, end)) {
    pieces.push({ text: title.slice(end, start), hit: false })
    end = start + wanted.length
    pieces.push({ text: title.slice(start, end), hit: true })
  }
  return [...pieces, { text: title.slice(end), hit: false }].filter((piece) => piece.text)
}
