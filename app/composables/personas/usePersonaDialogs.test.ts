// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { usePersonaDialogs } from '~/composables/personas/usePersonaDialogs'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const dialog = (chatId: string, unread = false) => ({ chat_id: chatId, persona: { id: '1', name: 'Ника', avatar_url: null }, unread, activity_at: '2026-01-01T00:00:00Z', last: null })
const LOAD = 'GET /personas/dialogs'
const READ = 'POST /chats/a/read'

/**
 * Requests made so far as "METHOD path", in order; each test starts with a new list.
 */
let asked: string[]
beforeEach(() => {
  // The clock stands still unless a test moves it: the reload delay can be stepped through and the
  // time that `bump` writes is known.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 9) })
  resetNuxt({ apiUrl: 'https://api.example' })
  asked = answerRequests({ [LOAD]: { data: [dialog('a', true), dialog('b')] }, [READ]: {} })
})
afterEach(() => { vi.useRealTimers() })

test('a burst of events ends in one reload, and in none before any screen has asked for the list', async () => {
  const list = usePersonaDialogs()
  list.onActivity('a', 'unread', false)
  // Longer than the 700 ms delay, so a timer would have fired; without a loaded list none was set.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual([])
  // The chat was noted as stale even without a list, and the first take uses that up.
  expect([list.takeStale('a'), list.takeStale('a')]).toEqual([true, false])

  await list.refresh()
  for (let event = 0; event < 10; event++) {
    // A new instance for each event: the timer belongs to the module, so they all push back the
    // same reload.
    usePersonaDialogs().onActivity(event % 2 ? 'a' : 'b', 'running', false)
    await vi.advanceTimersByTimeAsync(100)
  }
  // The last event came at 900 ms and the loop ended at 1000, so 100 of the 700 ms have passed;
  // 599 more make 699, and the next one fires the reload.
  await vi.advanceTimersByTimeAsync(599)
  expect(asked).toEqual([LOAD])
  await vi.advanceTimersByTimeAsync(1)
  expect(asked).toEqual([LOAD, LOAD])
})

test('news mark a conversation unread, unless the user is looking at it', async () => {
  const list = usePersonaDialogs()
  const unread = () => list.unread.value.map((one) => one.chat_id)
  await list.refresh()
  // An activity that is neither done nor null leaves the mark as it was.
  list.onActivity('a', 'running', false)
  expect(unread()).toEqual(['a'])
  list.onActivity('a', null, false)
  expect(unread()).toEqual([])
  list.onActivity('b', 'failed', false)
  expect(unread()).toEqual(['b'])
  // The conversation is already read here, yet the request goes out, because an open chat is
  // marked with `force`.
  list.onActivity('a', 'unread', true)
  expect(unread()).toEqual(['b'])
  expect(asked).toEqual([LOAD, READ])
  // Without `force` a read conversation costs no request.
  await list.markRead('a')
  expect(asked).toEqual([LOAD, READ])
})

test('a new message brings its conversation to the top; a failed load keeps what is known', async () => {
  const list = usePersonaDialogs()
  list.bump('b')
  expect(list.dialogs.value).toBeNull()
  await list.refresh()
  list.bump('b', { from: 'user', text: 'Привет' })
  // From here the load has no answer and fails; only a list that is still null would become empty.
  answerRequests({})
  await list.refresh()
  expect(list.dialogs.value).toMatchObject([{ chat_id: 'b', last: { text: 'Привет' }, activity_at: '2026-01-09T00:00:00.000Z' }, { chat_id: 'a' }])
  expect(list.loading.value).toBe(false)
})

test('of two loads that overlap, the one asked last is shown', async () => {
  const answers: ((chatId: string) => void)[] = []
  // Each load hangs until its own entry in `answers` is called, so the test picks the order of the
  // answers.
  answerRequests({ [LOAD]: () => new Promise((resolve) => { answers.push((chatId) => resolve({ data: [dialog(chatId)] })) }) })
  const list = usePersonaDialogs()
  const loads = [list.refresh(), list.refresh()]
  // The later load is answered first and ends the loading state; the earlier one then finds a
  // newer turn shown and drops its result.
  answers[1]!('new')
  await loads[1]
  answers[0]!('old')
  await loads[0]
  expect([list.dialogs.value?.[0]?.chat_id, list.loading.value]).toEqual(['new', false])
})
