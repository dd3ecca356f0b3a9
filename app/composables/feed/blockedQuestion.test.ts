// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearBlockedQuestion, readBlockedQuestion, rememberBlockedQuestion } from './blockedQuestion'

const HOUR = 3_600_000

beforeEach(() => {
  // This moment is 1767916800000, the `at` of the third record below. That record is thus fresh
  // and fails only because its text is a number.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 9) })
  sessionStorage.clear()
})
afterEach(() => { vi.useRealTimers() })

test('a question is kept an hour, for its chat only', () => {
  rememberBlockedQuestion('a', 'Сколько?')
  clearBlockedQuestion('b')
  // One millisecond short of the hour it's still there; at exactly an hour it's gone, as the age
  // must be below the limit.
  vi.setSystemTime(Date.now() + HOUR - 1)
  expect([readBlockedQuestion('a'), readBlockedQuestion('b')]).toEqual(['Сколько?', null])
  vi.setSystemTime(Date.now() + 1)
  expect(readBlockedQuestion('a')).toBeNull()
})

test.each([['{'], ['7'], ['{"chatId":"a","text":5,"at":1767916800000}'], ['{"chatId":"a","text":"x"}']])('%s is no question', (stored) => {
  sessionStorage.setItem('vesk:blocked-question', stored)
  expect(readBlockedQuestion('a')).toBeNull()
})
