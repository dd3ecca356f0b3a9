/*
 * Checks which stored turn `turnOfReply` picks for the last reply of a short conversation; each
 * row gives messages, turns and the expected turn id, and its first words complete the test's
 * title.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, ChatTurn } from './records'
import { newQuestion, newReply } from './reply'
import { turnOfReply } from './stored-reply'

const turn = (id: number, question: string): ChatTurn => ({ id, status: 'completed', input: [{ type: 'text', text: question }], output: [] })
const exchange = (question: string, turnId?: number, reply: Partial<ChatMessage> = {}): ChatMessage[] => [newQuestion([{ type: 'text', text: question }], ''), newReply({ turnId, ...reply })]
const begun = { content: [{ type: 'text' as const, text: 'Так' }] }

// In the first row both turns match, as spaces don't count, and the last one wins. In the fourth
// `[нет]` isn't `нет`, so turn 2 is found just because the reply has begun.
test.each<[string, ChatMessage[], ChatTurn[], number | undefined]>([
  ['the newest with its question', [...exchange('да'), ...exchange('да')], [turn(1, 'да'), turn(2, 'да ')], 2],
  ['none that another reply shows', [...exchange('да', 1), ...exchange('да')], [turn(1, 'да')], undefined],
  ['none of somebody else\'s question', [...exchange('да', 1), ...exchange('нет')], [turn(1, 'да'), turn(2, 'кто?')], undefined],
  ['the newest at all once it has begun', [...exchange('да', 1), ...exchange('нет', undefined, begun)], [turn(1, 'да'), turn(2, '[нет]')], 2],
  ['its own, whatever came after', exchange('да', 1), [turn(1, 'да'), turn(2, 'да')], 1],
])('a reply belongs to %s', (_, messages, turns, id) => {
  expect(turnOfReply(messages, messages.at(-1)!, turns)?.id).toBe(id)
})
