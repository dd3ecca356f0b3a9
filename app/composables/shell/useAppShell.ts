/*
 * Subscribes to the user's live news while the shell is mounted and turns it into toasts, each
 * with a button to the page concerned where there is one. Runs of tasks also go to the system's
 * notifications, and messages of personas first refresh the list of dialogs. Channels are joined
 * on mount and left before unmount. Besides news, it stops stray file drops and loads the handling
 * of special addresses when one is present.
 */
import { useEventListener } from '@vueuse/core'
import { useBalanceChannel } from '~/composables/account/useBalanceChannel'
import { usePersonaDialogs } from '~/composables/personas/usePersonaDialogs'
import { type PersonaMessage, usePersonaMessages } from '~/composables/personas/usePersonaMessages'
import { listenAsUser } from '~/composables/service/listenAsUser'
import { useDesktopNotifications } from '~/composables/shell/useDesktopNotifications'
import { useSessionEnded } from '~/composables/shell/useSessionEnded'
import { useUserChannel } from '~/composables/shell/useUserChannel'
import { type ScheduleRunEvent, useScheduleRunListener } from '~/composables/tasks/useScheduleRunListener'
import { useSchedulesStore } from '~/stores/schedules'

/** What goes on around every page of both designs: news of the user's chats, tasks, apps and personas, and wishes in the address. */
export function useAppShell(): void {
  const { t } = useI18n()
  const toast = useToast()
  const router = useRouter()
  const schedules = useSchedulesStore()
  const { notifyScheduleRun } = useDesktopNotifications()
  const dialogs = usePersonaDialogs()
  const userChannel = useUserChannel()
  const balance = useBalanceChannel()
  const { onRun } = useScheduleRunListener()
  const { onMessage } = usePersonaMessages()
  const opening = (path: string) => [{ label: t('sidebar.shell.open'), onClick: () => void router.push(path) }]

  function tellOfRun(run: ScheduleRunEvent) {
    // Before the check for silence: a silent run changes the unseen count too, it just isn't
    // announced.
    void schedules.refreshUnseen()
    if (run.silent) return
    notifyScheduleRun(run)
    const isDone = run.status === 'succeeded'
    // The reason for a pause comes first, even after a success. Otherwise a success has no
    // description, and a failure shows its error if there is one.
    toast.add({
      title: t(`sidebar.shell.${isDone ? 'scheduleDone' : 'scheduleFailed'}`, { title: run.title }),
      description: run.paused || (isDone ? undefined : run.error ?? undefined),
      icon: 'i-lucide-calendar', color: isDone ? 'success' : 'warning', actions: opening(`/tasks/${run.schedule}`),
    })
  }

  async function tellOfPersona({ persona, chat, text }: PersonaMessage) {
    await dialogs.refresh()
    // Read after the refresh, as the user may have moved on meanwhile.
    const { name, params } = router.currentRoute.value
    // The route holds the id as text, so 7 and "7" have to match. With that persona's page open
    // the message is marked as read instead of announced.
    if (name === 'personas-id' && String(params.id) === String(persona.id)) return dialogs.markRead(chat, true)
    toast.add({
      title: persona.name, description: text, actions: opening(`/personas/${persona.id}`),
      ...(persona.avatar_url ? { avatar: { src: persona.avatar_url, alt: persona.name } } : { icon: 'i-lucide-message-circle' }),
    })
  }

  function tellOfApp({ title, text, work }: { title: string; text?: string; work?: string | number }) {
    // Without `work` the spread adds nothing, and the toast has no button.
    toast.add({ title, description: text, icon: 'i-lucide-bell', ...(work && { actions: opening(`/works/${work}`) }) })
  }

  // Does nothing until the mount replaces it, so the cleanup can call it regardless.
  let leaveApps = () => {}
  onMounted(() => {
    userChannel.subscribe()
    balance.subscribe()
    void schedules.refreshUnseen()
    onRun(tellOfRun)
    onMessage(tellOfPersona)
    leaveApps = listenAsUser({ '.app.notify': tellOfApp })
  })
  onBeforeUnmount(() => {
    userChannel.leave()
    balance.leave()
    leaveApps()
  })

  // A file that is dropped where nobody takes it would replace the whole app.
  useEventListener(window, 'dragover', (event) => {
    // A drop zone that takes files has already prevented the default and is left alone. Dragged
    // text or links carry no "Files" type and behave as usual.
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    // Shows the pointer that a drop is not possible here.
    event.dataTransfer.dropEffect = 'none'
  })

  // Most addresses wish for nothing but their page.
  const { query } = useRoute()
  // Asked for as well because a session can end without leaving a trace in the address.
  const sessionEnded = useSessionEnded()
  onMounted(async () => {
    // Imported on demand, so ordinary page loads don't fetch that code.
    if (query.settings || query.auth || sessionEnded.value) await (await import('~/composables/shell/followAddress')).followAddress()
  })
}
