/*
 * Keeps the shared service status fresh and turns an update into the unavailable flag that pauses
 * the interface. The status comes from pushed messages and from requests made at the start, each
 * minute while visible, on return to the page and when the network is back. A change of updating
 * starts the pause, which first waits for streaming replies. The same test for a running reply is
 * handed to the required app update.
 */
import { listenSystemStatus, refreshSystemStatus, useSystemStatus } from '~/composables/service/systemStatus'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useRequiredUpdate } from '~/composables/shell/useRequiredUpdate'
import { useChatsStore } from '~/stores/chats'

const POLL = 60_000
const REPLY_CHECK = 1000
const LONGEST_REPLY = 600_000
const TOAST = 'system-update'

/** Follows the service's status for the life of the page: pauses the interface for an update, but lets a running reply end. */
export function watchSystemStatus(): void {
  const status = useSystemStatus()
  const unavailable = useServiceUnavailable()
  const chats = useChatsStore()
  const toast = useToast()
  const { t } = useNuxtApp().$i18n
  const update = useRequiredUpdate(isReplying)
  // Guards the wait, so that a status that flips during it can't start a second loop and toast.
  let isWaiting = false

  watch(() => status.value?.updating, (updating) => {
    if (updating && !unavailable.value && !isWaiting) void pause()
  })

  async function pause() {
    if (isReplying()) {
      isWaiting = true
      toast.add({
        id: TOAST, duration: 0, icon: 'i-lucide-coffee',
        title: t('panel.pause.soon'), description: t('panel.pause.soonHint'),
      })
      // Looks once a second and gives up after 600 rounds, about ten minutes, so that a reply
      // stuck in streaming can't hold off the pause forever.
      for (let waited = 0; isReplying() && waited < LONGEST_REPLY; waited += REPLY_CHECK) {
        await new Promise((resolve) => setTimeout(resolve, REPLY_CHECK))
      }
      toast.remove(TOAST)
      isWaiting = false
    }
    // Asked again, because the update may have ended during the wait.
    if (status.value?.updating) unavailable.value = true
  }

  function isReplying(): boolean {
    return Object.values(chats.messages).some(({ messages }) => messages.some((message) => message.streaming))
  }

  async function refresh() {
    if (!unavailable.value) await refreshSystemStatus(status)
    await update.check()
  }
  const refreshShown = () => { if (document.visibilityState === 'visible') void refresh() }

  listenSystemStatus((next) => { status.value = next })
  void refresh()
  setInterval(refreshShown, POLL)
  document.addEventListener('visibilitychange', refreshShown)
  addEventListener('online', () => { void refresh() })
}
