const THRESHOLD = 5

/** Draws a scrolling row along with the mouse. The click that ends a drag never reaches an item. */
export function useRowDrag(row: Readonly<Ref<HTMLElement | null>>) {
  const isDragging = ref(false)
  let press: { pointer: number; x: number; offset: number } | undefined

  function end() {
    press = undefined
    // The click comes after the release.
    setTimeout(() => { isDragging.value = false })
  }

  const listeners = {
    pointerdown(event: PointerEvent) {
      if (event.pointerType === 'mouse' && event.button === 0) press = { pointer: event.pointerId, x: event.clientX, offset: row.value!.scrollLeft }
    },
    pointermove(event: PointerEvent) {
      if (!press || event.pointerId !== press.pointer) return
      // It was let go outside the row.
      if (event.buttons === 0) return end()
      const travel = event.clientX - press.x
      if (!isDragging.value && Math.abs(travel) <= THRESHOLD) return
      if (!isDragging.value) row.value!.setPointerCapture(press.pointer)
      isDragging.value = true
      row.value!.scrollLeft = press.offset - travel
    },
    pointerup: end,
    pointercancel: end,
    dragstart: (event: Event) => event.preventDefault(),
  }

  // Before any item hears of it.
  const swallow = (event: Event) => {
    if (!isDragging.value) return
    event.preventDefault()
    event.stopPropagation()
  }
  onMounted(() => row.value!.addEventListener('click', swallow, { capture: true }))

  return { isDragging, listeners }
}
