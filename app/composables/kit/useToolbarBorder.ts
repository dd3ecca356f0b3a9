/** For a bar that sticks to the top of its scrolling page: whether something lies under it, and where the scrollbar stands. */
export function useToolbarBorder(bar: Readonly<Ref<HTMLElement | null>>, isNeeded: Readonly<Ref<boolean>>) {
  const isScrolled = ref(false)
  const gutter = shallowRef<Record<'left' | 'top' | 'width', string>>()

  // Runs after the page is updated, so the bar already stands among its ancestors when they are
  // searched.
  watch([bar, isNeeded], ([element, needed], _, onCleanup) => {
    const page = needed && element ? scrollingAncestor(element) : null
    isScrolled.value = false
    gutter.value = undefined
    if (!page) return

    function update() {
      isScrolled.value = page!.scrollTop > 0
      // What the scrollbar takes: 1000 wide with 985 inside leaves 15, so the gutter starts 15
      // before the right edge. A scrollbar that takes no room gives 0 and no gutter.
      const width = page!.offsetWidth - page!.clientWidth
      const box = page!.getBoundingClientRect()
      gutter.value = width > 0
        ? { left: `${box.right - width}px`, top: `${box.top + element!.offsetHeight - 1}px`, width: `${width}px` }
        : undefined
    }
    const sizes = new ResizeObserver(update)
    sizes.observe(page)
    // The gutter's top depends on the bar's height, so the bar is watched too.
    sizes.observe(element!)
    page.addEventListener('scroll', update, { passive: true })
    addEventListener('resize', update)
    update()
    onCleanup(() => {
      sizes.disconnect()
      page.removeEventListener('scroll', update)
      removeEventListener('resize', update)
    })
  }, { immediate: true, flush: 'post' })

  return { isScrolled, gutter }
}

/**
 * The nearest ancestor that may scroll by its style, even if its content fits now; null if there
 * is none.
 */
function scrollingAncestor(element: HTMLElement): HTMLElement | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (['auto', 'scroll'].includes(getComputedStyle(parent).overflowY)) return parent
  }
  return null
}
