type ElementRef = Readonly<Ref<Element | null | undefined>>

/** Closes an open popup on a press outside its elements and on Escape. */
export function useDismissOnOutside(open: Ref<boolean>, elements: ElementRef | ElementRef[], onClose?: () => void) {
  const inside = Array.isArray(elements) ? elements : [elements]
  let listening: AbortController | undefined

  function close() {
    open.value = false
    onClose?.()
  }

  function listen() {
    const { signal } = listening = new AbortController()
    document.addEventListener('pointerdown', (event) => {
      const path = event.composedPath()
      if (!inside.some(({ value }) => value && path.includes(value))) close()
    }, { signal })
    // Before the focused control sees it.
    document.addEventListener('keydown', (event) => {
      // Escape in a text that is being composed belongs to the input method.
      if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
      event.preventDefault()
      close()
    }, { signal, capture: true })
  }

  watch(open, (isOpen) => {
    listening?.abort()
    if (isOpen) listen()
  }, { immediate: true })
  onScopeDispose(() => listening?.abort())

  return { close }
}
