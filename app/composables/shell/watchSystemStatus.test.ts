// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { useSystemStatus } from '~/composables/service/systemStatus'
import { useAppUpdates, type UpdatesState } from '~/composables/service/useAppUpdates'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { watchSystemStatus } from '~/composables/shell/watchSystemStatus'
import { useChatsStore } from '~/stores/chats'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

/**
 * Stands for the bridge to the desktop app and answers null unless a test queues something else.
 */
const invoke = vi.fn(async (_command: string): Promise<unknown> => null)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  resetNuxt({ apiUrl: '', appTarget: 'linux', appVersion: '2026.1120.0' })
  answerRequests({})
  window.veskDesktop = { platform: 'linux', invoke, listen: () => () => {} }
  // Drafts live in the session storage, and one left by another test would hold back the
  // installation.
  sessionStorage.clear()
  invoke.mockClear()
})
afterEach(() => { vi.useRealTimers() })

const updating = { updating: true, message: null, started_at: null }

test('an update of the service pauses the interface at once, or after the running reply', async () => {
  mountComposable(watchSystemStatus)
  // Lets the first refresh finish, so that its result can't replace the status set by hand below.
  await vi.advanceTimersByTimeAsync(0)
  const unavailable = useServiceUnavailable()
  useSystemStatus().value = updating
  await nextTick()
  expect(unavailable.value).toBe(true)

  // Both have to be reset: the watcher does nothing while the service counts as unavailable, and
  // it only fires when updating changes, which takes a step away from true and back.
  unavailable.value = false
  useSystemStatus().value = null
  await nextTick()
  const chats = useChatsStore()
  // One streaming message in any chat is enough to count as a running reply.
  chats.push('a', { id: 0, role: 'assistant', content: [], variant: 'primary', streaming: true })
  useSystemStatus().value = updating
  // Five checks of one second each pass, and the reply is still running: the user has only been
  // told that the pause is near.
  await vi.advanceTimersByTimeAsync(5000)
  expect(unavailable.value).toBe(false)
  expect(shownToasts().map(({ title }) => title)).toEqual(['panel.pause.soon'])

  // The next check, a second later, sees the end of the reply, takes the toast away and pauses.
  chats.assistantStream('a')!.streaming = false
  await vi.advanceTimersByTimeAsync(1000)
  expect(unavailable.value).toBe(true)
  expect(shownToasts()).toHaveLength(0)
})

// Follows one required version from the status through the check to the installation, with the
// bridge's commands as evidence.
test('a version that the service no longer takes is replaced while nobody is at work', async () => {
  const ready: UpdatesState = { supported: true, quiet: false, auto: true, current: '2026.1120.0', status: 'idle', version: null, progress: null, checkedAt: null, error: null }
  useAppUpdates().state.value = ready
  mountComposable(watchSystemStatus)
  await vi.advanceTimersByTimeAsync(0)
  const require = async (version: string) => {
    // Updating is false here, so the pause stays out of it and only the lowest version accepted
    // for linux matters.
    useSystemStatus().value = { ...updating, updating: false, min_versions: { linux: version } }
    await nextTick()
  }
  // The installed version equals the lowest one accepted: that is still good enough, and the
  // bridge isn't asked.
  await require('2026.1120.0')
  expect(invoke).not.toHaveBeenCalled()

  // Queued for the next call only: the check finds a version that is ready to install. Later calls
  // get null again.
  invoke.mockResolvedValueOnce({ ...ready, status: 'ready', version: '2026.1121.0' })
  await require('2026.1121.0')
  expect(invoke).toHaveBeenCalledWith('updates_check', {})

  // An unfinished question counts as being at work, so even five and a half minutes without input
  // bring no installation.
  sessionStorage.setItem('vesk:draft:/', 'Недописанный вопрос')
  await vi.advanceTimersByTimeAsync(330_000)
  expect(invoke).not.toHaveBeenCalledWith('updates_install_idle', {})
  sessionStorage.clear()
  const attempts = () => invoke.mock.calls.filter(([command]) => command === 'updates_install_idle').length
  // With the draft gone, one attempt follows within 15 seconds.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(attempts()).toBe(1)

  // Nothing came of it.
  await vi.advanceTimersByTimeAsync(15_000)
  // The bridge answered null and the app still runs, so the attempt is repeated after another 15
  // seconds.
  expect(attempts()).toBe(2)
})
