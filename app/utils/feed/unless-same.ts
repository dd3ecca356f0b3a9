/** The old value where the new one says the same, for whoever tells by identity whether something has changed. */
export function unlessSame<T>(before: T | undefined, next: T): T {
  return before !== undefined && isSame(before, next) ? before : next
}

export function isSame(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!isPlain(one) || !isPlain(other)) return false
  const keys = Object.keys(one)
  return keys.length === Object.keys(other).length && keys.every((key) => isSame(one[key], other[key]))
}

/** Lists and records; files and the like are the same only as the same object. */
function isPlain(value: unknown): value is Record<string, unknown> {
  return Array.isArray(value) || (typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype)
}
