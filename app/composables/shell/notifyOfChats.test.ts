// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { notifyOfChats } from '~/composables/shell/notifyOfChats'
import { useChatsStore } from '~/stores/chats'
import type { ChatActivity } from '~/utils/chat/constants'
import { resetNuxt } from '~~/tests/nuxt/state'

/**
 * Stands in for the host; its recorded calls are what the tests compare.
 */
const invoke = vi.fn(async () => {})

beforeEach(() => {
  // The five-second delay is played through without real waiting.
  vi.useFakeTimers()
  localStorage.clear()
  resetNuxt()
  invoke.mockClear()
  window.veskDesktop = { platform: 'linux', invoke, listen: () => () => {} }
})
afterEach(() => {
  vi.useRealTimers()
  delete window.veskDesktop
})

/**
 * Starts the watcher on one idle chat, then gives it each activity for a second. The pause lets
 * the watcher see every step; without it, quick changes would merge into one and "running" could
 * be missed.
 */
async function play(schedule: string | null, ...activities: (ChatActivity | null)[]) {
  const store = useChatsStore()
  store.chats = [{ id: 'a', name: 'Поход', is_pinned: false, activity: null, created_at: '', schedule }]
  notifyOfChats()
  for (const activity of activities) {
    store.setActivity('a', activity)
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Longer than the delay of 5000 ms, so even a timer from the last step has run out.
  await vi.advanceTimersByTimeAsync(6000)
  return invoke.mock.calls as unknown[][]
}

test.each<[ChatActivity, string]>([['unread', 'done'], ['failed', 'done'], ['waiting', 'waiting']])('the system tells of a chat that is now %s', async (activity, kind) => {
  expect(await play(null, 'running', activity)).toEqual([['notify_chat', { chatId: 'a', title: 'Поход', kind }]])
})

// In the first case the timer starts at about 1 s and is due at 6 s. At 2 s the chat runs again,
// so the check at 6 s finds it no longer done.
test.each<[string, string | null, (ChatActivity | null)[]]>([
  ['that went on within five seconds', null, ['running', 'unread', 'running']],
  ['whose jobs still run', null, ['running', 'jobs']],
  ['of a task, which tells by itself', '7', ['running', 'unread']],
])('nothing is told of a chat %s', async (_, schedule, activities) => {
  expect(await play(schedule, ...activities)).toEqual([])
})

test('switched off, it stays silent', async () => {
  // Set before `play`, because the switch is read from storage when `notifyOfChats` starts.
  localStorage.setItem('desktop-notifications', 'off')
  expect(await play(null, 'running', 'unread')).toEqual([])
})
