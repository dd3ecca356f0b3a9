/** The colours and measures that every screen of the next design is painted with, in the order in which they are written out. */
export interface LookTokens {
  'canvas': string
  'surface': string
  'surface-2': string
  'ink': string
  'ink-soft': string
  'ink-faint': string
  'line': string
  'accent': string
  'accent-ink': string
  'accent-soft': string
  'glow-a': string
  'glow-b': string
  'glow-c': string
  'glow-d': string
  /** Three channels for `rgb(var(--shadow-rgb)/0.3)`. */
  'shadow-rgb': string
  'orb-halo-opacity': string
  'orb-halo-blur': string
  'orb-halo-shift': string
  'orb-halo-scale': string
}

export type LookMode = 'light' | 'dark'

/** As CSS custom properties. The splash reads their values from plain text, so they stay as they are. */
export function tokensToCssVars(tokens: LookTokens): Record<`--${string}`, string> {
  return Object.fromEntries(Object.entries(tokens).map(([name, value]) => [`--${name}`, value]))
}

/** Colours are given as the figures of `oklch()`; what isn't a colour is taken as it stands. */
export function tokens(base: LookTokens, own: Partial<LookTokens>): LookTokens {
  const written = Object.entries(own).map(([name, value]) => [name, isColour(name) ? `oklch(${value})` : value])
  return { ...base, ...Object.fromEntries(written) }
}

function isColour(name: string): boolean {
  return name !== 'shadow-rgb' && !name.startsWith('orb-')
}

export const LIGHT_TOKENS = tokens({} as LookTokens, {
  'canvas': '0.983 0.008 80',
  'surface': '1 0 0',
  'surface-2': '0.962 0.009 75',
  'ink': '0.24 0.014 55',
  'ink-soft': '0.46 0.013 58',
  'ink-faint': '0.6 0.012 62',
  'line': '0.905 0.011 70',
  'accent': '0.665 0.19 37',
  'accent-ink': '1 0 0',
  'accent-soft': '0.948 0.038 50',
  'glow-a': '0.74 0.17 38',
  'glow-b': '0.78 0.15 350',
  'glow-c': '0.86 0.15 85',
  'glow-d': '0.8 0.13 60',
  'shadow-rgb': '70 45 25',
  'orb-halo-opacity': '0.2',
  'orb-halo-blur': '3px',
  'orb-halo-shift': '9%',
  'orb-halo-scale': '0.92',
})

export const DARK_TOKENS = tokens(LIGHT_TOKENS, {
  'canvas': '0.185 0.01 60',
  'surface': '0.235 0.011 60',
  'surface-2': '0.28 0.011 60',
  'ink': '0.965 0.006 75',
  'ink-soft': '0.76 0.01 70',
  'ink-faint': '0.56 0.01 65',
  'line': '0.33 0.01 60',
  'accent': '0.73 0.165 40',
  'accent-ink': '0.2 0.02 40',
  'accent-soft': '0.32 0.06 42',
  'shadow-rgb': '0 0 0',
  'orb-halo-opacity': '0.55',
  'orb-halo-blur': '6px',
  'orb-halo-shift': '0%',
  'orb-halo-scale': '1',
})
