/** Which form a Russian message takes for a count: one, few or many. */
export function russianPluralRule(count: number, forms: number): number {
  return Math.min(form(Math.abs(count) % 100), forms - 1)
}

function form(n: number): number {
  if (n >= 11 && n <= 19) return 2
  const digit = n % 10
  if (digit === 1) return 0
  return digit >= 2 && digit <= 4 ? 1 : 2
}
