const NO_BREAK_SPACE = '\u00A0'

/** 1234567.5 → 1 234 567,5 */
export function formatNumber(value: number): string {
  if (!Number.isFinite(value)) return '0'
  const [whole = '0', fraction] = plainDecimal(Math.abs(value)).split('.')
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, NO_BREAK_SPACE)
  return `${value < 0 ? '-' : ''}${grouped}${fraction ? `,${fraction}` : ''}`
}

/** The number itself up to 9999, whole thousands above. */
export function formatCompactNumber(value: number): string {
  if (!Number.isFinite(value)) return '0'
  const size = Math.abs(value)
  if (size <= 9999) return formatNumber(value)
  return `${value < 0 ? '-' : ''}${formatNumber(Math.floor(size / 1000))}${NO_BREAK_SPACE}тыс.`
}

// `String` writes very large and very small numbers with an exponent.
function plainDecimal(value: number): string {
  const text = String(value)
  return text.includes('e') ? value.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 }) : text
}
