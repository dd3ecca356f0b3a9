/*
 * Registers two directives that turn formulas into KaTeX markup. The library is imported only when
 * a text needs it, and a failed import or a formula it can't read leaves the source text in place.
 */
import type { Directive } from 'vue'
import { hasFormulaCharacters, splitFormulas } from '~/utils/shell/formulas'

/** `v-katex` shows its value as a formula; `v-katex-inline` typesets the formulas inside an element's own markup. */
export default defineNuxtPlugin((nuxtApp) => {
  const formula: Directive<HTMLElement, string> = {
    mounted: (element, { value }) => typeset(element, value),
    updated: (element, { value, oldValue }) => { if (value !== oldValue) void typeset(element, value) },
  }
  nuxtApp.vueApp.directive('katex', formula)
  nuxtApp.vueApp.directive('katex-inline', { mounted: typesetInside })
})

async function typeset(element: HTMLElement, text: string) {
  // Plain text ends here, so it never causes KaTeX to be loaded.
  if (!hasFormulaCharacters(text)) return
  const html = await render(text)
  if (html !== undefined) element.innerHTML = html
}

async function typesetInside(element: HTMLElement) {
  const pieces = splitFormulas(element.innerHTML)
  if (!pieces) return
  // Pieces are rendered side by side, but `Promise.all` keeps their order, so joining them
  // restores the markup.
  const html = await Promise.all(pieces.map(async ({ formula, text }) => {
    const rendered = formula ? await render(text) : text
    return formula && rendered !== undefined ? `<span style="margin:0 .2em">${rendered}</span>` : text
  }))
  element.innerHTML = html.join('')
}

async function render(text: string): Promise<string | undefined> {
  try {
    // The stylesheet is awaited too, so that no formula is inserted before its styles.
    const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
    return katex.renderToString(text)
  } catch {
    return undefined
  }
}
