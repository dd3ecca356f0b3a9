/*
 * Starts chat notifications, but only in the desktop app.
 */
import { isDesktop } from '~/composables/shell/desktop'
import { notifyOfChats } from '~/composables/shell/notifyOfChats'

export default defineNuxtPlugin(() => {
  if (isDesktop()) notifyOfChats()
})
