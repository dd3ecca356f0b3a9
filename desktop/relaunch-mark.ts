import { readFileSync, rmSync, writeFileSync } from 'node:fs'

/** How the app comes back after an update: with its window, or quietly in the tray. */
export type RelaunchMode = 'window' | 'tray'

const VALID_MS = 15 * 60 * 1000

export function writeRelaunchMark(file: string, mode: RelaunchMode): void {
  try {
    writeFileSync(file, JSON.stringify({ mode, at: Date.now() }))
  } catch {
    // The app then just starts as usual.
  }
}

/** Read once: the mark is gone afterwards. */
export function takeRelaunchMark(file: string): RelaunchMode | undefined {
  const mode = readRelaunchMark(file)
  rmSync(file, { force: true })
  return mode
}

export function readRelaunchMark(file: string): RelaunchMode | undefined {
  try {
    const { mode, at } = JSON.parse(readFileSync(file, 'utf8')) as { mode?: unknown; at?: unknown }
    if (typeof at === 'number' && Date.now() - at <= VALID_MS) return mode === 'window' ? 'window' : 'tray'
  } catch {
    // No update brought the app up.
  }
}
