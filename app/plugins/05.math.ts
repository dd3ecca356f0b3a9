/*
 * Registers two directives that both typeset through `render`. That waits for the typesetter and
 * answers undefined when loading or typesetting fails, in which case the element keeps the text it
 * had.
 */
import type { Directive } from 'vue'
import { loadTypesetter, typeset } from '~/utils/markdown/typesetter'
import { hasFormulaCharacters, splitFormulas } from '~/utils/markdown/split-formulas'

/** `v-katex` shows its value as a formula; `v-katex-inline` typesets the formulas inside an element's own markup. */
export default defineNuxtPlugin((nuxtApp) => {
  const formula: Directive<HTMLElement, string> = {
    mounted: (element, { value }) => fill(element, value),
    // Vue also calls this when the parent renders again, so an unchanged value is skipped.
    updated: (element, { value, oldValue }) => { if (value !== oldValue) void fill(element, value) },
  }
  nuxtApp.vueApp.directive('katex', formula)
  nuxtApp.vueApp.directive('katex-inline', { mounted: typesetInside })
})

async function fill(element: HTMLElement, text: string) {
  if (!hasFormulaCharacters(text)) return
  const html = await render(text)
  if (html !== undefined) element.innerHTML = html
}

async function typesetInside(element: HTMLElement) {
  const pieces = splitFormulas(element.innerHTML)
  // Without pieces the markup isn't written back, which would replace its nodes.
  if (!pieces) return
  const html = await Promise.all(pieces.map(async ({ formula, text }) => {
    const rendered = formula ? await render(text) : text
    // A formula that fails returns as its source text and doesn't cost the others.
    return formula && rendered !== undefined ? `<span style="margin:0 .2em">${rendered}</span>` : text
  }))
  element.innerHTML = html.join('')
}

async function render(text: string): Promise<string | undefined> {
  try {
    await loadTypesetter()
    return typeset(text)
  } catch {
    return undefined
  }
}
