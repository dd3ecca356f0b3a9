/** At most `limit` characters; what is longer ends in "…". */
export function clipText(text: string, limit: number): string {
  return text.length > limit ? `${text.slice(0, limit - 1).trimEnd()}…` : text
}
