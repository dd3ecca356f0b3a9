/** The words of a search, in the form in which texts are compared. */
export function searchTokens(text: string): string[] {
  return normalize(text).split(/\s+/).filter(Boolean)
}

/** Whether every word stands somewhere in the fields, also as a part of a longer one. */
export function matchesAllTokens(tokens: string[], ...fields: (string | null | undefined)[]): boolean {
  const text = normalize(fields.filter(Boolean).join(' '))
  return tokens.every((token) => text.includes(token))
}

function normalize(text: string): string {
  return text.toLocaleLowerCase('ru').replaceAll('ё', 'е')
}
