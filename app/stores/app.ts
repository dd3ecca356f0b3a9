import { defineStore } from 'pinia'
import { useDomainConfig } from '~/composables/service/useDomainConfig'

/** The app's name and pictures, and the dialogs that any screen may open. */
export const useAppStore = defineStore('app', () => {
  const domain = useDomainConfig().value?.app
  const title = ref(domain?.title ?? '')
  const imageUrl = ref(domain?.image_url ?? '')
  const faviconUrl = ref(domain?.favicon_url ?? '')

  const authShown = ref(false)
  const authReturnTo = ref<string | null>(null)
  const authReason = ref<string | null>(null)
  const paywallShown = ref(false)
  const whatsNewShown = ref(false)
  const logoutConfirmShown = ref(false)
  const balanceInfoShown = ref(false)
  const settingsShown = ref(false)
  const settingsSection = ref<string | null>(null)

  /** Asks to sign in, with a text that tells why; `returnTo` is where to go on afterwards. */
  function requestAuth(reason?: string, returnTo?: string) {
    authReason.value = reason ?? null
    if (returnTo) authReturnTo.value = returnTo
    authShown.value = true
  }

  function openSettings(section?: string) {
    settingsSection.value = section ?? null
    settingsShown.value = true
  }

  return {
    title, imageUrl, faviconUrl,
    authShown, authReturnTo, authReason, paywallShown, whatsNewShown, logoutConfirmShown, balanceInfoShown, settingsShown, settingsSection,
    requestAuth, openSettings,
  }
})
