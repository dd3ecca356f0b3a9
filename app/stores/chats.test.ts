// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useUserState } from '~/composables/service/useUserState'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useChatsStore } from '~/stores/chats'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const chat = (id: string, more = {}) => ({ id, name: id, is_pinned: false, activity: null, created_at: '2026-01-01T00:00:00Z', ...more })
const failure = (statusCode?: number) => () => { throw Object.assign(new Error('refused'), { statusCode }) }

// The clock stands still unless a test moves it, so each Date.now() stamp in the store is known
// exactly. The user is filled in after resetNuxt, so that the reset can't wipe it; view_mode must
// be false, or every refresh would return without asking.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 9) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
  Object.assign(useUserState().value, { id: 1, view_mode: false })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('an answer that was asked for before a rename, a deletion or a pushed balance undoes none of them', async () => {
  // Holds the resolver of GET /chats, so the test decides when the old list arrives.
  let answer: (value: unknown) => void = () => {}
  answerRequests({
    'GET /chats': () => new Promise((resolve) => { answer = resolve }),
    'GET /chat-groups': { data: [] },
    'GET /profile': { data: { balance: 5 } },
  })
  const store = useChatsStore()
  store.chats = [chat('a'), chat('b')]

  const refreshed = store.refresh()
  // Without these 50 ms the push would carry the same stamp as the request, and a profile asked
  // for at that very moment still counts: spendable would be 5.
  vi.advanceTimersByTime(50)
  store.renameChat('a', 'new')
  store.removeChat('b')
  store.pushBalance({ balance: 3, extra_balance: 4, extra_balance_usable: true })
  answer({ data: [chat('a'), chat('b')], last_chat_id: 'b' })
  await refreshed

  expect(store.chats.map(({ name }) => name)).toEqual(['new'])
  expect(store.spendable).toBe(7)
})

test('the first load asks each list once, and one that failed can be tried again', async () => {
  const answers: Record<string, unknown> = { 'GET /chats': failure(500), 'GET /chat-groups': { data: [] } }
  const asked = answerRequests(answers)
  const store = useChatsStore()
  // Both calls join one run, hence two requests and not four. The failure leaves initialized
  // false, which is what lets the later call through.
  await Promise.all([store.refreshInitial(), store.refreshInitial()])
  expect(asked).toEqual(['GET /chats', 'GET /chat-groups'])
  expect([store.loadFailed, store.initialized]).toEqual([true, false])

  answers['GET /chats'] = { data: [chat('a')], last_chat_id: 'a' }
  await store.refreshInitial()
  expect([store.loadFailed, store.initialized, store.chats.length]).toEqual([false, true, 1])
  // The cursor 'a' equals last_chat_id 'a', so the end is known without asking: the requests stay
  // at 2 + 2 = 4.
  expect(await store.loadMore()).toBe(false)
  expect(store.exhausted).toBe(true)
  expect(asked).toHaveLength(4)
})

test('a pinned chat that is missing from the list stays without its pin, unless the service has it no more', async () => {
  answerRequests({
    'GET /chats': { data: [chat('new', { created_at: '2026-01-08T00:00:00Z' })], last_chat_id: 'old' },
    'GET /profile': { data: {} },
    'GET /chats/unpinned': { data: chat('unpinned') },
  })
  const store = useChatsStore()
  store.chats = [chat('unpinned', { is_pinned: true }), chat('deleted', { is_pinned: true }), chat('new', { created_at: '2026-01-08T00:00:00Z' })]
  await store.refresh()
  // refresh() doesn't wait for the lookups of chats that lost their pin; this lets them settle.
  await vi.advanceTimersByTimeAsync(0)
  expect(store.chats.map(({ id, is_pinned }) => [id, is_pinned])).toEqual([['new', false], ['unpinned', false]])
})

test('the next page drops a cursor that has vanished and waits while the service is down', async () => {
  const cursors: unknown[] = []
  answerRequests({
    'GET /chats': ({ query }: { query: { from_uuid: string } }) => {
      cursors.push(query.from_uuid)
      // The 404 takes 'b' out and the next try starts at once from 'a'. The 503 then meets attempt
      // 1, whose wait is 3000 ms and not 1000.
      if (cursors.length === 1) failure(404)()
      if (cursors.length === 2) failure(503)()
      return { data: [chat('c')], last_chat_id: 'c' }
    },
  })
  const store = useChatsStore()
  Object.assign(store, { initialized: true, chats: [chat('a'), chat('b')] })
  // Not awaited here: the retry sleeps on the fake clock, which only the next lines move.
  const loaded = store.loadMore()
  await vi.advanceTimersByTimeAsync(2999)
  expect(cursors).toEqual(['b', 'a'])
  await vi.advanceTimersByTimeAsync(1)
  expect(await loaded).toBe(true)
  expect(store.chats.map(({ id }) => id)).toEqual(['a', 'c'])
})

test('a refused change of a group is taken back and told', async () => {
  answerRequests({
    'GET /chat-groups': { data: [{ id: 'g', name: 'Work', is_collapsed: false, chats: [chat('a')] }, { id: 'h', name: 'Home', is_collapsed: true }] },
    'PATCH /chat-groups/g': failure(500), 'DELETE /chat-groups/g': failure(500), 'PUT /chats/a/groups': failure(500),
  })
  const groups = useChatGroupsStore()
  await groups.load()
  const before = JSON.stringify(groups.groups)
  const changes = [() => groups.update('g', { name: 'x', collapsed: true }), () => groups.remove('g'), () => groups.setChatGroups(chat('a'), ['h'])]
  for (const change of changes) {
    // The expectation is attached before anything is awaited, so the rejection always has a
    // handler. The line after it runs while the request is still open and proves that the change
    // shows at once.
    const refused = expect(change()).rejects.toThrow('refused')
    expect(JSON.stringify(groups.groups)).not.toBe(before)
    await refused
    expect(JSON.stringify(groups.groups)).toBe(before)
  }
  expect(groups.groupsOf('a')).toEqual(['g'])
})
