/*
 * Turns the browser's selection into text and viewport coordinates for a button, or null when it
 * isn't within a single quotable element of the container. Changes of the selection are read after
 * a pause of 200 ms; while a mouse button is down they wait for its release. Taking the text
 * clears both the browser's selection and the stored one.
 */
import { useEventListener } from '@vueuse/core'

/** Selected answer text, and where the button that quotes it stands. */
export interface QuoteSelection { text: string; x: number; y: number }

export const QUOTE_LIMIT = 2000
const SETTLES_AFTER = 200
const EDGE = 72

/** Follows what the user selects in the answers of a message list. */
export function useQuoteSelection(container: Ref<HTMLElement | null | undefined>) {
  const selection = shallowRef<QuoteSelection | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isMouseDown = false

  function recompute() {
    selection.value = selectionIn(container.value)
  }

  /** Hands the text over and lets the selection go. */
  function take(): string | null {
    const text = selection.value?.text ?? null
    getSelection()?.removeAllRanges()
    selection.value = null
    return text
  }

  useEventListener(document, 'selectionchange', () => {
    clearTimeout(timer)
    if (!isMouseDown) timer = setTimeout(recompute, SETTLES_AFTER)
  })
  useEventListener(document, 'pointerdown', ({ pointerType }) => { isMouseDown = pointerType === 'mouse' })
  useEventListener(document, ['pointerup', 'pointercancel'], () => {
    // Touch and pen don't set the flag; their selections come through the settling timer.
    if (!isMouseDown) return
    isMouseDown = false
    clearTimeout(timer)
    requestAnimationFrame(recompute)
  })
  // The coordinates belong to the viewport, so they go stale when the list scrolls.
  useEventListener(container, 'scroll', () => { if (selection.value) recompute() }, { passive: true })
  onScopeDispose(() => clearTimeout(timer))

  return { selection, take }
}

function selectionIn(container: HTMLElement | null | undefined): QuoteSelection | null {
  const selected = getSelection()
  if (!container || !selected?.rangeCount || selected.isCollapsed) return null
  const range = selected.getRangeAt(0)
  const ancestor = range.commonAncestorContainer
  // A selection within one text node has that node as its ancestor, and closest exists only on
  // elements.
  const element = ancestor instanceof Element ? ancestor : ancestor.parentElement
  const source = element?.closest('[data-quote-source]')
  const text = selected.toString().trim().slice(0, QUOTE_LIMIT)
  if (!source || !container.contains(source) || !text) return null
  const box = range.getBoundingClientRect()
  // Keeps the point inside the window: at 400 wide, a middle at 30 becomes 72 and one at 390
  // becomes 328; at 800 high, a bottom at 790 gives 744.
  return {
    text,
    x: Math.min(Math.max((box.left + box.right) / 2, EDGE), innerWidth - EDGE),
    y: Math.min(box.bottom + 8, innerHeight - 56),
  }
}
