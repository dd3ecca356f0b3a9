// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { usePermissionAnswer } from '~/composables/cards/usePermissionAnswer'
import type { PermissionDecision, PermissionRequest } from '~/utils/chat/records'
import { mountComposable } from '~~/tests/nuxt/mount'

/**
 * `answer` tells a key press from a pointer click by `detail`, which is 0 when a key pressed the
 * button.
 */
const byKey = new MouseEvent('click', { detail: 0 })
const byPointer = new MouseEvent('click', { detail: 1 })

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

function open(handle = async () => {}) {
  const requests = ref<PermissionRequest[]>()
  const given: PermissionDecision[] = []
  const question = mountComposable(() => usePermissionAnswer(() => requests.value, (decision) => {
    given.push(decision)
    return handle()
  }))
  // Mounting starts a waiting time of its own. It has to run out first, so that only the request
  // arriving next holds the keys back.
  vi.advanceTimersByTime(1000)
  requests.value = [{ id: 'a' }]
  return { ...question, given }
}

test('who is still typing when the question comes answers nothing', async () => {
  const { answer, given } = open()
  // Each key comes 200 ms after the last, within the 350 ms rest, and so starts the rest anew. The
  // fifth, 1000 ms after the question, moves its end to 1350 ms.
  for (let key = 0; key < 5; key++) {
    vi.advanceTimersByTime(200)
    window.dispatchEvent(new KeyboardEvent('keydown', { key: ' ' }))
    await answer('action', byKey)
  }
  expect(given).toEqual([])
  // Exactly at the end of the rest a key counts, and its `keydown` no longer prolongs the wait.
  vi.advanceTimersByTime(350)
  window.dispatchEvent(new KeyboardEvent('keydown', { key: ' ' }))
  await answer('action', byKey)
  expect(given).toEqual(['action'])
})

test('the click that brings the window to the front doesn’t count', async () => {
  const { answer, given } = open()
  window.dispatchEvent(new Event('focus'))
  await answer('action', byPointer)
  // The 150 ms after a focus are over at this very moment, so the click is accepted.
  vi.advanceTimersByTime(150)
  await answer('deny', byPointer)
  expect(given).toEqual(['deny'])
})

test('while an answer is on its way there is no second one; one that failed can be given again', async () => {
  const { answer, given, isBusy } = open(() => Promise.reject(new Error('offline')))
  const first = answer('action', byPointer)
  // `isBusy` is set before the first await, so this call returns without reaching the handler.
  void answer('deny', byPointer)
  expect([given, isBusy.value]).toEqual([['action'], true])
  await expect(first).rejects.toThrow('offline')
  // The rejection reached the caller, yet `isBusy` was cleared, which lets this answer through.
  void answer('deny', byPointer).catch(() => {})
  expect(given).toEqual(['action', 'deny'])
})
