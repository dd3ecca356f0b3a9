/** A paste at least this long becomes a part of its own instead of filling the text field. */
export const PASTED_TEXT_MIN = 1000

/** The most characters of one message. */
export const MESSAGE_TEXT_MAX = 100_000

/** Pasted texts and the typed one as a single message. */
export function joinMessageTexts(texts: string[], typed = ''): string {
  return [...texts, typed].map((text) => text.trim()).filter(Boolean).join('\n\n')
}

export function quoteMessage(quote: string, body: string): string {
  const lines = quote.trim().split('\n').map((line) => `> ${line}`)
  return `${lines.join('\n')}\n\n${body}`
}

/** The quote that opens a message, and the rest of it. */
export function splitQuote(text: string): { quote: string | null; body: string } {
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !line.startsWith('> '))
  const quoted = end < 0 ? lines : lines.slice(0, end)
  if (!quoted.length) return { quote: null, body: text }
  const body = end < 0 ? [] : lines.slice(lines[end] === '' ? end + 1 : end)
  return { quote: quoted.map((line) => line.slice(2)).join('\n'), body: body.join('\n') }
}
