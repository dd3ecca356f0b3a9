/*
 * Checks how a chat's buffer is filled, extended, trimmed and cleared of blocking cards, mostly by
 * comparing message ids before and after. The helpers build exchanges from turn numbers, so a list
 * of ids shows at once which turns are left and in what order.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '~/utils/chat/records'
import { addMissingTurns, type ChatBuffer, dropBlocked, emptyBuffer, fillBuffer, pushMessage, removeExchange, trimBuffer } from './chat-buffer'

/**
 * Turn 3 has the question 6 and the reply 7. Turn 0 gives both the id 0, which stands for messages
 * the service hasn't numbered yet.
 */
const question = (turn: number): ChatMessage => ({ id: turn * 2, role: 'user', content: [], variant: 'primary' })
const reply = (turn: number, more: Partial<ChatMessage> = {}): ChatMessage => ({ id: turn && turn * 2 + 1, role: 'assistant', content: [], variant: 'primary', ...more })
const turns = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => [question(from + index), reply(from + index)]).flat()
const filled = (messages: ChatMessage[]): ChatBuffer => ({ wasFilled: true, messages })
const ids = ({ messages }: ChatBuffer) => messages.map(({ id }) => id)

test('an empty buffer keeps the last 40 messages of a history, once', () => {
  const buffer = emptyBuffer()
  fillBuffer(buffer, turns(1, 30))
  // 30 turns are 60 messages, so the last 40 begin with turn 11. The second fill is ignored
  // because the buffer was filled before.
  expect(ids(buffer)).toEqual(turns(11, 30).map(({ id }) => id))
  fillBuffer(buffer, turns(1, 2))
  expect(buffer.messages).toHaveLength(40)
})

test('a reply that streams already stays last behind 39 messages', () => {
  const streaming = reply(0, { streaming: true })
  const buffer: ChatBuffer = { wasFilled: false, messages: [streaming] }
  fillBuffer(buffer, turns(1, 30))
  expect(buffer.messages).toHaveLength(40)
  expect(buffer.messages.at(-1)).toBe(streaming)
})

test('the 41st message pushes the oldest out; a buffer made longer by older history only grows', () => {
  const full = filled(turns(1, 20))
  pushMessage(full, question(21))
  expect(ids(full).slice(0, 2)).toEqual([3, 4])
  expect(full.messages).toHaveLength(40)
  // 44 messages are already past the limit. Only a buffer of exactly 40 drops its oldest message
  // on a push, so this one grows to 45.
  const longer = filled(turns(1, 22))
  pushMessage(longer, question(23))
  expect(longer.messages).toHaveLength(45)
})

// In the first case, keeping 3 of 8 messages would cut at index 5, a reply. The cut moves on to
// the next question, at index 6, and leaves only two messages.
test.each<[string, ChatMessage[], number, number[] | false]>([
  ['whole exchanges', turns(1, 4), 3, [8, 9]],
  ['nothing without a question behind the cut', [question(1), reply(1), reply(2), reply(3)], 2, false],
  ['nothing while a cut message streams', [question(1), reply(1, { streaming: true }), ...turns(2, 3)], 2, false],
  ['nothing of a short buffer', turns(1, 2), 4, false],
])('trimming cuts %s', (_, messages, keep, left) => {
  const buffer = filled(messages)
  expect(trimBuffer(buffer, keep)).toBe(left !== false)
  expect(ids(buffer)).toEqual(left || messages.map(({ id }) => id))
})

test('a blocking card goes with its question unless that is stored', () => {
  // Question 0 has no stored id and goes with its auth card; question 2 is stored and stays
  // although its card goes.
  const buffer = filled([...turns(1, 1), question(0), reply(0, { variant: 'auth' }), question(2), reply(2, { variant: 'subscribe' }), reply(3, { limit: 'topup' })])
  dropBlocked(buffer)
  expect(ids(buffer)).toEqual([2, 3, 4])
})

test('removing an exchange gives its question back', () => {
  const messages = turns(1, 2)
  const buffer = filled([...messages])
  expect(removeExchange(buffer, messages[3]!)).toBe(messages[2])
  expect(ids(buffer)).toEqual([2, 3])
  // The message is no longer in the buffer, so a second removal finds nothing and changes nothing.
  expect(removeExchange(buffer, messages[3]!)).toBeUndefined()
})

// In the first case the last reply has id 0 but turnId 5, so turn 5 isn't added again, turn 4
// lands before the unnumbered question and turn 6 after the reply. The full buffer skips turn 10
// because its own oldest turn is 11, yet still takes turn 31.
test.each<[string, ChatMessage[], ChatMessage[], number[]]>([
  ['turns made elsewhere come in their places', [...turns(3, 3), question(0), reply(0, { turnId: 5 })], turns(2, 6), [4, 5, 6, 7, 8, 9, 0, 0, 12, 13]],
  ['a full buffer takes no older turns back', turns(11, 30), turns(10, 31), ids(filled(turns(11, 31)))],
  ['nothing new changes nothing', turns(1, 3), turns(2, 3), [2, 3, 4, 5, 6, 7]],
  ['a history that starts later than the buffer ends replaces it', turns(1, 2), turns(8, 9), [16, 17, 18, 19]],
  ['a question that was never sent outlives even that', [...turns(1, 2), question(0), reply(0, { unsent: { input: [] } })], turns(8, 9), [16, 17, 18, 19, 0, 0]],
])('%s', (_, messages, history, expected) => {
  const buffer = filled(messages)
  addMissingTurns(buffer, history)
  expect(ids(buffer)).toEqual(expected)
})
