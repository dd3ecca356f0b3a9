/**
 * For what opens: once it closes, the focus goes back to where it was, unless it has moved on by itself.
 * What closes is `inert`, so it can't take the focus again while it fades.
 */
export function useFocusReturn(isOpen: Readonly<Ref<boolean>>, panel: Readonly<Ref<HTMLElement | null | undefined>>, opener = document.activeElement) {
  function returnFocus() {
    const focused = document.activeElement
    const isFree = !focused || focused === document.body || panel.value?.contains(focused)
    if (isFree && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
  }

  watch(isOpen, () => { if (!isOpen.value) returnFocus() }, { flush: 'post' })
  return { returnFocus }
}
