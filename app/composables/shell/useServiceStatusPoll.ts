/*
 * Counts down to the next status request, and lengthens the wait with each check that doesn't
 * bring the interface back. The one-second ticks, the browser's online and visibility events, a
 * pushed status and the returned check all end in the same function, whose checking flag lets one
 * run at a time. A fetched or pushed status goes into the shared state, from which the texts and
 * the wait during an update are derived. Timers and listeners start on mount and go with the
 * scope.
 */
import { fetchSystemStatus, listenSystemStatus, type SystemStatus, useSystemStatus } from '~/composables/service/systemStatus'
import { resumeInterface } from '~/composables/shell/resumeInterface'
import { buildPublicApiOptions } from '~/composables/service/requestOptions'
import { useAppStore } from '~/stores/app'
import { isServiceDown } from '~/utils/service/request-status'

const WAITS = [5, 10, 15, 30]
const WAIT_WHILE_UPDATING = 60
/** All clients hear of the end of an update at once; they don't come back at once. */
const SPREAD = 3000

/** For the pause screens: asks the service again and again, and brings the interface back as soon as it answers. */
export function useServiceStatusPoll() {
  const systemStatus = useSystemStatus()
  const updating = computed(() => systemStatus.value?.updating === true)
  const left = ref(WAITS[0]!)
  const checking = ref(false)
  const now = ref(Date.now())
  let failures = 0

  async function check() {
    if (checking.value) return
    checking.value = true
    // On success checking stays true on purpose: the ticks stop counting and no further check can
    // start while the interface returns.
    if (await isBack() && await resumeInterface()) return
    checking.value = false
    // Failures are counted after the wait is chosen: the first gives 5 seconds, the second 10, the
    // fourth and later ones 30.
    left.value = updating.value ? WAIT_WHILE_UPDATING : WAITS[Math.min(failures, WAITS.length - 1)]!
    failures++
  }

  async function isBack(): Promise<boolean> {
    const status = await fetchSystemStatus()
    if (!status) return false
    // Without a status endpoint, an answer to another request has to do as the sign of life.
    if (status === 'unsupported') return answersAtAll()
    systemStatus.value = status
    return !status.updating
  }

  const elapsedMinutes = computed(() => {
    const start = Date.parse(systemStatus.value?.started_at ?? '')
    // A missing or unreadable start gives null; a start ahead of this device's clock gives 0, and
    // both read as just begun.
    return Number.isNaN(start) ? null : Math.max(0, Math.floor((now.value - start) / 60_000))
  })
  const elapsed = computed(() => (elapsedMinutes.value ? `Обновляемся ${elapsedMinutes.value} мин` : 'Обновление только началось'))

  const app = useAppStore()
  const { t } = useNuxtApp().$i18n
  useHead({
    title: () => (app.title ? t('panel.pause.windowTitle', { app: app.title }) : t('panel.pause.title')),
    meta: [{ name: 'robots', content: 'noindex' }],
  })

  onMounted(() => {
    const ticks = setInterval(() => {
      now.value = Date.now()
      if (checking.value) return
      left.value--
      if (left.value <= 0) void check()
    }, 1000)
    const checkNow = () => { void check() }
    const checkShown = () => { if (document.visibilityState === 'visible') void check() }
    addEventListener('online', checkNow)
    document.addEventListener('visibilitychange', checkShown)

    let spread: ReturnType<typeof setTimeout> | undefined
    const stopListening = listenSystemStatus((status: SystemStatus) => {
      systemStatus.value = status
      // The end of an update is still confirmed by a check, up to three seconds later.
      if (!status.updating) spread = setTimeout(checkNow, Math.random() * SPREAD)
    })

    onScopeDispose(() => {
      clearInterval(ticks)
      clearTimeout(spread)
      removeEventListener('online', checkNow)
      document.removeEventListener('visibilitychange', checkShown)
      stopListening()
    })
  })

  return { systemStatus, updating, left, checking, elapsed, elapsedMinutes, check }
}

async function answersAtAll(): Promise<boolean> {
  try {
    await $fetch('/domain-config', buildPublicApiOptions({ timeout: 8000 }))
    return true
  } catch (failure) {
    // A refusal is an answer too: only failures that count as the service being down keep the
    // screen paused.
    return !isServiceDown(failure)
  }
}
