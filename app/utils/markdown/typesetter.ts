import type { KatexOptions } from 'katex'

let renderToString: ((formula: string, options: KatexOptions) => string) | undefined
const typesetFormulas = new Map<string, string>()
const KEPT_FORMULAS = 1000

/** Formulas are rare enough that only a page with one loads the typesetter. */
export async function loadTypesetter(): Promise<void> {
  if (renderToString) return
  const [{ default: katex }] = await Promise.all([
    import('katex'),
    import('katex/dist/katex.min.css'),
    // Adds the formulas of chemistry.
    import('katex/contrib/mhchem'),
  ])
  renderToString = katex.renderToString
}

export function isTypesetterLoaded(): boolean {
  return renderToString !== undefined
}

/** The markup of a formula; none while the typesetter isn't loaded, and for a formula with a mistake. */
export function typeset(formula: string, displayMode = false): string | undefined {
  if (!renderToString) return undefined
  const key = `${displayMode}${formula}`
  const known = typesetFormulas.get(key)
  if (known !== undefined) return known || undefined
  const markup = tryToTypeset(formula, displayMode)
  if (typesetFormulas.size >= KEPT_FORMULAS) typesetFormulas.delete(typesetFormulas.keys().next().value!)
  typesetFormulas.set(key, markup)
  return markup || undefined
}

function tryToTypeset(formula: string, displayMode: boolean): string {
  try {
    // Answers can repeat foreign text: no formula may cover the page.
    return renderToString!(formula, { displayMode, strict: false, maxSize: 40 })
  } catch {
    return ''
  }
}
