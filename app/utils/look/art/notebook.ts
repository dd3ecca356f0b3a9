/*
 * Draws squared and ruled paper as small repeating SVG tiles and adds the CSS for marked questions
 * and large headings.
 */
import type { LookLayer } from '~/utils/look/art/layers'
import { svgImage } from '~/utils/look/art/svg'

const CELL_LINE = 'oklch(0.82 0.06 235 / 0.35)'
const RULE_LINE = 'oklch(0.82 0.06 235 / 0.4)'
const MARGIN_LINE = 'oklch(0.7 0.16 20 / 0.35)'

export const CELLS_ART: LookLayer = { image: svgImage(22, 22, line('M0 .5H22M.5 0V22', CELL_LINE, 1)), size: '22px 22px' }

/**
 * The margin comes first and so lies over the rules. It repeats only downwards, which leaves a
 * single red line near the left edge.
 */
export const RULES_ART: LookLayer = {
  image: `${svgImage(74, 30, line('M72.75 0V30', MARGIN_LINE, 1.5))},${svgImage(30, 30, line('M0 29.5H30', RULE_LINE, 1))}`,
  size: '74px 30px,30px 30px',
  repeat: 'repeat-y,repeat',
}

/** A question looks marked with a highlighter, headings are written by hand. */
export const NOTEBOOK_CSS = [
  '[data-bubble]{background:linear-gradient(92deg,oklch(0.93 0.13 100 / 0),oklch(0.93 0.13 100 / 0.8) 3%,oklch(0.93 0.13 100 / 0.8) 97%,oklch(0.93 0.13 100 / 0));',
  'border-radius:3px 14px 5px 11px;rotate:-0.7deg}',
  'h1{font-size:clamp(42px,6.6vw,60px);font-weight:700;line-height:1.05;letter-spacing:0}',
  '.md :is(h1,h2,h3){font-size:1.45em;font-weight:700}',
].join('')

/** Keeps its width where the page is drawn small. */
function line(path: string, colour: string, width: number): string {
  return `<path d='${path}' stroke='${colour}' stroke-width='${width}' vector-effect='non-scaling-stroke'/>`
}
