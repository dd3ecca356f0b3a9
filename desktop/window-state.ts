import { readFileSync, writeFileSync } from 'node:fs'

export interface Bounds { x: number; y: number; width: number; height: number }
export interface WindowState { bounds: Bounds; maximized: boolean }

/** A missing or broken file means that nothing is remembered. */
export function readWindowState(file: string): WindowState | undefined {
  try {
    const { bounds, maximized } = JSON.parse(readFileSync(file, 'utf8')) as Partial<WindowState>
    const sides = [bounds?.x, bounds?.y, bounds?.width, bounds?.height]
    if (bounds && sides.every(Number.isSafeInteger)) return { bounds, maximized: maximized === true }
  } catch {
    // Nothing is remembered.
  }
}

export function writeWindowState(file: string, state: WindowState): void {
  try {
    writeFileSync(file, JSON.stringify(state))
  } catch {
    // The window just opens at its usual place next time.
  }
}

/** A window that was left on a screen that is gone moves, with its size, to one that is there. */
export function placeOnScreen(bounds: Bounds, workArea: Bounds): Bounds {
  const isOnIt = bounds.x < workArea.x + workArea.width && workArea.x < bounds.x + bounds.width
    && bounds.y < workArea.y + workArea.height && workArea.y < bounds.y + bounds.height
  return isOnIt ? bounds : { ...bounds, x: workArea.x, y: workArea.y }
}
