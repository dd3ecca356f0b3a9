let listeners: AbortController | undefined

/** Keeps `--app-h` at the height that is really seen, also with a keyboard on the screen. */
export function trackAppHeight(): void {
  if (listeners) return
  listeners = new AbortController()
  const { signal } = listeners
  let isTouching = false

  function update() {
    const height = `${Math.round(window.visualViewport?.height ?? window.innerHeight)}px`
    const { style } = document.documentElement
    if (style.getPropertyValue('--app-h') !== height) style.setProperty('--app-h', height)
    // A keyboard pushes the page up and leaves it there.
    if (!isTouching && (window.scrollX || window.scrollY)) window.scrollTo(0, 0)
  }
  const endTouch = () => { isTouching = false; update() }

  window.visualViewport?.addEventListener('resize', update, { signal })
  window.visualViewport?.addEventListener('scroll', update, { signal })
  window.addEventListener('resize', update, { signal })
  window.addEventListener('touchstart', () => { isTouching = true }, { signal, passive: true })
  window.addEventListener('touchend', endTouch, { signal })
  window.addEventListener('touchcancel', endTouch, { signal })
  update()
}

export function stopAppHeight(): void {
  listeners?.abort()
  listeners = undefined
  document.documentElement.style.removeProperty('--app-h')
}
