/*
 * Turns the sidebar part of the domain's configuration into store state, with a read-only computed
 * twin for each switch.
 */
import { defineStore } from 'pinia'
import { useDomainConfig } from '~/composables/service/useDomainConfig'

/** What the domain lets the sidebar show. */
export const useSidebarStore = defineStore('sidebar', () => {
  // Read once, when the store is created; later changes of the configuration don't arrive here.
  // Without one, each switch is off.
  const domain = useDomainConfig().value?.sidebar
  const enabled = ref(domain?.enabled ?? false)
  const catalogEnabled = ref(domain?.catalog_enabled ?? false)
  const appDownloadEnabled = ref(domain?.app_download_enabled ?? false)
  const supportEnabled = ref(domain?.support_enabled ?? false)
  const supportUrl = ref(domain?.support_url ?? '')

  return {
    enabled, catalogEnabled, appDownloadEnabled, supportEnabled, supportUrl,
    active: computed(() => enabled.value),
    catalogActive: computed(() => catalogEnabled.value),
    appDownloadActive: computed(() => appDownloadEnabled.value),
    supportActive: computed(() => supportEnabled.value),
  }
})
