/*
 * Builds the style sheet for drawings that drift down behind a page. Each layer's items are placed
 * in one SVG tile, which repeats as the background of a fixed pseudo-element with two animations,
 * one for the fall and one for the sway. The presets below hold the far and the near layer, in the
 * order in which `fallingCss` takes them.
 */
import { place, type Point, svgImage } from '~/utils/look/art/svg'

/** One leaf or petal in the tile: which drawing, where, how turned, how large, how opaque. */
interface Item { drawing: number; at: Point; turn: number; scale: number; opacity: number }

/**
 * Describes one repeating tile and its motion; each item's `at` must lie within `width` and
 * `height`.
 */
interface FallingLayer {
  width: number
  height: number
  items: Item[]
  /** Seconds. */
  fall: number
  /**
   * Seconds too. A negative delay starts the animation partway: -20 of a fall of 48 begins 20
   * seconds in.
   */
  delay: number
  swayPeriod: number
  /** Pixels. */
  sway: number
}

/** `fall-y` and `sway-x` move two layers of drawings down behind the page, the near one larger and faster. */
export function fallingCss(drawings: string[], opacity: number, far: FallingLayer, near: FallingLayer): string {
  // `&` is the parent selector of CSS nesting, so the result has to stand inside another rule.
  const layers = ['&::after', 'body::after']
  // The order matters: `inset` in the layers sets `left` to 0, and the media rule has to come
  // later to override it.
  return [
    layerCss(layers[0]!, drawings, opacity, far),
    layerCss(layers[1]!, drawings, opacity, near),
    // Beside the sidebar, where the window has room for both.
    `@media (min-width:1060px){${layers.join(',')}{left:290px}}`,
    `&[data-season-deep]{&::after,body::after{display:none}}`,
  ].join('')
}

function layerCss(selector: string, drawings: string[], opacity: number, layer: FallingLayer): string {
  const { width, height, fall, delay, sway, swayPeriod } = layer
  // Indexes wrap, so a preset that asks for drawing 2 gets drawing 0 when there are only two; the
  // list must not be empty. Opacities multiply: 0.6 at an overall 0.5 gives 0.3.
  const tile = layer.items.map((item) => place(drawings[item.drawing % drawings.length]!, item.at, item.turn, item.scale, item.opacity * opacity))
  // The box reaches one tile above the window, and `--fall` is that same height. A shift by
  // exactly one tile lands the repeating picture on itself, so the loop shows no jump and no gap
  // at the top. Change the three together.
  return `${selector}{content:"";position:fixed;inset:-${height}px 0 0;z-index:-1;pointer-events:none;`
    + `background:${svgImage(width, height, tile.join(''))} 0 0/${width}px ${height}px;--fall:${height}px;--sway:${sway}px;will-change:transform;`
    + `animation:fall-y ${fall}s linear ${delay}s infinite,sway-x ${swayPeriod}s ease-in-out ${delay}s infinite alternate}`
}

/**
 * Uses three drawings. Over one tile height the far layer makes about 13 pixels a second (620 /
 * 48), the near one about 22 (760 / 34).
 */
export const LEAF_LAYERS: [far: FallingLayer, near: FallingLayer] = [
  {
    width: 520, height: 620, fall: 48, delay: -20, sway: 22, swayPeriod: 7.3,
    items: [
      { drawing: 0, at: [70, 96], turn: 24, scale: 0.62, opacity: 0.6 },
      { drawing: 1, at: [316, 214], turn: -58, scale: 0.54, opacity: 0.5 },
      { drawing: 2, at: [176, 402], turn: 112, scale: 0.66, opacity: 0.7 },
      { drawing: 0, at: [440, 530], turn: -16, scale: 0.5, opacity: 0.55 },
    ],
  },
  {
    width: 640, height: 760, fall: 34, delay: -9, sway: 34, swayPeriod: 5.1,
    items: [
      { drawing: 1, at: [120, 70], turn: -34, scale: 1, opacity: 0.9 },
      { drawing: 0, at: [470, 188], turn: 62, scale: 0.88, opacity: 1 },
      { drawing: 2, at: [262, 352], turn: 8, scale: 1.12, opacity: 0.85 },
      { drawing: 1, at: [560, 520], turn: 148, scale: 0.82, opacity: 0.8 },
      { drawing: 0, at: [76, 634], turn: -92, scale: 0.94, opacity: 0.95 },
    ],
  },
]

/**
 * Uses two drawings, with a wider sway and a slightly quicker fall than the leaves: 740 / 30 is
 * about 25 pixels a second for the near layer.
 */
export const PETAL_LAYERS: [far: FallingLayer, near: FallingLayer] = [
  {
    width: 500, height: 600, fall: 44, delay: -17, sway: 26, swayPeriod: 6.7,
    items: [
      { drawing: 0, at: [64, 60], turn: 30, scale: 0.58, opacity: 0.6 },
      { drawing: 1, at: [300, 142], turn: -70, scale: 0.5, opacity: 0.5 },
      { drawing: 0, at: [428, 298], turn: 128, scale: 0.62, opacity: 0.7 },
      { drawing: 1, at: [150, 398], turn: 12, scale: 0.54, opacity: 0.6 },
      { drawing: 0, at: [346, 536], turn: -24, scale: 0.5, opacity: 0.55 },
    ],
  },
  {
    width: 620, height: 740, fall: 30, delay: -6, sway: 40, swayPeriod: 4.6,
    items: [
      { drawing: 1, at: [106, 104], turn: -42, scale: 1, opacity: 0.9 },
      { drawing: 0, at: [430, 58], turn: 76, scale: 0.86, opacity: 0.8 },
      { drawing: 0, at: [252, 312], turn: 18, scale: 1.08, opacity: 1 },
      { drawing: 1, at: [548, 456], turn: 156, scale: 0.9, opacity: 0.85 },
      { drawing: 0, at: [72, 628], turn: -104, scale: 0.96, opacity: 0.95 },
    ],
  },
]
