/** The catalogs' text of a key; the count picks the plural form. */
export type Translate = (key: string, named?: Record<string, unknown>, count?: number) => string

/** The catalogs' text; the fixed one where there are no catalogs, or not this text. */
export function translated(key: string, fixed: string, translate?: Translate): string {
  const text = translate?.(key)
  return text && text !== key ? text : fixed
}

/** Fills the `{name}`s of a fixed text, for callers that work without the catalogs. */
export function fillText(text: string, named: Record<string, unknown> = {}): string {
  return text.replace(/\{(\w+)\}/g, (hole, name: string) => Object.hasOwn(named, name) ? String(named[name]) : hole)
}
