const GAP = 8
const LOWEST = 10

export interface StackPlace { offset: number; scale: number; level: number; isVisible: boolean }

/** Where the entry at `index` (0 is the front) stands: one below the other, or collapsed to a pile of three. */
export function placeInStack(index: number, heights: number[], isExpanded: boolean): StackPlace {
  const level = LOWEST - index
  if (isExpanded) {
    const offset = heights.slice(0, index).reduce((sum, height) => sum + height + GAP, 0)
    return { offset, scale: 1, level, isVisible: true }
  }
  const depth = Math.min(index, 3)
  return { offset: depth * 9, scale: 1 - depth * 0.05, level, isVisible: index <= 2 }
}

/** Far enough sideways or up to throw the entry away. */
export function isSwipedAway(dx: number, dy: number): boolean {
  return Math.abs(dx) > 90 || dy < -36
}

export function isTap(dx: number, dy: number): boolean {
  return Math.abs(dx) < 4 && dy > -4
}

export function swipeOpacity(dx: number, dy: number): number {
  return 1 - Math.min(0.7, Math.abs(dx) / 260 - dy / 120)
}
