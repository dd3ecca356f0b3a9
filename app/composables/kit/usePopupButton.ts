/** For what opens at a button: the focus goes back there, and a press on the button is the button's own affair: it closes. */
export function usePopupButton(button: HTMLElement | undefined) {
  const focusedBefore = button ?? document.activeElement as HTMLElement | null

  /** Unless something else has the focus by now. */
  function returnFocus(event: Event) {
    event.preventDefault()
    const focused = document.activeElement
    // A menu within a menu stands elsewhere in the page.
    const isOurs = (event.target as Element).contains(focused) || focused?.closest('[role="menu"]')
    if (!focused || focused === document.body || isOurs) focusedBefore?.focus({ preventScroll: true })
  }
  function spareButton(event: Event) {
    if (button?.contains(event.target as Node)) event.preventDefault()
  }

  return { returnFocus, spareButton }
}
