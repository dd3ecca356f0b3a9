export interface ThinkingText {
  title: string | null
  body: string
  /** The title is the beginning of a long line, which the body has whole. */
  clipped?: boolean
}

/** Takes a title out of what a model thought: its first line, or that line's first sentence. */
export function splitThinkingTitle(text: string): ThinkingText {
  const whole = text.trim()
  const end = whole.indexOf('\n')
  const line = end < 0 ? whole : whole.slice(0, end).trim()
  const rest = end < 0 ? '' : whole.slice(end).trim()

  const plain = line.replace(/^[#*\s]+/, '').replace(/\*+$/, '').trim()
  if (!plain) return { title: null, body: rest }
  if (isHeading(line) ? plain.length <= 100 : plain.length <= 64 && !/[.…:;]$/.test(plain)) return { title: plain, body: rest }

  const sentence = /^.{0,89}?[.!?…](?=\s|$)/.exec(plain)?.[0]
  if (sentence) return { title: sentence, body: [plain.slice(sentence.length).trim(), rest].filter(Boolean).join('\n') }
  return { title: plain, body: whole, clipped: true }
}

function isHeading(line: string): boolean {
  return /^#{1,6}\s/.test(line) || (/^\*\*[^*]/.test(line) && line.endsWith('**'))
}
