/*
 * Loads four desktop modules side by side and starts them in a fixed order once all have arrived.
 */
import { isDesktop } from '~/composables/service/desktop'

/** What only the app's window needs; a browser doesn't load it. */
export default defineNuxtPlugin(async (nuxtApp) => {
  if (!isDesktop()) return
  const [{ saveDownloadsThroughHost }, { routeLinksThroughHost }, { notifyOfChats }, { followHost }] = await Promise.all([
    import('~/composables/files/hostDownloads'),
    import('~/composables/shell/hostLinks'),
    import('~/composables/shell/notifyOfChats'),
    import('~/composables/shell/followHost'),
  ])
  // The Nuxt context may be gone after the `await`, and composables need it.
  nuxtApp.runWithContext(() => {
    saveDownloadsThroughHost()
    routeLinksThroughHost()
    notifyOfChats()
    followHost()
  })
})
