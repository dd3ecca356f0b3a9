import type { CSSProperties } from 'vue'

/** Narrower windows are phones. */
export const SHEET_BELOW = 640
const EDGE = 16
const GAP = 12
const LOWEST = 160

/**
 * Where a popup stands: above its anchor, below it when there is more room, at the bottom of a narrow window.
 * Measured when it opens; it stays there until it closes.
 */
export function popupPlacement(open: Readonly<Ref<boolean>>, anchor: Readonly<Ref<Element | null | undefined>>, wanted = 420) {
  const below = ref(false)
  const height = ref(wanted)
  const sheet = ref(false)

  watch(open, (isOpen) => {
    if (!isOpen || !anchor.value) return
    const { above, beneath, isBelow } = measureRoom(anchor.value, wanted)
    sheet.value = innerWidth < SHEET_BELOW
    below.value = isBelow
    height.value = Math.max(LOWEST, (isBelow ? beneath : above) - GAP)
  })

  /** `--dir`: the way its opening animation goes. */
  const place = computed(() => ({ sheet: sheet.value, style: sheet.value ? SHEET : besideAnchor(below.value, height.value) }))
  return { below, sheet, place }
}

export function measureRoom(anchor: Element, wanted: number): { above: number; beneath: number; isBelow: boolean } {
  const { top, bottom } = anchor.getBoundingClientRect()
  const [above, beneath] = [top - EDGE, innerHeight - bottom - EDGE]
  return { above, beneath, isBelow: above < wanted && beneath > above }
}

const SHEET: CSSProperties = {
  position: 'fixed', left: '8px', right: '8px', bottom: 'calc(env(safe-area-inset-bottom, 0px) + 8px)', zIndex: 'var(--layer-dialog)',
  maxHeight: '82dvh', transformOrigin: 'bottom', '--dir': 1,
}

function besideAnchor(isBelow: boolean, height: number): CSSProperties {
  const side: CSSProperties = isBelow
    ? { top: `calc(100% + ${GAP}px)`, transformOrigin: 'left top', '--dir': -1 }
    : { bottom: `calc(100% + ${GAP}px)`, transformOrigin: 'left bottom', '--dir': 1 }
  return { position: 'absolute', ...side, maxHeight: `${height}px` }
}
