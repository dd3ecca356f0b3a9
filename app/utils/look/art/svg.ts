/** Places on a drawing. */
export type Point = readonly [x: number, y: number]

/** A drawing as a CSS image. */
export function svgImage(width: number, height: number, drawing: string): string {
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}' viewBox='0 0 ${width} ${height}'>${drawing}</svg>`
  return `url("data:image/svg+xml,${svg.replaceAll('%', '%25').replaceAll('"', '\'').replaceAll('#', '%23').replaceAll('<', '%3C').replaceAll('>', '%3E')}")`
}

/** A twig that bends once. */
export interface Twig { from: Point; bend: Point; to: Point }

/** Where the twig is after this share of its way, and in which direction it grows there (degrees). */
export function alongTwig({ from, bend, to }: Twig, share: number): { at: Point; angle: number } {
  const rest = 1 - share
  const mix = (axis: 0 | 1) => rest * rest * from[axis] + 2 * rest * share * bend[axis] + share * share * to[axis]
  const slope = (axis: 0 | 1) => rest * (bend[axis] - from[axis]) + share * (to[axis] - bend[axis])
  return { at: [mix(0), mix(1)], angle: (Math.atan2(slope(1), slope(0)) * 180) / Math.PI }
}

export function twigPath({ from, bend, to }: Twig): string {
  return `M${from} Q${bend} ${to}`
}

export function place(drawing: string, [x, y]: Point, turn = 0, scale = 1, opacity = 1): string {
  const faint = opacity < 1 ? ` opacity='${round(opacity)}'` : ''
  return `<g transform='translate(${round(x)} ${round(y)}) rotate(${round(turn)}) scale(${round(scale)})'${faint}>${drawing}</g>`
}

export function round(value: number): number {
  return Math.round(value * 100) / 100
}
