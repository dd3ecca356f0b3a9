/** One eye around its own centre. `ball`, `iris` and `glint` are coloured by the mascot's drawing. */
export interface EyeStyle { id: string; label: string; svg: string }

/**
 * Later parts of a style cover earlier ones. For the cat the iris comes first and the ball is a
 * narrow slit on it, 2.4 by 9 within 8.5 by 11; swapped, the iris would hide the slit. The tuple
 * type promises at least one style, so the first can be used without a check.
 */
export const EYE_STYLES: readonly [EyeStyle, ...EyeStyle[]] = [
  { id: 'classic', label: 'Обычные', svg: `${ellipse('ball', 8.5, 11)}${glint(3, -5, 3.2)}` },
  { id: 'anime', label: 'Аниме', svg: `${ellipse('ball', 9.5, 12.5)}${glint(3.4, -5.6, 3.8)}${glint(-3.6, 5, 1.7)}` },
  { id: 'beads', label: 'Бусинки', svg: `${ellipse('ball', 6.2, 6.2)}${glint(2, -2.4, 1.9)}` },
  { id: 'cat', label: 'Кошачьи', svg: `${ellipse('iris', 8.5, 11)}${ellipse('ball', 2.4, 9)}${glint(3, -5, 2.4)}` },
  {
    id: 'stars', label: 'Звёздочки',
    svg: `<path class="ball" d="M0-11.4L3.2-4.4L10.9-3.5L5.2 1.7L6.7 9.2L0 5.5L-6.7 9.2L-5.2 1.7L-10.9-3.5L-3.2-4.4Z" stroke="var(--eye)" stroke-width="2.4" stroke-linejoin="round"/>${glint(1.6, -3.2, 1.6)}`,
  },
  {
    id: 'hearts', label: 'Сердечки',
    svg: `<path class="ball" d="M0 10.5C-7 5.6-13 1-13-4.2C-13-8-10.2-10.5-6.9-10.5C-3.9-10.5-1.2-8.9 0-6.2C1.2-8.9 3.9-10.5 6.9-10.5C10.2-10.5 13-8 13-4.2C13 1 7 5.6 0 10.5Z"/>${glint(-4.6, -5.6, 2)}`,
  },
]

/**
 * Any colour goes with any style, because the drawings name only classes and `--eye` and hold no
 * colour of their own.
 */
export interface EyeColor { id: string; label: string; color: string }

export const EYE_COLORS: readonly [EyeColor, ...EyeColor[]] = [
  { id: 'ink', label: 'Тёмные', color: 'oklch(0.16 0.01 30)' },
  { id: 'brown', label: 'Карие', color: 'oklch(0.38 0.08 55)' },
  { id: 'blue', label: 'Голубые', color: 'oklch(0.48 0.15 245)' },
  { id: 'green', label: 'Зелёные', color: 'oklch(0.5 0.13 155)' },
  { id: 'violet', label: 'Фиолетовые', color: 'oklch(0.46 0.17 300)' },
  { id: 'pink', label: 'Розовые', color: 'oklch(0.58 0.2 0)' },
  { id: 'gold', label: 'Золотые', color: 'oklch(0.66 0.14 78)' },
]

/**
 * This has to remain a function declaration: EYE_STYLES calls it above while the module loads, and
 * a `const` would not be ready yet.
 */
function ellipse(name: 'ball' | 'iris', rx: number, ry: number): string {
  // Without `cx` and `cy` the ellipse sits at 0 0, the centre of the eye.
  return `<ellipse class="${name}" rx="${rx}" ry="${ry}"/>`
}

/**
 * The offset is from the centre of the eye and y grows downwards, so 3 and -5 put the glint at the
 * upper right.
 */
function glint(x: number, y: number, radius: number): string {
  return `<circle class="glint" cx="${x}" cy="${y}" r="${radius}"/>`
}
