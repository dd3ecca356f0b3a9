/*
 * Holds the mascot's hats as fragments of SVG to be laid over its head. Most of each drawing lies
 * at negative y, above the crown, so the surrounding picture needs room there: the balls of the
 * crown reach to about -30. Hats that sit askew are drawn upright and turned as a group, so their
 * parts stay together. The accent is a CSS variable, so the hats that use it take their colour
 * from the page they are shown on.
 */
import { ACCENT, DARK, GOLD, GOLD_EDGE, RED, RED_SHADE } from '~/utils/look/mascot/colours'

/**
 * `svg` is a fragment without an `svg` element of its own. It carries no ids, so several copies
 * can stand on one page without clashing.
 */
export interface Hat { id: string; label: string; svg: string }

/**
 * Translucent black darkens whatever lies beneath it. The party hat and the beanie need that,
 * because their accent is not known here and no fixed darker shade would suit every accent. This
 * and the constants below must stay above HATS, which reads them while the module loads.
 */
const SHADE = 'rgb(0 0 0/.16)'
/** Keeps dark things visible on a dark page. */
const RIM = 'oklch(0.5 0.02 60)'
/**
 * Shared by the wool of the beanie's pompom and by the brim and pompom of `santa`, so that the
 * white parts match.
 */
const FLUFF = 'white'
/**
 * The shadow under the white. The brim of `santa` is stroked twice along nearly the same curve:
 * first in this colour, 13 wide and 1.5 lower, then in white, 12 wide. In the middle the white
 * hides the upper edge of the first stroke and leaves about 2 units of shadow below; in the
 * opposite order the shadow would cover most of the white.
 */
const FLUFF_SHADE = 'oklch(0.84 0.02 250)'

/** Drawn over a head 100 wide whose crown is at 0. */
export const HATS: readonly [Hat, ...Hat[]] = [
  { id: 'none', label: 'Без шапочки', svg: '' },
  {
    id: 'party', label: 'Колпак',
    svg: `<g transform="rotate(-14 50 8)"><path d="M32 7L50-25L68 7Q50 14 32 7Z" fill="${ACCENT}"/>`
      + `<g fill="white" opacity=".85"><path d="M36 0Q50 6 64 0L61-5.6Q50-.8 39-5.6Z"/><path d="M42-11Q50-7.6 58-11L55.2-16Q50-13.8 44.8-16Z"/></g>`
      + `<path d="M50-25L68 7Q62 9.4 56 10.1Z" fill="${SHADE}"/><path d="M31.5 7Q50 14.5 68.5 7" fill="none" stroke="${ACCENT}" stroke-width="5" stroke-linecap="round"/>`
      + `<path d="M32 9Q50 16.4 68 9" fill="none" stroke="${SHADE}" stroke-width="1.6" stroke-linecap="round"/>${pompom(50, -25, 5.4, GOLD, GOLD_EDGE)}</g>`,
  },
  {
    id: 'beanie', label: 'Шапочка',
    svg: `<path d="M17 12C17-7 31-15 50-15C69-15 83-7 83 12Z" fill="${ACCENT}"/>`
      + `<path d="M31 8C31-3 36-10 42-13M50 8V-14M69 8C69-3 64-10 58-13" fill="none" stroke="white" stroke-opacity=".25" stroke-width="4.5" stroke-linecap="round"/>`
      + `<path d="M66-12.6C77-8 83-1 83 12H74C75 2 72-6 66-12.6Z" fill="${SHADE}"/>`
      + `<path d="M17 13Q50 1 83 13" fill="none" stroke="color-mix(in oklch,${ACCENT} 65%,black)" stroke-width="12" stroke-linecap="round"/>`
      + `<path d="M20 10.4Q50 .2 80 10.4" fill="none" stroke="white" stroke-opacity=".18" stroke-width="2" stroke-linecap="round"/>${pompom(50, -22, 8.6, FLUFF, FLUFF_SHADE)}`,
  },
  {
    id: 'santa', label: 'Дед Мороз',
    // Its tip bends over and hangs down with the pompom.
    svg: `<path d="M18 10C20-8 34-30 58-33C78-35 95-25 101-7L92-4C88-13 81-17 74-16C80-9 83 0 83 12Z" fill="${RED}"/>`
      + `<path d="M56-22C66-20 77-10 83 12L74 8C73-5 66-15 56-22ZM74-16C66-18 60-20 54-24C66-23 84-22 92-4C88-13 81-17 74-16Z" fill="${RED_SHADE}"/>`
      + `<path d="M29-3C33-13 40-21 49-25" fill="none" stroke="white" stroke-opacity=".22" stroke-width="4" stroke-linecap="round"/>`
      + `<path d="M16 13.5Q50 1.5 84 13.5" fill="none" stroke="${FLUFF_SHADE}" stroke-width="13" stroke-linecap="round"/>`
      + `<path d="M16 12Q50 0 84 12" fill="none" stroke="${FLUFF}" stroke-width="12" stroke-linecap="round"/>${pompom(98, -1, 8, FLUFF, FLUFF_SHADE)}`,
  },
  {
    id: 'crown', label: 'Корона',
    svg: `<path d="M27 7L22-18L37-7L50-25L63-7L78-18L73 7Q50 14 27 7Z" fill="${GOLD}" stroke="${GOLD_EDGE}" stroke-width="2" stroke-linejoin="round"/>`
      + `<path d="M27 7L26 1.4Q50 8.6 74 1.4L73 7Q50 14 27 7Z" fill="${GOLD_EDGE}"/>`
      + `<path d="M28-9L31 .5M45-11L41 1.6" stroke="white" stroke-opacity=".5" stroke-width="2" stroke-linecap="round"/>`
      + `<g fill="${GOLD}" stroke="${GOLD_EDGE}" stroke-width="1.6"><circle cx="22" cy="-19" r="3"/><circle cx="50" cy="-26" r="3.4"/><circle cx="78" cy="-19" r="3"/></g>`
      + `<path d="M50-8.5L54.5-3.5L50 2.5L45.5-3.5Z" fill="oklch(0.6 0.22 20)"/><circle cx="35.5" cy="-1.6" r="2.9" fill="oklch(0.55 0.17 250)"/><circle cx="64.5" cy="-1.6" r="2.9" fill="oklch(0.6 0.16 150)"/>`,
  },
  {
    id: 'tophat', label: 'Цилиндр',
    svg: `<g transform="rotate(9 50 6)" stroke="${RIM}" stroke-width="1.3"><ellipse cx="50" cy="6" rx="35" ry="7" fill="${DARK}"/><path d="M17 4.4Q50 15 83 4.4" fill="none" stroke="white" stroke-opacity=".16" stroke-width="1.4" stroke-linecap="round"/>`
      + `<path d="M31 5L28.5-24Q50-29 71.5-24L69 5Q50 11 31 5Z" fill="${DARK}"/><ellipse cx="50" cy="-24.6" rx="21.4" ry="3.4" fill="oklch(0.3 0.02 60)"/>`
      + `<path d="M30.4-3.4Q50 2.6 69.6-3.4L69 5Q50 11 31 5Z" fill="${ACCENT}" stroke="none"/><path d="M35-20L36.4-5" stroke="white" stroke-opacity=".2" stroke-width="3.4" stroke-linecap="round"/></g>`,
  },
  {
    id: 'bow', label: 'Бантик',
    svg: `<g transform="translate(73 5) rotate(18)"><g fill="oklch(0.66 0.21 0)"><path d="M0 1C-7-13-22-16-24-9C-25.4-4-25.4 5-24 9.4C-21 16-7 13 0 1Z"/><path d="M0 1C7-13 22-16 24-9C25.4-4 25.4 5 24 9.4C21 16 7 13 0 1Z"/></g>`
      + `<path d="M-5 .4L-17-4.6M-5 2L-16 6M5 .4L17-4.6M5 2L16 6" stroke="oklch(0.54 0.21 0)" stroke-width="2" stroke-linecap="round"/>`
      + `<path d="M-20-9.4Q-14-11-9-7M20-9.4Q14-11 9-7" fill="none" stroke="white" stroke-opacity=".4" stroke-width="1.8" stroke-linecap="round"/><rect x="-5.6" y="-5.4" width="11.2" height="12.6" rx="4.6" fill="oklch(0.54 0.21 0)"/></g>`,
  },
  {
    id: 'halo', label: 'Нимб',
    svg: `<g fill="none" stroke="${GOLD}"><ellipse cx="50" cy="-15" rx="24" ry="6.5" stroke-width="7" stroke-opacity=".35"/><ellipse cx="50" cy="-15" rx="24" ry="6.5" stroke-width="4"/></g>`,
  },
]

/** A ball of wool, lit from the upper left. */
function pompom(x: number, y: number, radius: number, colour: string, shade: string): string {
  // The shaded circle comes first, and a smaller one in the main colour covers it, shifted up and
  // to the left. For a radius of 8 the second has a radius of 6.88 and moves by 0.96 and 1.12,
  // which leaves a crescent about 2.6 thick at the lower right. At the upper left it reaches some
  // 0.4 past the first, so the ball is slightly larger than `radius` there. The function is
  // hoisted, which lets HATS call it before this point.
  return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${shade}"/><circle cx="${x - radius * 0.12}" cy="${y - radius * 0.14}" r="${radius * 0.86}" fill="${colour}"/>`
}
