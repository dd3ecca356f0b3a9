/** For what opens at a button: the focus goes back there, and a press on the button is the button's own affair: it closes. */
export function usePopupButton(button: HTMLElement | undefined) {
  const focusedBefore = button ?? document.activeElement as HTMLElement | null

  /** Unless something else has the focus by now. */
  function returnFocus(event: Event) {
    event.preventDefault()
    const focused = document.activeElement
    if (!focused || focused === document.body || (event.target as Element).contains(focused)) focusedBefore?.focus({ preventScroll: true })
  }
  function spareButton(event: Event) {
    if (button?.contains(event.target as Node)) event.preventDefault()
  }

  return { returnFocus, spareButton }
}
