/*
 * Checks what is worked out from a chat's messages and permission requests: folder grants, merged
 * questions, turn labels, and the recovery of a question that was still underway when the page
 * reloaded.
 */
import { expect, test } from 'vitest'
import type { ChatMessage, PermissionRequest } from './records'
import { newQuestion, newReply } from './reply'
import { awaitQuestion, folderGrants, mergeQuestions, turnLabels, unsentQuestions } from './session'

const request = (mode: PermissionRequest['mode'], workspace?: string): PermissionRequest => ({ id: `${mode}${workspace}`, mode, workspace })
const question = (text: string, more: Partial<ChatMessage> = {}): ChatMessage => ({ ...newQuestion([{ type: 'text', text }], ''), ...more })

test('allowing for the folder grants the strongest access that was asked for', () => {
  expect(folderGrants([request('full'), request('read')])).toEqual({ own: 'full', folders: new Map() })
  // The chat's own folder starts from `edit`, so a lone `read` request still grants `edit`. Named
  // folders start from `read`.
  expect(folderGrants([request('read')]).own).toBe('edit')
  expect(folderGrants([request('read', 'a'), request('bypass', 'a'), request('edit', 'b')])).toEqual({ folders: new Map([['a', 'bypass'], ['b', 'edit']]) })
})

test('questions that found no room come back as one, with all that was attached', () => {
  const picture = { type: 'image', image: { id: 1, name: 'a', type: 'png', url: '/a' } } as const
  const first = question('Раз')
  expect(mergeQuestions([first])).toBe(first)
  expect(mergeQuestions([{ ...first, content: [...first.content, picture] }, question(' '), question('Три')])?.content).toEqual([{ type: 'text', text: 'Раз\n\nТри' }, picture])
})

test('a turn is labelled by the beginning of its question', () => {
  expect(turnLabels([question(' Что\nтам ', { turnId: 1 }), question('я'.repeat(61), { turnId: 2 }), question(' ', { turnId: 3 })])).toEqual({ 1: 'Что там', 2: `${'я'.repeat(60)}…` })
})

test('a question that was on its way is awaited after a reload, also when the same was asked before', () => {
  const answered = [question('Дальше', { turnId: 5 }), newReply({ turnId: 5, streaming: false })]
  // The newest known turn is 5, so `after` becomes 5, and the streaming reply at the end marks the
  // second question as underway.
  const left = unsentQuestions([...answered, question('Дальше'), newReply()], false)
  expect(awaitQuestion(left, answered)).toMatchObject([{ role: 'user' }, { streaming: true }])
  // Turn 5 has the same text but is not above `after`; turn 6 is, so nothing is left to await.
  expect(awaitQuestion(left, [...answered, question('Дальше', { turnId: 6 })])).toEqual([])
})
