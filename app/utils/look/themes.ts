/*
 * Holds the catalogue of themes, each a named set of appearances, and looks a theme up by id. An
 * appearance joins a full set of tokens with optional fonts, styles and art layers. Its tokens are
 * laid over the light or dark base, so a name left out of a palette keeps the base value. Both
 * terminal appearances come from one function that derives a palette from a hue and a chroma; as a
 * function declaration it can be called while the list above it is still being built.
 */
import { FOREST_DAY, FOREST_NIGHT } from '~/utils/look/art/forest'
import { GLASS_DARK, GLASS_LIGHT } from '~/utils/look/art/glass'
import type { LookLayer } from '~/utils/look/art/layers'
import { NEON_ART, NEON_CSS } from '~/utils/look/art/neon'
import { CELLS_ART, NOTEBOOK_CSS, RULES_ART } from '~/utils/look/art/notebook'
import { SAKURA_BLOOM, SAKURA_DUSK } from '~/utils/look/art/sakura'
import { SCANLINES, TERMINAL_CSS, TERMINAL_FONT } from '~/utils/look/art/terminal'
import { DARK_TOKENS, LIGHT_TOKENS, type LookMode, type LookTokens, tokens } from '~/utils/look/tokens'

/**
 * Only id, label, mode and tokens are required. Several entries spread an object from an art
 * module after their id, label and mode, so a field of the same name in that object would replace
 * theirs; tokens are written after the spread and win over it.
 */
export interface LookAppearance {
  /**
   * Unique only within its theme: `light` and `dark` occur in both `vesk` and `glass`, so an
   * appearance is identified by the theme's id together with its own.
   */
  id: string
  label: string
  /**
   * Set by hand beside the tokens and not derived from them. In this catalogue a light mode goes
   * with `LIGHT_TOKENS` as the base and a dark one with `DARK_TOKENS`; keep the two in step when
   * adding an appearance.
   */
  mode: LookMode
  /**
   * A complete set and not just the differences: `tokens()` has already merged the base in, so a
   * reader needs no fallback for a missing name.
   */
  tokens: LookTokens
  /** Of the whole page. */
  font?: string
  /** The family of headings; the interface brings it along. */
  heading?: string
  css?: string
  /** Under the page. */
  art?: LookLayer
  /** Over the page. */
  overlay?: LookLayer
  /** The sidebar floats as a rounded card. */
  sidebar?: 'card'
}

/**
 * The ids in `follows` name appearances of the same theme. They are plain strings, so the compiler
 * doesn't notice when an appearance is renamed and `follows` isn't. An appearance may also stay
 * out of it, as `black` does in `vesk`, where the system's choice leads only to `light` or `dark`.
 */
export interface LookTheme {
  /**
   * `findTheme` takes the first match, so of two themes with the same id the later one could never
   * be found.
   */
  id: string
  label: string
  about: string
  /** The first stands in for an unknown id. */
  appearances: readonly [LookAppearance, ...LookAppearance[]]
  /** Shown for a light and a dark system; only such themes can follow it. */
  follows?: { light: string; dark: string }
  /** Recoloured by the chosen accent. */
  accents?: boolean
}

/**
 * Both notebook appearances share this one palette. Colours are bare figures that `tokens()`
 * wraps: `0.975 0.012 95` becomes `oklch(0.975 0.012 95)`, while `shadow-rgb` stays three plain
 * channels. The halo values aren't listed, so they come from the light base, with an opacity of
 * 0.2 and a blur of 3px.
 */
const NOTEBOOK_TOKENS = tokens(LIGHT_TOKENS, {
  'canvas': '0.975 0.012 95', 'surface': '0.995 0.006 95', 'surface-2': '0.95 0.014 95',
  'ink': '0.3 0.06 265', 'ink-soft': '0.45 0.06 265', 'ink-faint': '0.6 0.04 260', 'line': '0.88 0.03 240',
  'accent': '0.5 0.17 262', 'accent-ink': '1 0 0', 'accent-soft': '0.93 0.035 250',
  'glow-a': '0.6 0.16 262', 'glow-b': '0.72 0.12 230', 'glow-c': '0.68 0.18 20', 'glow-d': '0.75 0.1 280', 'shadow-rgb': '30 40 80',
})
/**
 * The common part of two appearances, which add their own id, label and art after spreading it.
 * `as const` keeps `mode` and `sidebar` as the literals 'light' and 'card'; widened to `string`
 * they would no longer fit `LookAppearance`.
 */
const NOTEBOOK = { mode: 'light', tokens: NOTEBOOK_TOKENS, heading: '"Caveat", cursive', css: NOTEBOOK_CSS, sidebar: 'card' } as const

/** The first stands in for an unknown id. */
export const THEMES: readonly [LookTheme, ...LookTheme[]] = [
  {
    id: 'vesk', label: 'Веск', about: 'Спокойный и тёплый, как вечер с чаем', follows: { light: 'light', dark: 'dark' }, accents: true,
    appearances: [
      { id: 'light', label: 'Светлое', mode: 'light', tokens: LIGHT_TOKENS },
      { id: 'dark', label: 'Тёмное', mode: 'dark', tokens: DARK_TOKENS },
      {
        id: 'black', label: 'Black', mode: 'dark',
        tokens: tokens(DARK_TOKENS, {
          'canvas': '0 0 0', 'surface': '0.16 0.006 60', 'surface-2': '0.21 0.008 60', 'ink-faint': '0.54 0.01 65', 'line': '0.25 0.008 60',
          'orb-halo-opacity': '0.7', 'orb-halo-blur': '7px',
        }),
      },
    ],
  },
  {
    id: 'neon', label: 'Неон', about: 'Ночной город, вывески и мокрый асфальт',
    appearances: [{
      id: 'neon', label: 'Неон', mode: 'dark', art: NEON_ART, css: NEON_CSS, sidebar: 'card',
      tokens: tokens(DARK_TOKENS, {
        'canvas': '0.16 0.045 290', 'surface': '0.21 0.055 290', 'surface-2': '0.26 0.06 290',
        'ink': '0.96 0.02 300', 'ink-soft': '0.8 0.05 300', 'ink-faint': '0.62 0.07 295', 'line': '0.32 0.07 292',
        'accent': '0.72 0.24 350', 'accent-ink': '0.16 0.04 340', 'accent-soft': '0.33 0.12 345',
        'glow-a': '0.72 0.24 350', 'glow-b': '0.8 0.15 200', 'glow-c': '0.7 0.22 300', 'glow-d': '0.85 0.17 180', 'shadow-rgb': '10 0 30',
        'orb-halo-opacity': '0.75', 'orb-halo-blur': '8px', 'orb-halo-shift': '0%', 'orb-halo-scale': '1.05',
      }),
    }],
  },
  {
    id: 'notebook', label: 'Тетрадь', about: 'Бумага, поля и пометки от руки',
    appearances: [
      { ...NOTEBOOK, id: 'cells', label: 'В клетку', art: CELLS_ART },
      { ...NOTEBOOK, id: 'rules', label: 'В линейку', art: RULES_ART },
    ],
  },
  {
    id: 'forest', label: 'Лес', about: 'Мох, туман и тишина между деревьями', follows: { light: 'day', dark: 'night' },
    appearances: [
      {
        id: 'day', label: 'Утро', mode: 'light', ...FOREST_DAY,
        tokens: tokens(LIGHT_TOKENS, {
          'canvas': '0.97 0.014 130', 'surface': '0.995 0.006 120', 'surface-2': '0.945 0.02 135',
          'ink': '0.26 0.03 150', 'ink-soft': '0.44 0.03 150', 'ink-faint': '0.59 0.025 145', 'line': '0.89 0.022 135',
          'accent': '0.56 0.13 150', 'accent-soft': '0.93 0.045 140',
          'glow-a': '0.66 0.14 150', 'glow-b': '0.78 0.13 110', 'glow-c': '0.85 0.12 90', 'glow-d': '0.7 0.1 180', 'shadow-rgb': '30 55 35',
        }),
      },
      {
        id: 'night', label: 'Ночь', mode: 'dark', ...FOREST_NIGHT,
        tokens: tokens(DARK_TOKENS, {
          'canvas': '0.18 0.022 160', 'surface': '0.225 0.026 160', 'surface-2': '0.27 0.03 158',
          'ink': '0.95 0.015 130', 'ink-soft': '0.76 0.025 135', 'ink-faint': '0.57 0.03 145', 'line': '0.32 0.03 158',
          'accent': '0.76 0.14 145', 'accent-ink': '0.18 0.03 150', 'accent-soft': '0.32 0.06 150',
          'glow-a': '0.72 0.15 150', 'glow-b': '0.8 0.13 110', 'glow-c': '0.86 0.12 90', 'glow-d': '0.72 0.1 190',
        }),
      },
    ],
  },
  {
    id: 'sakura', label: 'Сакура', about: 'Лепестки, которые никуда не спешат', follows: { light: 'bloom', dark: 'dusk' },
    appearances: [
      {
        id: 'bloom', label: 'Цветение', mode: 'light', ...SAKURA_BLOOM,
        tokens: tokens(LIGHT_TOKENS, {
          'canvas': '0.975 0.014 350', 'surface': '0.997 0.004 350', 'surface-2': '0.95 0.022 350',
          'ink': '0.3 0.04 350', 'ink-soft': '0.47 0.045 350', 'ink-faint': '0.62 0.04 350', 'line': '0.9 0.025 350',
          'accent': '0.66 0.17 0', 'accent-soft': '0.94 0.04 355',
          'glow-a': '0.76 0.14 0', 'glow-b': '0.82 0.1 320', 'glow-c': '0.9 0.08 60', 'glow-d': '0.8 0.11 20', 'shadow-rgb': '90 30 50',
        }),
      },
      {
        id: 'dusk', label: 'Сумерки', mode: 'dark', ...SAKURA_DUSK,
        tokens: tokens(DARK_TOKENS, {
          'canvas': '0.2 0.035 330', 'surface': '0.25 0.04 330', 'surface-2': '0.3 0.045 330',
          'ink': '0.96 0.015 350', 'ink-soft': '0.8 0.035 350', 'ink-faint': '0.62 0.045 340', 'line': '0.36 0.045 330',
          'accent': '0.78 0.13 5', 'accent-ink': '0.2 0.04 350', 'accent-soft': '0.36 0.08 355',
          'glow-a': '0.76 0.15 0', 'glow-b': '0.72 0.13 310', 'glow-c': '0.85 0.1 50', 'glow-d': '0.75 0.12 340',
        }),
      },
    ],
  },
  {
    id: 'glass', label: 'Стекло', about: 'Прозрачные слои и мягкий свет сквозь них', follows: { light: 'light', dark: 'dark' }, accents: true,
    appearances: [
      {
        id: 'light', label: 'Светлое', mode: 'light', sidebar: 'card', ...GLASS_LIGHT,
        tokens: tokens(LIGHT_TOKENS, {
          'canvas': '0.93 0.03 290', 'surface': '1 0 0 / 0.3', 'surface-2': '1 0 0 / 0.42',
          'ink': '0.2 0.03 280', 'ink-soft': '0.36 0.035 280', 'ink-faint': '0.48 0.035 280', 'line': '1 0 0 / 0.75', 'shadow-rgb': '60 40 130',
        }),
      },
      {
        id: 'dark', label: 'Тёмное', mode: 'dark', sidebar: 'card', ...GLASS_DARK,
        tokens: tokens(DARK_TOKENS, {
          'canvas': '0.14 0.035 285', 'surface': '0.2 0.03 285 / 0.5', 'surface-2': '1 0 0 / 0.09',
          'ink': '0.98 0.01 290', 'ink-soft': '0.84 0.02 290', 'ink-faint': '0.74 0.025 290', 'line': '1 0 0 / 0.2', 'shadow-rgb': '5 0 25',
        }),
      },
    ],
  },
  {
    id: 'terminal', label: 'Терминал', about: 'Буквы, курсор и ничего лишнего',
    appearances: [terminal('green', 'Зелёный', 150, 0.16), terminal('amber', 'Янтарный', 75, 0.15)],
  },
]

export function findTheme(id: string): LookTheme {
  // The list's type demands at least one theme, so the fallback always exists and callers needn't
  // handle a missing one. An id that is no longer in the list therefore shows the first theme
  // instead of failing.
  return THEMES.find((theme) => theme.id === id) ?? THEMES[0]
}

/** One phosphor colour in all its strengths. */
function terminal(id: string, label: string, hue: number, chroma: number): LookAppearance {
  // Backgrounds keep a small fixed chroma and take only the hue, while text, line, accents and
  // glows scale with the given chroma. For green, hue 150 and chroma 0.16, the ink is `0.9 0.16
  // 150`, the accent has a chroma of about 0.208, and the glows spread over the hues 150, 135, 160
  // and 155. The shadow and the halo's shift and scale stay those of the dark base.
  return {
    id, label, mode: 'dark', font: TERMINAL_FONT, overlay: SCANLINES, css: TERMINAL_CSS,
    tokens: tokens(DARK_TOKENS, {
      'canvas': `0.13 0.01 ${hue}`, 'surface': `0.17 0.015 ${hue}`, 'surface-2': `0.22 0.02 ${hue}`,
      'ink': `0.9 ${chroma} ${hue}`, 'ink-soft': `0.75 ${0.9 * chroma} ${hue}`, 'ink-faint': `0.56 ${0.7 * chroma} ${hue}`, 'line': `0.3 ${0.4 * chroma} ${hue}`,
      'accent': `0.85 ${1.3 * chroma} ${hue}`, 'accent-ink': `0.13 0.01 ${hue}`, 'accent-soft': `0.27 ${0.6 * chroma} ${hue}`,
      'glow-a': `0.85 ${1.3 * chroma} ${hue}`, 'glow-b': `0.7 ${chroma} ${hue - 15}`, 'glow-c': `0.92 ${0.8 * chroma} ${hue + 10}`, 'glow-d': `0.6 ${chroma} ${hue + 5}`,
      'orb-halo-opacity': '0.7', 'orb-halo-blur': '7px',
    }),
  }
}
