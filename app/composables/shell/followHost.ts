/*
 * Connects the desktop host with the router, the app store and the composer's shared state. Events
 * from the host become navigation, open settings, a handed-over question, files or a copied link;
 * in the other direction the current mode goes to the window. Texts and files are put into shared
 * state only after the move to the start page.
 */
import { useOpenedFiles, useQuickAsk } from '~/composables/composer/handedOver'
import { currentMode } from '~/composables/look/lookState'
import { desktopInvoke, desktopListen } from '~/composables/service/desktop'
import { useAppStore } from '~/stores/app'

interface OpenedFiles { files: { name: string; type: string; data: Uint8Array<ArrayBuffer> }[]; skipped: string[] }

/** Does what menus, tray, quick ask and opened files ask of the interface, and gives the window the look's light or dark. */
export function followHost(): void {
  const router = useRouter()
  const toast = useToast()
  const app = useAppStore()
  const quickAsk = useQuickAsk()
  const openedFiles = useOpenedFiles()
  const { webUrl } = useRuntimeConfig().public
  const { t } = useNuxtApp().$i18n

  async function takeFiles() {
    // A failed call counts as no files, so the start goes on quietly.
    const { files, skipped } = await desktopInvoke<OpenedFiles>('open_files_take').catch((): OpenedFiles => ({ files: [], skipped: [] }))
    // Told before the check for files, since all of them may have been skipped.
    if (skipped.length) {
      toast.add({ title: t('desktop.files.openSkipped'), description: t('desktop.files.openSkippedHint', { names: skipped.join(', ') }), color: 'warning' })
    }
    if (!files.length) return
    await router.push('/')
    openedFiles.value = files.map(({ name, type, data }) => new File([data], name, { type }))
  }

  async function copyLink(path: string) {
    // Shown in both toasts, so the link can still be copied by hand when the clipboard refuses.
    const link = webUrl + path
    try {
      await navigator.clipboard.writeText(link)
      toast.add({ title: t('desktop.link.copied'), description: link, color: 'success' })
    } catch {
      toast.add({ title: t('desktop.link.copyFailed'), description: link, color: 'error' })
    }
  }

  void desktopListen<string>('app://navigate', (path) => void router.push(path))
  void desktopListen('app://open-settings', () => app.openSettings())
  void desktopListen<unknown>('app://quick-ask', async (text) => {
    // The payload is not taken on faith: anything but a text with visible characters is dropped.
    // The text itself is passed on untrimmed.
    if (typeof text !== 'string' || !text.trim()) return
    await router.push('/')
    quickAsk.value = text
  })
  void desktopListen('app://open-files', takeFiles)
  void desktopListen<string>('app://copy-link', copyLink)
  // Files may have been opened before the listener above existed, so they are also asked for once
  // at the start.
  void takeFiles()
  // Immediate, because the window needs the mode before it first changes.
  watch(currentMode, (theme) => { desktopInvoke('set_window_theme', { theme }).catch(() => {}) }, { immediate: true })
}
