/*
 * Turns a failed start of the microphone into the options of an error toast. The name of the
 * failure decides on one of three reasons, which picks the texts and, on macOS, whether a button
 * opens the settings.
 */
import { desktopInvoke } from '~/composables/service/desktop'

/** Why the microphone didn't start, and what helps. */
export function microphoneErrorToast(failure: unknown) {
  const { t } = useNuxtApp().$i18n
  const reason = reasonOf(failure)
  // Only macOS has a place for this permission.
  const hasSettings = reason === 'denied' && window.veskDesktop?.platform === 'darwin'
  return {
    title: t(`desktop.mic.${reason}`),
    description: t(`desktop.mic.${reason}Hint`),
    color: 'error' as const,
    icon: 'i-lucide-mic-off',
    ...(hasSettings && {
      actions: [{ label: t('desktop.mic.openSettings'), onClick: () => { desktopInvoke('open_microphone_settings').catch(() => {}) } }],
    }),
  }
}

function reasonOf(failure: unknown): 'notFound' | 'busy' | 'denied' {
  const name = (failure as { name?: string } | null)?.name
  if (name === 'NotFoundError' || name === 'OverconstrainedError') return 'notFound'
  // Any other failure, even null or one without a name, counts as denied.
  return name === 'NotReadableError' || name === 'AbortError' ? 'busy' : 'denied'
}
