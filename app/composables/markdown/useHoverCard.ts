import type { CSSProperties } from 'vue'

const OPENS_AFTER = 120
const CLOSES_AFTER = 140
const WIDTH = 288
const GAP = 6
/** With less room than this above the anchor, the card opens below it. */
const ROOM = 110

/** A card over an anchor. The pointer can travel from one to the other: both take the same listeners. */
export function useHoverCard() {
  const isOpen = ref(false)
  const anchor = ref<HTMLElement>()
  const place = ref<CSSProperties>({})
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function setAfter(open: boolean, delay: number) {
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (open && anchor.value) place.value = placeOver(anchor.value.getBoundingClientRect())
      isOpen.value = open
    }, delay)
  }

  // The place is fixed to the window: once the text moves, the card no longer belongs to its anchor.
  watch(isOpen, (open, _, onCleanup) => {
    if (!open) return
    const close = () => { isOpen.value = false }
    window.addEventListener('scroll', close, { capture: true, passive: true })
    onCleanup(() => window.removeEventListener('scroll', close, { capture: true }))
  })

  const listeners = {
    pointerenter: () => setAfter(true, OPENS_AFTER),
    pointerleave: () => setAfter(false, CLOSES_AFTER),
    focus: ({ target }: FocusEvent) => { if ((target as Element).matches(':focus-visible')) setAfter(true, OPENS_AFTER) },
    blur: () => setAfter(false, CLOSES_AFTER),
    click: () => {
      anchor.value?.blur()
      clearTimeout(timer)
      isOpen.value = false
    },
  }

  return { isOpen, anchor, place, listeners }
}

function placeOver({ left, right, top, bottom }: DOMRect): CSSProperties {
  const centred = (left + right - WIDTH) / 2
  const side = top > ROOM ? { bottom: `${innerHeight - top + GAP}px` } : { top: `${bottom + GAP}px` }
  return { ...side, left: `${Math.max(GAP, Math.min(centred, innerWidth - WIDTH - GAP))}px`, width: `${WIDTH}px` }
}
