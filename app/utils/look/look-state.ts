import { findTheme, type LookAppearance } from '~/utils/look/themes'

/** What the user chose for the next design. */
export interface LookState {
  v?: number
  theme: string
  /** By theme: an appearance of it, or `system`. */
  appearance: Record<string, string>
  accent: string
  /** Of the texts in a chat. */
  textScale: number
  /** Seasonal decorations; only `false` turns them off. */
  festive?: boolean
}

/** The part that follows the user to other devices. */
export type SyncedLook = Pick<LookState, 'theme' | 'appearance' | 'accent' | 'v' | 'festive'>

export const LOOK_VERSION = 2
export const DEFAULT_ACCENT = 'sky'

export function defaultLook(): LookState {
  return { theme: 'vesk', appearance: {}, accent: DEFAULT_ACCENT, textScale: 1 }
}

/** What a stored or received record holds of a look; a field of the wrong type is left out. */
export function readLook(record: unknown): Partial<LookState> {
  if (typeof record !== 'object' || !record) return {}
  const { v, theme, appearance, accent, textScale, festive } = record as Record<string, unknown>
  const look: Partial<LookState> = {}
  if (typeof v === 'number') look.v = v
  if (typeof theme === 'string') look.theme = theme
  if (typeof appearance === 'object' && appearance && !Array.isArray(appearance)) {
    look.appearance = Object.fromEntries(Object.entries(appearance).filter(([, choice]) => typeof choice === 'string'))
  }
  // Until version 2 coral was what nobody had chosen.
  if (typeof accent === 'string') look.accent = !look.v && accent === 'coral' ? DEFAULT_ACCENT : accent
  if (typeof textScale === 'number' && textScale > 0) look.textScale = textScale
  if (typeof festive === 'boolean') look.festive = festive
  return look
}

/** `system` or an appearance of the theme: the stored choice where the theme has it, else the theme's own. */
export function appearanceChoice(themeId: string, stored: Record<string, string>): string {
  const { id, appearances, follows } = findTheme(themeId)
  const choice = Object.hasOwn(stored, id) ? stored[id] : undefined
  if (choice === 'system' && follows) return choice
  if (choice !== undefined && appearances.some((appearance) => appearance.id === choice)) return choice
  return follows ? 'system' : appearances[0].id
}

export function resolveAppearance(themeId: string, choice: string, isDark: boolean): LookAppearance {
  const { appearances, follows } = findTheme(themeId)
  const id = choice === 'system' && follows ? follows[isDark ? 'dark' : 'light'] : choice
  return appearances.find((appearance) => appearance.id === id) ?? appearances[0]
}

/** Worth telling the service about when it has no look of this user yet. */
export function isNonDefaultLook(look: SyncedLook): boolean {
  if (look.theme !== 'vesk' || look.accent !== DEFAULT_ACCENT || look.festive === false) return true
  return Object.entries(look.appearance).some(([theme, choice]) => choice !== appearanceChoice(theme, {}))
}
