/*
 * Finds the translated names and descriptions of themes, accents and appearances by building
 * message keys from their ids. An id is therefore part of a key, and renaming one needs the same
 * change in the messages.
 */
import type { LookAccent } from '~/utils/look/accents'
import type { LookAppearance, LookTheme } from '~/utils/look/themes'
import type { Translate } from '~/utils/kit/translate'

const KEYS = 'settings.appearance'

export const themeLabel = (theme: LookTheme, translate: Translate) => translate(`${KEYS}.themes.${theme.id}.label`)
export const themeAbout = (theme: LookTheme, translate: Translate) => translate(`${KEYS}.themes.${theme.id}.about`)
export const accentLabel = (accent: LookAccent, translate: Translate) => translate(`${KEYS}.accents.${accent.id}`)
export const appearanceLabel = (theme: LookTheme, appearance: LookAppearance, translate: Translate) =>
  translate(`${KEYS}.themes.${theme.id}.appearances.${appearance.id}`)

/** What can be chosen in the theme, in one line. */
export function themeCaption({ appearances, follows, accents }: LookTheme, translate: Translate): string {
  const variants = () => translate(`${KEYS}.caption.variants`, { n: appearances.length }, appearances.length)
  // Without `follows` there is no choice between light and dark to offer, so a single appearance
  // is described by its mode.
  if (!follows) {
    return appearances.length > 1 ? variants() : translate(`${KEYS}.caption.${appearances[0].mode === 'dark' ? 'darkOnly' : 'lightOnly'}`)
  }
  // Three appearances are counted, while exactly two are named as light and dark.
  const choice = appearances.length > 2 ? variants() : translate(`${KEYS}.caption.lightAndDark`)
  return accents ? `${choice} · ${translate(`${KEYS}.caption.accent`)}` : choice
}
