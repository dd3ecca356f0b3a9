/*
 * Starts `followHost` in the desktop app; a browser skips it.
 */
import { isDesktop } from '~/composables/shell/desktop'
import { followHost } from '~/composables/shell/followHost'

export default defineNuxtPlugin(() => {
  if (isDesktop()) followHost()
})
