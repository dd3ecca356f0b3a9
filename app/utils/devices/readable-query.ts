// Escaped characters, what a group begins with or switches on, counted repetitions, and single characters.
const TOKENS = /\\.|\(\?[a-z]*[:)]|\{\d+(?:,\d*)?\}|./gsu

/** Alternatives inside one pair of parentheses are too many to name. */
interface Group { text: string; isChoice: boolean }

/** A search pattern as words, for a title that stands in «». */
export function readableQuery(pattern: string): string {
  const tokens: string[] = pattern.match(TOKENS) ?? []
  const lastClassEnd = tokens.lastIndexOf(']')
  const alternatives: string[] = []
  const outer: Group[] = []
  let group: Group = { text: '', isChoice: false }

  function close() {
    const { text, isChoice } = group
    group = outer.pop()!
    group.text += isChoice ? '…' : text
  }

  for (let at = 0; at < tokens.length; at++) {
    const token = tokens[at]!
    if (token.startsWith('(') && !token.endsWith(')')) {
      outer.push(group)
      group = { text: '', isChoice: false }
    } else if (token === ')') {
      if (outer.length) close()
    } else if (token === '|' && outer.length) {
      group.isChoice = true
    } else if (token === '|') {
      alternatives.push(group.text)
      group.text = ''
    } else if (token === '[' && at < lastClassEnd) {
      const first = tokens[at + 1] === '^' ? at + 2 : at + 1
      at = tokens.indexOf(']', at)
      if (first < at) group.text += wordsOf(tokens[first]!)
    } else if (!isQuantifier(token) || !group.text) {
      group.text += wordsOf(token)
    }
  }
  while (outer.length) close()
  return [...alternatives, group.text].map((text) => text.replace(/…{2,}/g, '…').trim()).filter(Boolean).join('» или «')
}

function isQuantifier(token: string): boolean {
  return token === '*' || token === '+' || token === '?'
}

function wordsOf(token: string): string {
  if (/^(?:\\[wWdDS]|\.)$/.test(token)) return '…'
  if (/^\\[snrt]$/.test(token)) return ' '
  if (/^(?:\\[bB]|[\^$]|\(.+|\{.+)$/s.test(token)) return ''
  return token.startsWith('\\') ? token.slice(1) : token
}
