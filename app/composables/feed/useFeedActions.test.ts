// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computed, ref } from 'vue'
import type { ChatSession } from '~/composables/chat/useChatSession'
import { useFeedActions } from '~/composables/feed/useFeedActions'
import { useMcpServerNames } from '~/composables/feed/useMcpServerNames'
import { useChatsStore } from '~/stores/chats'
import type { ChatMessage, MessagePart } from '~/utils/chat/records'
import { newReply } from '~/utils/chat/reply'
import { buildFeedItems } from '~/utils/feed/build-feed-items'
import { makeUserMessage } from '~/utils/feed/question'
import type { FeedAnswer, FeedQuestion } from '~/utils/feed/records'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

const PICTURE: MessagePart = { type: 'image', image: { id: 1, name: 'a.png', type: 'png', url: '/a.png' } }

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})
afterEach(() => { vi.useRealTimers() })

/** A chat with one answered question and one whose reply is given. */
function open(lastReply: Partial<ChatMessage>, stop = () => {}) {
  const chats = useChatsStore()
  const question = (text: string, more = {}) => ({ ...makeUserMessage([{ type: 'text', text }, PICTURE]), ...more })
  const done: ChatMessage[] = [question('Первый', { turnId: 1 }), newReply({ streaming: false, turnId: 1 }), question('Второй'), newReply({ streaming: false, ...lastReply })]
  chats.push('c', done[0]!)
  for (const message of done.slice(1)) chats.push('c', message)

  const messages = computed(() => chats.messages.c!.messages)
  const sent: MessagePart[][] = []
  const session = {
    chat: { id: 'c' }, messages, mode: computed(() => messages.value.some(({ streaming }) => streaming) ? 'stop' : 'send'),
    sessionState: { input: { options: { model_id: 5 } } },
    stopMessage: async () => stop(), retryMessage: async () => { sent.push([]) },
    sendMessage: async ({ message }: { message: ChatMessage }) => { sent.push(message.content) },
  } as unknown as ChatSession
  const items = () => buildFeedItems(messages.value, { keyOf: (message) => messages.value.indexOf(message), cloud: false })
  const actions = mountComposable(() => useFeedActions({ session: () => session, messages: items }))
  return { ...actions, messages, sent, lastQuestion: () => items().at(-2) as FeedQuestion, lastAnswer: () => items().at(-1) as FeedAnswer }
}

test('an edited question takes the place of the old one, with its attachments', async () => {
  const asked = answerRequests({ 'DELETE /chats/c/turns/2': null })
  const { editUser, lastQuestion, messages, sent } = open({ turnId: 2 })
  await editUser(lastQuestion(), 'Иначе')
  expect([asked, sent, messages.value.length]).toEqual([['DELETE /chats/c/turns/2'], [[{ type: 'text', text: 'Иначе' }, PICTURE]], 2])
})

test.each<[string, object[], string[]]>([
  ['its own turn goes where the service knows the question', [{ id: 1 }, { id: 2, input: [{ type: 'text', text: 'Второй' }] }], ['GET /chats/c/turns', 'DELETE /chats/c/turns/2']],
  ['nothing goes where the question never arrived', [{ id: 1, input: [{ type: 'text', text: 'Первый' }] }], ['GET /chats/c/turns']],
])('%s', async (_, turns, requests) => {
  const asked = answerRequests({ 'GET /chats/c/turns': { data: turns }, 'DELETE /chats/c/turns/2': null })
  const { editUser, lastQuestion, sent } = open({})
  await editUser(lastQuestion(), '')
  expect([asked, sent]).toEqual([requests, [[PICTURE]]])
})

test('a refused deletion leaves everything as it was, and says so', async () => {
  answerRequests({})
  const { regenerate, lastAnswer, messages, sent } = open({ turnId: 2 })
  await regenerate(lastAnswer())
  expect([sent, messages.value.length, shownToasts().map(({ title }) => title)]).toEqual([[], 4, ['Не удалось ответить ещё раз']])
})

test('a failed reply is only tried again', async () => {
  const asked = answerRequests({})
  const { regenerate, lastAnswer, sent } = open({ turnId: 2, retryable: true })
  await regenerate(lastAnswer())
  expect([asked, sent]).toEqual([[], [[]]])
})

test('a reply that can’t be stopped keeps its question', async () => {
  vi.useFakeTimers()
  const asked = answerRequests({ 'DELETE /chats/c/turns/2': null })
  const { editUser, lastQuestion, sent } = open({ turnId: 2, streaming: true })
  const edited = editUser(lastQuestion(), 'Иначе')
  await vi.advanceTimersByTimeAsync(5000)
  await edited
  expect([asked, sent, shownToasts().length]).toEqual([[], [], 1])
})

test('the servers behind a chat’s tools are asked for once', async () => {
  const asked = answerRequests({ 'GET /chats/c/mcp-servers': { data: [{ key: '3f9a1c07', name: 'Календарь' }] } })
  const using = (name: string): MessagePart => ({ type: 'tool_using', tool_using: name })
  const messages = ref([newReply({ content: [using('get_time')] })])
  const nameOf = mountComposable(() => useMcpServerNames(() => 'c', () => messages.value))
  expect(asked).toEqual([])
  messages.value[0]!.content.push(using('mcp_3f9a1c07_list'), using('ext_mcp_3f9a1c07_add'))
  await vi.waitFor(() => expect(nameOf('3f9a1c07')?.name).toBe('Календарь'))
  expect(asked).toHaveLength(1)
})
