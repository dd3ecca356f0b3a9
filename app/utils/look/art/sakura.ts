/*
 * Builds the blooming and the dusky cherry looks, each a background layer plus a string of CSS.
 * One set of twigs, buds and blossoms serves both; the palette passed to the drawing tells them
 * apart. The finished branch goes to cornerBranches for the two right corners, and dusk adds
 * lanterns beneath it and their glow in the CSS. Everything is computed while the module loads, so
 * the tables must stand above the exports.
 */
import { fallingCss, PETAL_LAYERS } from '~/utils/look/art/falling'
import { cornerBranches, joinLayers, type LookLayer, PALE_BRANCHES } from '~/utils/look/art/layers'
import { glowingLights, type Lights, lightsLayer } from '~/utils/look/art/lights'
import { place, type Point, type Twig, twigPath } from '~/utils/look/art/svg'

const WIDTH = 280
const HEIGHT = 300

interface BranchColours { petal: string; heart: string; bud: string; twig: string }

const BLOOM: BranchColours = { petal: 'rgba(255,183,205,0.8)', heart: 'rgba(215,80,125,0.65)', bud: 'rgba(240,130,165,0.7)', twig: 'rgba(115,75,80,0.45)' }
const DUSK: BranchColours = { petal: 'rgba(255,190,210,0.32)', heart: 'rgba(255,140,175,0.35)', bud: 'rgba(255,160,190,0.3)', twig: 'rgba(210,160,170,0.2)' }

/**
 * The other twigs start on the curve of the first: the second leaves it at a share of about 0.95,
 * near (158, 148). Moving the first twig means moving those starts, and the blossoms and buds too,
 * since their places are fixed numbers.
 */
const TWIGS: (Twig & { width: number })[] = [
  { from: [0, 300], bend: [50, 196], to: [170, 142], width: 5 },
  { from: [158, 148], bend: [208, 122], to: [240, 78], width: 2.6 },
  { from: [54, 221], bend: [54, 146], to: [98, 82], width: 2.8 },
  { from: [95, 186], bend: [152, 196], to: [196, 196], width: 2.4 },
  { from: [11, 280], bend: [72, 272], to: [124, 262], width: 2.4 },
]

/** Where, how turned, how large. */
const BLOSSOMS: [Point, number, number][] = [
  [[172, 138], 10, 1.16], [[132, 152], 64, 0.86], [[214, 112], -20, 0.94], [[97, 88], 32, 1.04],
  [[62, 152], -8, 0.82], [[192, 194], 50, 0.96], [[122, 258], 22, 0.9], [[66, 226], 74, 1],
]
/**
 * The point is the foot of the stalk, and the bud turns about it. At 0 degrees it points straight
 * up; positive turns lean it clockwise.
 */
const BUDS: [Point, number][] = [[[240, 76], 34], [[113, 63], 20], [[72, 117], -42], [[212, 200], 104], [[142, 178], 148], [[140, 270], 110], [[190, 118], -8]]

/**
 * Each dot keeps more than its radius from the tile's edges, so the repeated tile cuts no lantern.
 */
const LANTERNS: Lights = {
  colours: ['rgb(255,236,200)', 'rgb(255,205,160)', 'rgb(255,170,140)'],
  width: 740,
  height: 560,
  dots: [[[96, 140], 8], [[344, 88], 6], [[538, 232], 9], [[210, 360], 6], [[430, 442], 8], [[648, 120], 6], [[672, 398], 7]],
}

export const SAKURA_BLOOM = {
  art: joinLayers(branches(BLOOM)),
  css: PALE_BRANCHES + fallingCss(petals(['rgb(255,175,200)', 'rgb(255,200,215)'], 'rgba(230,120,150,0.5)'), 0.7, ...PETAL_LAYERS),
}

export const SAKURA_DUSK = {
  art: joinLayers([...branches(DUSK), lightsLayer(LANTERNS, 0.2)]),
  css: PALE_BRANCHES + fallingCss(petals(['rgb(255,190,210)', 'rgb(255,170,195)'], 'rgba(255,150,180,0.4)'), 0.32, ...PETAL_LAYERS) + glowingLights(LANTERNS),
}

function branches({ petal, heart, bud, twig }: BranchColours): LookLayer[] {
  const wood = TWIGS.map((one) => `<path d='${twigPath(one)}' stroke-width='${one.width}'/>`).join('')
  // Later parts cover earlier ones: wood first, then buds, then blossoms, which hide the joints
  // beneath them.
  const drawing = `<g fill='none' stroke='${twig}' stroke-linecap='round'>${wood}</g>`
    + BUDS.map(([at, turn]) => place(`<path d='M0 0V-5' stroke='${twig}' stroke-width='1.4'/><path d='M0-17C6-13 5-5 0-4C-5-5-6-13 0-17Z' fill='${bud}'/>`, at, turn)).join('')
    + BLOSSOMS.map(([at, turn, scale]) => place(blossom(petal, heart), at, turn, scale)).join('')
  // The negative offsets push the drawing past the window's edge, so that the cut end of the
  // branch stays out of sight.
  return cornerBranches(drawing, WIDTH, HEIGHT, 'right -36px bottom -40px', 'right -28px top -44px')
}

function blossom(petal: string, heart: string): string {
  const turns = [0, 72, 144, 216, 288]
  const petals = turns.map((turn) => `<path d='M0-2C-9-6-10-17-3.4-20L0-16.6L3.4-20C10-17 9-6 0-2Z' transform='rotate(${turn})'/>`).join('')
  // Half a step of 36 degrees sets the threads between the petals, at 36, 108, 180, 252 and 324
  // degrees.
  const threads = turns.map((turn) => `<g transform='rotate(${turn + 36})'><path d='M0-2V-7' stroke='${heart}' stroke-width='.8'/><circle cy='-8' r='1.1' fill='${heart}'/></g>`).join('')
  // The heart comes last: its radius of 2.3 covers the inner ends of petals and threads, which
  // start 2 from the centre.
  return `<g fill='${petal}'>${petals}</g>${threads}<circle r='2.3' fill='${heart}'/>`
}

function petals(colours: string[], vein: string): string[] {
  return colours.map((colour) => `<path d='M0 12C-11 6-11-8-4-12L0-8L4-12C11-8 11 6 0 12Z' fill='${colour}'/><path d='M0 10Q-1 2 0-5' fill='none' stroke='${vein}' stroke-width='1' stroke-linecap='round'/>`)
}
