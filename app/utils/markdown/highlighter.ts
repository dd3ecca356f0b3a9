import type { HLJSApi } from 'highlight.js'

let highlighter: HLJSApi | undefined

export async function loadHighlighter(): Promise<void> {
  highlighter ??= (await import('highlight.js/lib/common')).default
}

/** Markup of the code with its tokens marked; none while the highlighter isn't loaded or doesn't know the language. */
export function highlight(code: string, language: string): string | undefined {
  if (!highlighter?.getLanguage(language)) return undefined
  return highlighter.highlight(code, { language, ignoreIllegals: true }).value
}
