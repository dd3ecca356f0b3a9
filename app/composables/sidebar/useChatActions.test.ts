// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { useChatActions } from '~/composables/sidebar/useChatActions'
import { useGroupActions } from '~/composables/sidebar/useGroupActions'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useChatsStore } from '~/stores/chats'
import { defaultDomain } from '~/utils/service/domain'
import { mountComposable } from '~~/tests/nuxt/mount'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { openRoute, resetNuxt, shownToasts, useRoute } from '~~/tests/nuxt/state'

/**
 * The day sets the creation time: a higher one is a newer chat.
 */
const chat = (id: string, day: number, more = {}) => ({ id, name: id, is_pinned: false, activity: null, created_at: `2026-01-0${day}T00:00:00Z`, ...more })
/**
 * Answers with a failure that carries both the status and a message in its data, as the actions
 * read them.
 */
const refuse = (statusCode: number) => () => { throw Object.assign(new Error('refused'), { statusCode, data: { message: 'Занят' } }) }

/**
 * Answers the background requests for the list and the profile by default, so that a test names
 * only the requests it is about.
 */
function open(answers: Record<string, unknown>) {
  answerRequests({ 'GET /chats': { data: [] }, 'GET /profile': { data: {} }, ...answers })
  const store = useChatsStore()
  // Newest first, so that a pinned chat visibly leaves its place.
  store.chats = [chat('a', 3), chat('b', 2), chat('c', 1)]
  // Names come in list order with a star for a pin, so one string checks name, pin and place
  // together.
  return { store, ...mountComposable(useChatActions), names: () => store.chats.map(({ name, is_pinned: isPinned }) => `${name}${isPinned ? '*' : ''}`).join() }
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
  useDomainConfig().value = defaultDomain('')
  Object.assign(useUserState().value, { id: 1, view_mode: false })
})

test('a new name and a pin show at once, and go again when the service refuses', async () => {
  const { store, rename, pin, names } = open({ 'PUT /chats/b': refuse(500), 'PATCH /chats/b/pin': refuse(500) })
  // The order matters: the rename keeps b at index 1, but the pin moves it to the front, after
  // which index 1 would be a. Both change the store before their first await.
  const changes = [rename(store.chats[1]!, ' План '), pin(store.chats[1]!)]
  // Checked before any answer is awaited; the blanks around the name are already gone.
  expect(names()).toBe('План*,a,c')
  expect(await Promise.all(changes)).toEqual([false, false])
  // Both changes are undone on their own, and without its pin b returns between a and c.
  expect(names()).toBe('a,b,c')
  expect(shownToasts().map(({ title }) => title)).toEqual(['sidebar.errors.rename', 'sidebar.errors.pin'])
})

// The requests are answered in reverse: the second succeeds first, then the first fails.
test('of two quick renames the later holds, whatever becomes of the first', async () => {
  const answers: (() => void)[] = []
  const { store, rename, names } = open({
    'PUT /chats/a': ({ body }: AskedRequest) => new Promise((resolve, reject) => {
      const { name } = body as { name: string }
      // Answers are held back in the order of the requests, to be released by index.
      answers.push(name === 'Один' ? () => reject(new Error('late')) : () => resolve({ data: { name } }))
    }),
  })
  const first = rename(store.chats[0]!, 'Один')
  const second = rename(store.chats[0]!, 'Два')
  answers[1]!()
  await second
  // The late failure would restore the name a, but the chat is now called Два and no longer Один,
  // so the first rename leaves it alone.
  answers[0]!()
  await first
  expect(names()).toBe('Два,b,c')
})

test('a chat goes when the service has deleted it or no longer knows it, and with it its screen', async () => {
  const { store, remove, names } = open({ 'DELETE /chats/a': refuse(500), 'DELETE /chats/b': refuse(404), 'DELETE /chats/c': null })
  openRoute({ name: 'chat-uuid', path: '/chat/b', params: { uuid: 'b' } })
  // A 500 keeps both the chat and the open screen.
  expect([await remove(store.chats[0]!), useRoute().path, names()]).toEqual([false, '/chat/b', 'a,b,c'])
  // The service answers 404 for b, which counts as deleted; since b is the open chat, the route
  // goes to the start page.
  await remove(store.chats[1]!)
  // The same index now holds c, because b has left the list.
  await remove(store.chats[1]!)
  expect([useRoute().path, names()]).toEqual(['/', 'a'])
  // The one toast is from the refused deletion of a; the 404 made none.
  expect(shownToasts()).toHaveLength(1)
})

test('the groups of a chat are saved only when they change, and change back when the service refuses', async () => {
  answerRequests({ 'PUT /chats/a/groups': refuse(500) })
  const groups = useChatGroupsStore()
  groups.groups = [{ id: '1', name: 'Дом', collapsed: false, chatIds: ['a'] }, { id: '2', name: 'Дача', collapsed: false, chatIds: [] }]
  const { choose } = mountComposable(useGroupActions)
  // The chat is in this group already. Had a request been sent, it would have been refused with a
  // toast, so no toast proves that none went out.
  await choose(chat('a', 1), ['1'])
  expect(shownToasts()).toHaveLength(0)
  const saved = choose(chat('a', 1), ['2'])
  // Looked at before the answer: the store has already moved the chat to the other group. After
  // the refusal it is back in the first.
  expect(groups.groupsOf('a')).toEqual(['2'])
  await saved
  expect([groups.groupsOf('a'), shownToasts().map(({ title }) => title)]).toEqual([['1'], ['sidebar.chatGroups.errors.save']])
})
