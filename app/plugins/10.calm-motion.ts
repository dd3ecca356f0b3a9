import { followCalmMotion } from '~/composables/settings/interfacePrefs'

/** On every screen, also where there is no layout. */
export default defineNuxtPlugin(() => followCalmMotion())
