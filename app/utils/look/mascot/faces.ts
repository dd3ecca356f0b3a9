/*
 * Holds what the mascot can wear on its face as fragments of SVG, together with the rules for
 * combining them. All drawings share one coordinate space in which the face is symmetric about x =
 * 50, with the eyes near 35 and 65. The strings have no `svg` element around them and no ids, so
 * they are meant to be placed inside a larger drawing and can be repeated there. Fixed colours
 * come from the shared palette, which keeps the scarf, the mug and the hats in the same red.
 */
import { DARK, GOLD, GOLD_EDGE, RED, RED_SHADE } from '~/utils/look/mascot/colours'

/**
 * `layer` and the two eye flags are optional, and an item that leaves them out makes no demand:
 * the scarf and the chain have no layer and cover no eyes.
 */
export interface FaceItem {
  id: string
  label: string
  /**
   * Within one string later shapes cover earlier ones, so the order of the parts matters: the
   * scarf's stripes follow its band, and the cocoa's surface follows the rim of the mug.
   */
  svg: string
  /** Higher ones are drawn over lower ones. */
  layer?: number
  /** Worn over the eyes: one at a time. */
  eyes?: boolean
  /**
   * Set only where the drawing covers the eyes completely, as the filled lenses of `shades` do.
   * Glasses are mere outlines, and the mask has two holes cut by its `evenodd` fill, so the eyes
   * remain visible through both and neither sets this.
   */
  hidesEyes?: boolean
}

/**
 * The order here is not the order of drawing, which `layer` gives: `cocoa` is near the top of the
 * list yet has the highest layer, 4. Things over the eyes have 3, the mustache 2, freckles and
 * blush 1, so a mug covers a mustache and glasses lie over freckles. Freckles are listed for one
 * cheek and mirrored with 100 - x, so the one at 18 also appears at 82. The tuple type promises a
 * first item.
 */
export const FACE_ITEMS: readonly [FaceItem, ...FaceItem[]] = [
  { id: 'none', label: 'Ничего', svg: '' },
  {
    id: 'scarf', label: 'Шарф',
    svg: `<path d="M10 74Q50 100 90 74Q94 79 92 85Q50 113 8 85Q6 79 10 74Z" fill="${RED}"/><path d="M8 85Q50 113 92 85L91 87.4Q50 117 9 87.4Z" fill="${RED_SHADE}"/>`
      + `<path d="M24 81.6L21 92M40 86L38.6 97.4M76 81.6L79 92" stroke="white" stroke-width="4.4"/>`
      + `<path d="M55 89L70 86L73 100L60 102Z" fill="${RED}"/><path d="M58.6 95.4L72 92.6" stroke="white" stroke-width="3"/>`
      + `<path d="M61.4 101.4V105M65 101.2L65.6 104.8M68.8 100.6L69.8 104.2M72.4 99.8L73.6 103" stroke="${RED}" stroke-width="1.9" stroke-linecap="round"/><rect x="54" y="82.6" width="16" height="11.6" rx="5" fill="${RED_SHADE}" transform="rotate(-9 62 88)"/>`,
  },
  {
    id: 'cocoa', label: 'Какао', layer: 4,
    svg: `<path d="M76 68C72.6 64 79.4 61.6 76 57M84 67C80.6 63 87.4 60.6 84 56" fill="none" stroke="white" stroke-opacity=".8" stroke-width="2.4" stroke-linecap="round"/>`
      + `<path d="M92 79Q101 77.6 100.4 84.4Q99.6 91 90.6 90" fill="none" stroke="oklch(0.84 0.02 250)" stroke-width="5"/><path d="M92 79Q101 77.6 100.4 84.4Q99.6 91 90.6 90" fill="none" stroke="white" stroke-width="3.4"/><path d="M67 74H93V88Q93 98 84 98H76Q67 98 67 88Z" fill="white"/>`
      + `<path d="M67 81.4Q80 86 93 81.4V87.4Q80 92 67 87.4Z" fill="${RED}"/><path d="M86 97.8Q93 96 93 88V74H88.6V88Q88.6 95 84 98Z" fill="rgb(0 0 0/.1)"/>`
      + `<ellipse cx="80" cy="74" rx="13" ry="3.6" fill="white"/><ellipse cx="80" cy="74.2" rx="10.6" ry="2.5" fill="oklch(0.42 0.08 50)"/>`,
  },
  {
    id: 'glasses', label: 'Очки', layer: 3, eyes: true,
    svg: `<g fill="none" stroke="${DARK}" stroke-width="3.4"><circle cx="35" cy="46" r="14"/><circle cx="65" cy="46" r="14"/></g>`
      + `<path d="M48.6 43.4Q50 41.8 51.4 43.4M21.4 43L4 39.6M78.6 43L96 39.6" fill="none" stroke="${DARK}" stroke-width="3.4" stroke-linecap="round"/>`
      + `<path d="M26 41Q28.4 36.6 33 36M56 41Q58.4 36.6 63 36" fill="none" stroke="white" stroke-opacity=".7" stroke-width="1.8" stroke-linecap="round"/>`,
  },
  {
    id: 'chain', label: 'Цепь',
    svg: `<path d="M15 80Q50 106 85 80" fill="none" stroke="${GOLD_EDGE}" stroke-width="5.6" stroke-linecap="round"/><path d="M15 80Q50 106 85 80" fill="none" stroke="${GOLD}" stroke-width="4" stroke-dasharray="4.6 2.2" stroke-linecap="round"/>`
      + `<circle cx="50" cy="95" r="8.4" fill="${GOLD}" stroke="${GOLD_EDGE}" stroke-width="1.8"/><path d="M46.4 91.8L50 98.6L53.6 91.8" fill="none" stroke="${GOLD_EDGE}" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round"/>`,
  },
  {
    id: 'shades', label: 'Тёмные очки', layer: 3, eyes: true, hidesEyes: true,
    svg: `<path d="M3 37.6L18 40.4M97 37.6L82 40.4" stroke="${DARK}" stroke-width="3.4" stroke-linecap="round"/>`
      + `<path d="M17 37Q50 33.4 83 37Q84.6 38 84 42C83 53 77 60 67 60C58 60 53.4 54 52.4 45.4Q50 42.6 47.6 45.4C46.6 54 42 60 33 60C23 60 17 53 16 42Q15.4 38 17 37Z" fill="${DARK}"/>`
      + `<path d="M23 50L33 39.6M28.4 54.6L42 40.4M58 50L68 39.6M63.4 54.6L77 40.4" stroke="white" stroke-opacity=".34" stroke-width="2.6" stroke-linecap="round"/>`,
  },
  {
    id: 'masquerade', label: 'Маска', layer: 3, eyes: true,
    svg: `<path fill-rule="evenodd" d="M50 36C40 28 20 27 6 33C4 49 14 63 29 64C39 64.6 45 60 50 54C55 60 61 64.6 71 64C86 63 96 49 94 33C80 27 60 28 50 36ZM35 33.6A11.4 12.6 0 1 1 34.9 33.6ZM65 33.6A11.4 12.6 0 1 1 64.9 33.6Z" fill="oklch(0.5 0.2 300)"/>`
      + `<path d="M8.6 36C21 31.4 39 32 48.6 39M91.4 36C79 31.4 61 32 51.4 39" fill="none" stroke="white" stroke-opacity=".25" stroke-width="1.8" stroke-linecap="round"/>`
      + `<g fill="${GOLD}"><circle cx="50" cy="46" r="2.7"/><circle cx="13" cy="42" r="2.3"/><circle cx="87" cy="42" r="2.3"/></g>`,
  },
  {
    id: 'mustache', label: 'Усы', layer: 2,
    svg: `<path d="M50 67.4C45 61.4 35.6 61.6 30.4 67C26.6 71 21.4 70.4 21.8 64.6C15.4 70.4 20 80.6 31.4 79.4C39.6 78.6 46 75.6 50 71.4C54 75.6 60.4 78.6 68.6 79.4C80 80.6 84.6 70.4 78.2 64.6C78.6 70.4 73.4 71 69.6 67C64.4 61.6 55 61.4 50 67.4Z" fill="oklch(0.26 0.03 50)"/>`,
  },
  {
    id: 'freckles', label: 'Веснушки', layer: 1,
    svg: `<g fill="oklch(0.48 0.1 45)" opacity=".55">${[[18, 59], [24.6, 62.4], [31, 60], [21.4, 66.6]].map(([x, y]) => `<circle cx="${x}" cy="${y}" r="1.7"/><circle cx="${100 - x!}" cy="${y}" r="1.7"/>`).join('')}</g>`,
  },
  {
    id: 'blush', label: 'Румянец', layer: 1,
    svg: `<g fill="oklch(0.72 0.17 10)" opacity=".55"><ellipse cx="23" cy="62" rx="8" ry="4.5"/><ellipse cx="77" cy="62" rx="8" ry="4.5"/></g>`,
  },
]
