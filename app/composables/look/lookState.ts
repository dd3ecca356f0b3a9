import { readStored } from '~/composables/kit/browserStorage'
import { applyAccent, findAccent } from '~/utils/look/accents'
import { appearanceCss } from '~/utils/look/appearance-css'
import { appearanceChoice as chooseAppearance, defaultLook, LOOK_VERSION, type LookState, readLook, resolveAppearance, type SyncedLook } from '~/utils/look/look-state'
import { findTheme, type LookAppearance } from '~/utils/look/themes'
import type { LookTokens } from '~/utils/look/tokens'

const state = reactive<LookState>({ ...defaultLook(), ...readLook(readStored('vesk:look')) })

/** The look of this page. `changeLook` changes theme, appearance and accent; text scale and festive are written directly. */
export const useLookState = (): LookState => state

const darkScheme = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
const isSystemDark = ref(darkScheme?.matches ?? false)
darkScheme?.addEventListener('change', ({ matches }) => { isSystemDark.value = matches })

export const systemDark = computed(() => isSystemDark.value)
export const currentAppearance = computed(() => resolveAppearance(state.theme, appearanceChoice(state.theme), systemDark.value))
export const currentMode = computed(() => currentAppearance.value.mode)
export const cardSidebar = computed(() => currentAppearance.value.sidebar === 'card')

export function appearanceChoice(themeId: string): string {
  return chooseAppearance(themeId, state.appearance)
}

/** In the chosen accent, where the theme takes one. */
export function appearanceTokens(themeId: string, appearance: LookAppearance): LookTokens {
  if (!findTheme(themeId).accents) return appearance.tokens
  return applyAccent(appearance.tokens, appearance.mode, findAccent(state.accent))
}

export function lookCss(themeId: string, appearance: LookAppearance): string {
  return appearanceCss(appearance, appearanceTokens(themeId, appearance))
}

/** The look as other devices get it. Records are compared by their text, so the order of the fields counts. */
export function lookSnapshot(): SyncedLook {
  return { theme: state.theme, appearance: { ...state.appearance }, accent: state.accent, v: LOOK_VERSION, festive: state.festive !== false }
}

/** Takes over what a received look holds. */
export function mergeLook(look: unknown): void {
  const { theme, appearance, accent, festive } = readLook(look)
  if (theme !== undefined) state.theme = theme
  if (festive !== undefined) state.festive = festive
  if (appearance) state.appearance = appearance
  if (accent !== undefined) state.accent = accent
}
