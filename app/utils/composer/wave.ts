const FLAT = 0.1
const LOWEST = 0.08
/** A quiet recording stays lower than a loud one. */
const LOWEST_PEAK = 0.3

/** A recording in so many bars, each from 0 to 1. */
export function restingBars(levels: number[], count: number): number[] {
  if (!levels.length) return Array.from({ length: count }, () => FLAT)
  const at = (bar: number) => Math.floor(bar / count * levels.length)
  const bars = Array.from({ length: count }, (_, bar) => Math.max(...levels.slice(at(bar), Math.max(at(bar) + 1, at(bar + 1)))))
  const peak = Math.max(LOWEST_PEAK, ...bars)
  return bars.map((bar) => Math.max(LOWEST, bar / peak))
}
