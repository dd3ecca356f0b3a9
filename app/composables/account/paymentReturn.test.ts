// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { rememberPaymentReturn, takePaymentReturn } from './paymentReturn'

afterEach(() => { vi.useRealTimers() })

test.each<[string, number, string | null]>([
  ['/tasks?tab=1', 59, '/tasks?tab=1'], ['/tasks', 61, null], ['//evil.example', 1, null], ['/\\evil.example', 1, null], ['https://evil.example', 1, null],
])('%s, %i minutes later: %s', (path, minutes, expected) => {
  // Fake timers move `Date.now()` too, so 59 and 61 minutes fall on either side of the hour that a
  // path stays valid.
  vi.useFakeTimers()
  rememberPaymentReturn(path)
  vi.advanceTimersByTime(minutes * 60_000)
  expect(takePaymentReturn()).toBe(expected)
  // The first call has used the path up.
  expect(takePaymentReturn()).toBeNull()
})
