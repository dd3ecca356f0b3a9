/*
 * Builds the day and night forest looks, each a background layer plus a string of CSS. Both pass
 * their colours to the same branch drawing, which sets leaves along curved twigs and hands the
 * result to cornerBranches for the two right corners. Night also puts a field of lights beneath
 * the branches and adds their glow to the CSS. The exports are computed while the module loads, so
 * the constants they read must stand above them, while the hoisted functions may follow.
 */
import { fallingCss, LEAF_LAYERS } from '~/utils/look/art/falling'
import { cornerBranches, joinLayers, type LookLayer, PALE_BRANCHES } from '~/utils/look/art/layers'
import { glowingLights, type Lights, lightsLayer } from '~/utils/look/art/lights'
import { alongTwig, place, type Twig, twigPath } from '~/utils/look/art/svg'

const WIDTH = 260
const HEIGHT = 300

interface BranchColours { leaf: string; vein: string; stem: string }

const DAY: BranchColours = { leaf: 'rgba(90,150,90,0.2)', vein: 'rgba(60,110,60,0.22)', stem: 'rgba(80,120,70,0.25)' }
const NIGHT: BranchColours = { leaf: 'rgba(90,170,110,0.13)', vein: 'rgba(140,200,150,0.12)', stem: 'rgba(90,150,100,0.16)' }

/**
 * The tile repeats over the window, so a dot must stay at least its radius away from each edge or
 * it is cut: 660 + 9 stays below 720.
 */
const FIREFLIES: Lights = {
  colours: ['rgb(240,255,170)', 'rgb(205,245,130)', 'rgb(170,230,110)'],
  width: 720,
  height: 540,
  dots: [[[84, 120], 9], [[310, 64], 6], [[520, 210], 10], [[190, 330], 7], [[402, 404], 8], [[628, 92], 6], [[660, 372], 9], [[58, 468], 6]],
}

export const FOREST_DAY = {
  art: joinLayers(branches(DAY)),
  css: PALE_BRANCHES + fallingCss(fallingLeaves(['rgb(110,160,80)', 'rgb(160,175,70)', 'rgb(85,140,95)'], 'rgba(40,80,40,0.35)'), 0.42, ...LEAF_LAYERS),
}

/**
 * The still lights and the glowing ones come from the same object, so that each glow lies on its
 * own dot.
 */
export const FOREST_NIGHT = {
  art: joinLayers([...branches(NIGHT), lightsLayer(FIREFLIES, 0.2)]),
  css: PALE_BRANCHES + fallingCss(fallingLeaves(['rgb(90,150,105)', 'rgb(120,165,110)'], 'rgba(20,40,25,0.4)'), 0.2, ...LEAF_LAYERS) + glowingLights(FIREFLIES),
}

function branches({ leaf, vein, stem }: BranchColours): LookLayer[] {
  // The side twigs start on the curve of the first one, at shares of about 0.35, 0.55 and 0.08 of
  // its way. If the first twig moves, their `from` points must move with it.
  const twigs: (Twig & { width: number; leaves: number; length: number })[] = [
    { from: [0, 300], bend: [56, 178], to: [182, 108], width: 3.4, leaves: 7, length: 50 },
    { from: [48, 221], bend: [40, 140], to: [84, 72], width: 2.2, leaves: 5, length: 40 },
    { from: [83, 181], bend: [150, 180], to: [206, 214], width: 2, leaves: 5, length: 38 },
    { from: [9, 281], bend: [78, 274], to: [128, 286], width: 1.8, leaves: 4, length: 34 },
  ]
  const drawing = twigs.map((twig) => {
    const leaves = Array.from({ length: twig.leaves }, (_, index) => {
      // Leaves start a quarter of the way up and stop short of the tip, which gets its own leaf.
      // With 7 leaves the shares run from 0.26 to 0.86, the angle to the twig narrows from 52.8 to
      // 40.8 degrees and the scale falls from about 1.14 to 0.88.
      const share = 0.26 + (0.7 * index) / twig.leaves
      const { at, angle } = alongTwig(twig, share)
      const side = index % 2 ? 1 : -1
      return place(branchLeaf(leaf, vein), at, angle + side * (58 - 20 * share), (twig.length / 40) * (1 - 0.34 * share))
    })
    const tip = alongTwig(twig, 1)
    return `<path d='${twigPath(twig)}' fill='none' stroke='${stem}' stroke-width='${twig.width}' stroke-linecap='round'/>`
      + leaves.join('') + place(branchLeaf(leaf, vein), tip.at, tip.angle, (twig.length / 40) * 0.72)
  })
  return cornerBranches(drawing.join(''), WIDTH, HEIGHT, 'right -40px bottom -44px', 'right -30px top -46px')
}

/** 40 long, from its stalk to the right. */
function branchLeaf(leaf: string, vein: string): string {
  return `<path d='M0 0C7-13 25-14 40 0C25 11 8 11 0 0Z' fill='${leaf}'/>`
    + `<path d='M2 0Q20-2.4 36-.4M11-1L17-6.4M20-1.5L26-6.6M14-1L20 4.6M23-1.2L28 3.6' fill='none' stroke='${vein}' stroke-width='.9' stroke-linecap='round'/>`
}

/** Round an axis, so that they turn in the air. */
function fallingLeaves(colours: string[], vein: string): string[] {
  return colours.map((colour) => `<path d='M-15 3C-9-9 6-11 16-5C12 7-3 12-15 3Z' fill='${colour}'/>`
    + `<path d='M-20 6Q-8 2 13-4M-6 1.4L-3-4.6M2-1L6-6.4M-2 .4L3 5' fill='none' stroke='${vein}' stroke-width='1' stroke-linecap='round'/>`)
}
