/** A stretch of text, or the number of a marker such as `[2]`. */
export type CitedPiece = string | number

/** Cuts a text at the markers `[1]` to `[count]`, which take the space before them along; all other brackets stay text. */
export function splitCitations(text: string, count: number): CitedPiece[] {
  const pieces: CitedPiece[] = []
  let start = 0
  for (const { 0: marker, 1: digits, index } of text.matchAll(/ ?\[(\d+)\]/g)) {
    const number = Number(digits)
    if (number < 1 || number > count || String(number) !== digits) continue
    if (index > start) pieces.push(text.slice(start, index))
    pieces.push(number)
    start = index + marker.length
  }
  if (start < text.length) pieces.push(text.slice(start))
  return pieces
}

export function hostHue(host: string): string {
  let hue = 0
  for (const character of host) hue = (hue * 31 + character.charCodeAt(0)) % 360
  return `oklch(0.6 0.12 ${hue})`
}

export function hostInitial(host: string): string {
  const [initial] = host.replace(/^www\./, '')
  return initial?.toUpperCase() ?? '•'
}
