// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { useServiceStatusPoll } from '~/composables/shell/useServiceStatusPoll'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

afterEach(() => { vi.useRealTimers() })

/**
 * A 502 with a status code on the error, the shape in which a failed request reaches the code
 * under test.
 */
const down = () => { throw Object.assign(new Error('down'), { statusCode: 502 }) }

// Each number is the countdown shown before the next check. Failures walk through 5, 10, 15, 30
// and stay at 30; the first 5 appears twice because the countdown starts with it before any
// failure.
test.each<[string, unknown, number[]]>([
  ['without an answer', down, [5, 5, 10, 15, 30, 30]],
  ['while it is updated', { data: { updating: true, message: null, started_at: null } }, [5, 60, 60]],
])('the service is asked less and less %s', async (_, answer, waits) => {
  vi.useFakeTimers()
  resetNuxt({ apiUrl: '' })
  const asked = answerRequests({ 'GET /system-status': answer })
  const poll = mountComposable(useServiceStatusPoll)
  for (const [checks, seconds] of waits.entries()) {
    // The index equals the requests made so far, so nothing is asked on mount.
    expect([asked.length, poll.left.value]).toEqual([checks, seconds])
    await vi.advanceTimersByTimeAsync(seconds * 1000)
  }
})
