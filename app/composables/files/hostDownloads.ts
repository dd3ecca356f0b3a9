/*
 * Replaces the page's download handler with one that passes name and bytes to the host and reports
 * the outcome in a toast.
 */
import { desktopInvoke } from '~/composables/service/desktop'
import { setDownloadHandler } from '~/utils/files/download-blob'

/** In the app's window every saved file goes through the host's dialog, and a toast tells how it ended. */
export function saveDownloadsThroughHost(): void {
  // Both are fetched now, since the handler runs later, outside the Nuxt context.
  const { t } = useNuxtApp().$i18n
  const toast = useToast()

  setDownloadHandler(async (blob, name) => {
    try {
      const path = await desktopInvoke<string | null>('save_file', { name, data: new Uint8Array(await blob.arrayBuffer()) })
      // Without a path nothing is announced.
      if (path) showSaved(path)
    } catch (failure) {
      toast.add({
        title: t('desktop.files.saveFailed'), description: (failure as Error).message,
        color: 'error', icon: 'i-lucide-x',
      })
    }
  })

  function showSaved(path: string) {
    toast.add({
      title: t('desktop.files.saved'), description: path, color: 'success', icon: 'i-lucide-check',
      actions: [{
        label: t('desktop.files.showInFolder'),
        // The file is already saved, so a failure here stays silent.
        onClick: () => { desktopInvoke('reveal_file', { path }).catch(() => {}) },
      }],
    })
  }
}
