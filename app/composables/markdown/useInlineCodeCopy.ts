/**
 * Copies the inline code under a click and marks it with data-copied for this many milliseconds,
 * with one timer per element.
 */
const MARKED_FOR = 1400

/** Code in the text copies itself on a click, unless the reader is selecting text. */
export function useInlineCodeCopy() {
  const timers = new Map<Element, ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach((timer) => clearTimeout(timer)))

  async function copyClickedCode({ target }: MouseEvent) {
    const code = target instanceof Element ? target.closest('code') : null
    const text = code?.textContent.trim()
    // Code inside a pre is left out, as is empty code.
    if (!code || !text || code.closest('pre') || getSelection()?.toString()) return
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      return
    }
    // A second click within that time starts it anew, so the first timer can't take the mark away
    // early.
    clearTimeout(timers.get(code))
    code.dataset.copied = ''
    timers.set(code, setTimeout(() => {
      delete code.dataset.copied
      timers.delete(code)
    }, MARKED_FOR))
  }

  return { copyClickedCode }
}
