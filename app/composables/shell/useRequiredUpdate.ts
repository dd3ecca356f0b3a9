/*
 * Compares the app's version with the minimum in the system status and, if it is too old, looks
 * for an update and installs it in a quiet moment. Two computed values carry the state: `required`
 * starts the check, `isReady` permits the installation. Hiding the page, a finished download and a
 * regular timer can each trigger `install`, which decides by itself whether anything would be
 * interrupted.
 */
import { useSystemStatus } from '~/composables/service/systemStatus'
import { useAppUpdates } from '~/composables/service/useAppUpdates'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { compareVersions } from '~/utils/shell/versions'

const CHECK_INTERVAL = 600_000
const IDLE = 300_000
const IDLE_CHECK = 15_000
const INPUT = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchstart']

/** When the service no longer works with this version of the app, the next one is installed while nobody is at work. */
export function useRequiredUpdate(isReplying: () => boolean) {
  const { appTarget, appVersion } = useRuntimeConfig().public
  const status = useSystemStatus()
  const unavailable = useServiceUnavailable()
  const updates = useAppUpdates()
  const { currentRoute } = useRouter()

  // With the app at 1.4.0 and a minimum of 1.5.0 this is "1.5.0"; at 1.5.0 or later, or with no
  // minimum for this target, it is null.
  const required = computed(() => {
    const version = status.value?.min_versions?.[appTarget]
    return version && compareVersions(appVersion, version) < 0 ? version : null
  })
  const isReady = computed(() => {
    const { status: step, version } = updates.state.value ?? {}
    // A downloaded 1.4.1 doesn't help when 1.5.0 is required, so the search goes on.
    return required.value !== null && step === 'ready' && version != null && compareVersions(version, required.value) >= 0
  })

  // Lets the first check pass the interval.
  let checkedAt = -Infinity
  async function check({ force = false } = {}) {
    const state = updates.state.value
    if (!required.value || !state?.supported || isReady.value) return
    if (['checking', 'downloading', 'installing'].includes(state.status)) return
    if (!force && Date.now() - checkedAt < CHECK_INTERVAL) return
    // Noted before the call, so a failed check also waits ten minutes unless forced.
    checkedAt = Date.now()
    await updates.check().catch(() => {})
  }

  let isInstalling = false
  async function install() {
    if (!isReady.value || isInstalling || isReplying() || unavailable.value || hasDraft(currentRoute.value.path)) return
    // Set before anything is awaited, so a second trigger can't start another installation.
    isInstalling = true
    console.info('[system-status] hotfix install', appVersion, required.value)
    await updates.installIdle().catch(() => {})
    // It may not happen after all, and is ready again then. The host keeps us from trying too often.
    isInstalling = false
  }

  // A newly raised minimum doesn't wait for the interval.
  watch(required, (version) => { if (version) void check({ force: true }) })
  watch(isReady, () => { if (document.hidden) void install() })
  document.addEventListener('visibilitychange', () => { if (document.hidden) void install() })

  let usedAt = Date.now()
  // Capturing on the window notices input even when a handler further down stops the event.
  for (const input of INPUT) addEventListener(input, () => { usedAt = Date.now() }, { capture: true, passive: true })
  // A hidden page needs no idle time. A visible one must be unused for five minutes, which is
  // noticed at most about 15 seconds late.
  setInterval(() => { if (document.hidden || Date.now() - usedAt >= IDLE) void install() }, IDLE_CHECK)

  return { check }
}

/** A message that was begun on this page. */
function hasDraft(path: string): boolean {
  try {
    // Drafts are kept per path, and one of mere spaces doesn't count.
    return Boolean(sessionStorage.getItem(`vesk:draft:${path}`)?.trim())
  } catch {
    return false
  }
}
