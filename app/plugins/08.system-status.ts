/*
 * Starts `watchSystemStatus` after mounting, with the Nuxt context restored.
 */
import { watchSystemStatus } from '~/composables/shell/watchSystemStatus'

export default defineNuxtPlugin((nuxtApp) => {
  nuxtApp.hook('app:mounted', () => { nuxtApp.runWithContext(watchSystemStatus) })
})
