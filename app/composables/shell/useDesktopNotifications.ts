/*
 * Keeps one switch for system notifications, shared through `useState` and remembered in local
 * storage, and sends the outcome of a task's run to the desktop host. Outside the desktop app, or
 * switched off, nothing is sent.
 */
import { desktopInvoke, isDesktop } from '~/composables/service/desktop'
import type { ScheduleRunEvent } from '~/composables/tasks/useScheduleRunListener'

const KEY = 'desktop-notifications'

/** Whether the system tells of finished chats and tasks while the user is elsewhere. */
export function useDesktopNotifications() {
  const { t } = useNuxtApp().$i18n
  // `isSwitchedOn` runs only when the state doesn't exist yet; later callers share the value, so a
  // change reaches them all.
  const enabled = useState(KEY, isSwitchedOn)

  function setEnabled(on: boolean) {
    enabled.value = on
    try {
      localStorage.setItem(KEY, on ? 'on' : 'off')
    } catch { /* Kept for this page only. */ }
  }

  function notifyScheduleRun(run: ScheduleRunEvent) {
    if (!isDesktop() || !enabled.value) return
    // A paused run passes no chat, even if it has one.
    desktopInvoke('notify_schedule', {
      scheduleId: run.schedule, chatId: run.paused ? null : run.chat, title: run.title, body: outcomeOf(run),
    }).catch(() => {})
  }

  function outcomeOf({ paused, status, error }: ScheduleRunEvent): string {
    if (paused) return paused
    if (status === 'succeeded') return t('desktop.notifications.taskDone')
    return error ? t('desktop.notifications.taskFailedWhy', { error }) : t('desktop.notifications.taskFailed')
  }

  return { enabled, setEnabled, notifyScheduleRun }
}

function isSwitchedOn(): boolean {
  try {
    // A missing entry gives null, which is not "off": notifications are on until switched off.
    return localStorage.getItem(KEY) !== 'off'
  } catch {
    return true
  }
}
