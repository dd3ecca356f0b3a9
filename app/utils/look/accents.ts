/*
 * Turns one hue into the accent, its ink, its soft ground and four glows of a theme. An id is
 * first resolved to an accent, whose chroma scales all tinted colours and whose hue is turned a
 * little for each. The given tokens are left unchanged.
 */
import type { LookMode, LookTokens } from '~/utils/look/tokens'

export interface LookAccent {
  id: string
  label: string
  /** Degrees. */
  hue: number
  /**
   * Left out, it counts as `FULL_CHROMA`.
   */
  chroma?: number
  /** Needs dark ink on it. */
  light?: boolean
}

/** In the order of the swatches; the first stands in for an unknown id. */
export const ACCENTS: readonly LookAccent[] = [
  { id: 'sky', label: 'Небо', hue: 245, chroma: 0.15 },
  { id: 'coral', label: 'Коралл', hue: 37 },
  { id: 'tangerine', label: 'Мандарин', hue: 58 },
  { id: 'sun', label: 'Солнце', hue: 88, light: true },
  { id: 'mint', label: 'Мята', hue: 165 },
  { id: 'sea', label: 'Море', hue: 235 },
  { id: 'iris', label: 'Ирис', hue: 285 },
  { id: 'fuchsia', label: 'Фуксия', hue: 345 },
  { id: 'graphite', label: 'Графит', hue: 60, chroma: 0.015 },
]

const FULL_CHROMA = 0.19

export function findAccent(id: string): LookAccent {
  return ACCENTS.find((accent) => accent.id === id) ?? ACCENTS[0]!
}

/** A copy of the tokens in the accent's hue. */
export function applyAccent(tokens: LookTokens, mode: LookMode, accent: LookAccent): LookTokens {
  const { hue } = accent
  const isDark = mode === 'dark'
  // 1 for a full accent, about 0.08 for graphite, whose glows thus turn nearly grey too.
  const strength = (accent.chroma ?? FULL_CHROMA) / FULL_CHROMA
  // The remainder of a negative number is negative in JavaScript, hence the second one: coral's 37
  // - 47 = -10 becomes 350.
  const colour = (lightness: number, chroma: number, turn = 0) =>
    `oklch(${lightness} ${(chroma * strength).toFixed(3)} ${(((hue + turn) % 360) + 360) % 360})`

  // The spread comes first, so that the accent's colours replace those of the tokens.
  return {
    ...tokens,
    'accent': colour(accentLightness(accent, isDark), isDark ? 0.165 : 0.19),
    'accent-ink': isDark || accent.light ? colour(0.2, 0.02) : 'oklch(1 0 0)',
    'accent-soft': isDark ? colour(0.32, 0.06, 2) : colour(0.948, 0.038, 13),
    'glow-a': colour(0.74, 0.17, 1),
    'glow-b': colour(0.78, 0.15, -47),
    'glow-c': colour(0.86, 0.15, 48),
    'glow-d': colour(0.8, 0.13, 23),
  }
}

/**
 * The order matters: light accents are settled before the greyish and green ones. Graphite goes
 * from 0.38 in light mode to 0.82 in dark, to stand under white and dark ink in turn.
 */
function accentLightness({ hue, chroma = FULL_CHROMA, light }: LookAccent, isDark: boolean): number {
  if (light) return isDark ? 0.84 : 0.8
  if (chroma < 0.05) return isDark ? 0.82 : 0.38
  if (isDark) return 0.73
  // Greens look brighter than they measure.
  return hue > 150 && hue < 200 ? 0.62 : 0.665
}
