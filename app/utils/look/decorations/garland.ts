/*
 * Draws two garlands: a repeating strip of wire and bulbs as SVG tiles, and a small one for toasts
 * as a list of points and bulb places. In both, bulbs are placed with the formula of the wire's
 * curve, so they stay attached to it. The strip's lights come as three tiles of the same size as
 * the wire tile, meant to lie on one another.
 */
import { type Point, svgImage } from '~/utils/look/art/svg'
import type { LookMode } from '~/utils/look/tokens'

const TILE = { width: 240, height: 30 }
/**
 * Shares of the tile's width. The halos of 9 round the bulbs stay inside the tile at all of these
 * places, so none is cut where it repeats.
 */
const BULBS = [0.08, 0.2, 0.32, 0.42, 0.58, 0.7, 0.82, 0.92]
const COLOURS = ['oklch(0.7 0.22 25)', 'oklch(0.85 0.17 85)', 'oklch(0.72 0.19 150)', 'oklch(0.7 0.16 250)', 'oklch(0.75 0.19 330)']
const WARM_COLOURS = ['oklch(0.86 0.12 80)', 'oklch(0.82 0.13 65)', 'oklch(0.9 0.08 90)']

export const LIGHT_STRIPS = [0, 1, 2]

/** The wire with its sockets, in two swags. */
export function wireTile(mode: LookMode): string {
  const colour = mode === 'dark' ? 'rgba(220,225,235,0.28)' : 'rgba(60,60,70,0.3)'
  const sockets = BULBS.map(pointOnWire).map(([x, y]) => `<rect x='${x - 2}' y='${y}' width='4' height='4' rx='1' fill='${colour}'/>`)
  return svgImage(TILE.width, TILE.height, `<path d='M0 1Q60 19 120 1Q180 19 240 1' fill='none' stroke='${colour}' stroke-width='1.4'/>${sockets.join('')}`)
}

/** Every third bulb: the three strips of lights blink by turns. */
export function lightsTile(strip: number, isWarm: boolean): string {
  const colours = isWarm ? WARM_COLOURS : COLOURS
  const bulbs = BULBS.map((position, index) => {
    // Strip 0 gets bulbs 0, 3 and 6, strip 1 gets 1, 4 and 7, strip 2 gets 2 and 5. With three
    // warm colours, each strip then has a single colour.
    if (index % LIGHT_STRIPS.length !== strip) return ''
    const [x, y] = pointOnWire(position)
    const colour = colours[index % colours.length]
    return `<circle cx='${x}' cy='${y + 7}' r='9' fill='${colour}' opacity='.22'/><ellipse cx='${x}' cy='${y + 7}' rx='3.6' ry='5' fill='${colour}'/>`
      + `<ellipse cx='${x - 1}' cy='${y + 5.4}' rx='1' ry='1.6' fill='white' opacity='.7'/>`
  })
  return svgImage(TILE.width, TILE.height, bulbs.join(''))
}

function pointOnWire(position: number): Point {
  // Must match the path in `wireTile`, where each swag is a curve 120 wide with its bend at 19.
  // Position 0.2 is share 0.4 of the first swag and gives x 48, y 9.64.
  const half = position < 0.5 ? 0 : 0.5
  const share = 2 * (position - half)
  return [round(240 * half + 120 * share), round(1 + 36 * share * (1 - share))]
}

/**
 * The share of the width that each hanging end takes up. It must stand above the constants below,
 * which already use it while the module loads.
 */
const END = 0.035
const TOAST_COLOURS = ['oklch(0.7 0.22 25)', 'oklch(0.86 0.16 85)', 'oklch(0.72 0.19 150)', 'oklch(0.72 0.16 250)', 'oklch(0.76 0.19 330)']

/** The small garland on a toast, 100 wide and 20 high: its ends hang down the sides, three swags lie between. */
export const TOAST_WIRE = Array.from({ length: 81 }, (_, index) => `${round((100 * index) / 80)},${round(toastWireHeight(index / 80))}`).join(' ')

/**
 * `left` is in percent of the width, `top` in the units of the wire's height of 20. The delays of
 * 0, -0.6 and -1.2 split the bulbs into three groups.
 */
export const TOAST_BULBS = [0.008, 0.1, 0.21, 0.32, 0.44, 0.56, 0.68, 0.79, 0.9, 0.992].map((share, index) => ({
  left: 100 * share,
  top: toastWireHeight(share),
  colour: TOAST_COLOURS[index % TOAST_COLOURS.length]!,
  delay: -0.6 * (index % 3),
}))

function toastWireHeight(share: number): number {
  // The wire hangs to 17 at the very edge and rises to 3 at END, where the swags begin at the same
  // height, so the line has no jump.
  if (share < END) return 3 + 14 * (1 - share / END) ** 2
  if (share > 1 - END) return 3 + 14 * (1 - (1 - share) / END) ** 2
  // The absolute sine over three half-waves makes the three swags, each 3.2 deep: in the middle,
  // at share 0.5, the height is 6.2.
  return 3 + 3.2 * Math.abs(Math.sin((3 * Math.PI * (share - END)) / (1 - 2 * END)))
}

function round(value: number): number {
  return Math.round(value * 100) / 100
}
