/** Colours that the mascot's things share. */
export const DARK = 'oklch(0.18 0.02 60)'
export const RED = 'oklch(0.58 0.2 25)'
export const RED_SHADE = 'oklch(0.48 0.18 25)'
export const GOLD = 'oklch(0.84 0.15 88)'
export const GOLD_EDGE = 'oklch(0.64 0.13 70)'
export const ACCENT = 'var(--accent)'
