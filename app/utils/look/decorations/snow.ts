/*
 * Builds the sheets of falling snow for a stage of the season, each an SVG image with its size and
 * motion. A preset is picked by stage and level, its flakes are scattered by a seeded generator,
 * and the lengths are then fitted to the window. The image is drawn at the full preset size; only
 * the reported width, height and fall shrink.
 */
import { svgImage } from '~/utils/look/art/svg'
import type { LookMode } from '~/utils/look/tokens'
import type { SeasonStage } from '~/utils/look/season'

/** One sheet of falling snow. Lengths are in pixels, times in seconds. */
export interface SnowSheet { image: string; width: number; height: number; fall: number; sway: number; swayPeriod: number; delay: number }

interface Flakes { count: number; seed: number; radius: [min: number, max: number]; strength: number; crystals: number }
type Sheet = Omit<SnowSheet, 'image'> & Flakes

const FAR_FLAKES = [0, 0, 14, 22, 30]
const NEAR_FLAKES = [0, 7, 12, 16, 22]

/** The snow of a stage; in small windows it is finer and slower. */
export function snowSheets(stage: SeasonStage, level: number, mode: LookMode, windowWidth: number): SnowSheet[] {
  // The factor stays between 0.6 and 1. A window 880 wide gives 0.8, so a sheet of 640 by 760 is
  // shown at 512 by 608 and a fall of 30 becomes 24; sway and its period keep their values.
  const factor = Math.min(1, Math.max(0.6, windowWidth / 1100))
  return sheetsOf(stage, level).map(({ width, height, fall, sway, swayPeriod, delay, ...flakes }) => ({
    image: snowTile(width, height, flakes, mode),
    width: Math.round(width * factor),
    height: Math.round(height * factor),
    fall: fall * factor,
    sway,
    swayPeriod,
    delay,
  }))
}

/**
 * `level` indexes the two count tables, so it must be a whole number from 0 to 4. The holidays
 * ignore it and have a single fixed sheet.
 */
function sheetsOf(stage: SeasonStage, level: number): Sheet[] {
  if (stage === 'holidays') {
    return [{ width: 640, height: 760, fall: 46, sway: 26, swayPeriod: 7.2, delay: -12, count: 10, seed: 29, radius: [2.6, 4.4], strength: 0.8, crystals: 0 }]
  }
  const near: Sheet = {
    width: 640, height: 760, fall: 30, sway: 30, swayPeriod: 4.8, delay: -8,
    count: NEAR_FLAKES[level]!, seed: 13, radius: [1.6, 3.2], strength: 1, crystals: level >= 3 ? 2 : 0,
  }
  // Below level 2 there is no far sheet, so the first two entries of FAR_FLAKES are not read.
  // Level 0 still returns the near sheet, with no flakes on it.
  if (level < 2) return [near]
  return [{ width: 520, height: 620, fall: 52, sway: 18, swayPeriod: 6.4, delay: -21, count: FAR_FLAKES[level]!, seed: 7, radius: [1, 2], strength: 0.75, crystals: 0 }, near]
}

/** The same seed always draws the same snow. */
function snowTile(width: number, height: number, { count, seed, radius: [min, max], strength, crystals }: Flakes, mode: LookMode): string {
  const [colour, base] = mode === 'dark' ? ['rgb(255,255,255)', 0.85] : ['rgb(140,170,210)', 0.75]
  const opacity = base * strength
  // Every position, size and opacity is drawn from this one sequence, so adding, removing or
  // reordering a call to `random` changes all the snow after it.
  const random = seededRandom(seed)

  const flakes = Array.from({ length: count }, () => {
    // The margin of 8 is wider than the largest radius, 4.4, so no flake is cut off at the edge of
    // the tile.
    const [x, y, radius] = [8 + random() * (width - 16), 8 + random() * (height - 16), min + random() * (max - min)]
    return `<circle cx='${x.toFixed(1)}' cy='${y.toFixed(1)}' r='${radius.toFixed(2)}' opacity='${(opacity * (0.6 + random() * 0.4)).toFixed(2)}' fill='url(#s)'/>`
  })
  const stars = Array.from({ length: crystals }, () => {
    // An arm is 9 long and scaled by at most 1.3, about 12, which fits the margin of 20. Six equal
    // arms look the same after 60 degrees, so a larger turn would add nothing.
    const [x, y, scale, turn] = [20 + random() * (width - 40), 20 + random() * (height - 40), 0.8 + random() * 0.5, Math.round(random() * 60)]
    const arms = [0, 60, 120, 180, 240, 300].map((angle) => `<path d='M0 0V-9M0-5L2.6-7.4M0-5L-2.6-7.4' transform='rotate(${angle})'/>`)
    return `<g transform='translate(${x.toFixed(1)} ${y.toFixed(1)}) scale(${scale.toFixed(2)}) rotate(${turn})' stroke='${colour}' stroke-width='1.3' stroke-linecap='round' opacity='${opacity.toFixed(2)}'>${arms.join('')}</g>`
  })
  // The circles refer to this gradient by its id `s`, so the two have to change together.
  const soft = `<radialGradient id='s'><stop stop-color='${colour}'/><stop offset='.55' stop-color='${colour}' stop-opacity='.85'/><stop offset='1' stop-color='${colour}' stop-opacity='0'/></radialGradient>`
  return svgImage(width, height, soft + flakes.join('') + stars.join(''))
}

function seededRandom(seed: number): () => number {
  // A Lehmer generator: the seed must not be 0 or a multiple of the modulus, or every result is 0.
  // The product stays far below 2 ** 53, so it is exact. Seed 7 gives the state 117649 first, a
  // share of about 0.00005.
  const modulus = 2 ** 31 - 1
  let state = seed
  return () => {
    state = (state * 16807) % modulus
    return state / modulus
  }
}
