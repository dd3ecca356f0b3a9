/*
 * Checks which entries the sidebar lists, in which order, and which dot a chat shows. The entries
 * are compared by key alone, whose prefix tells a heading, a group, its start entry and a grouped
 * chat apart. The chats cover each reason for a task's chat to be listed or hidden.
 */
import { expect, test } from 'vitest'
import type { ChatSummary } from './chat-list'
import { sidebarItems, sidebarRow } from './sidebar-list'

const chat = (name: string, hour: number, more: Partial<ChatSummary> = {}): ChatSummary => ({ id: name, name, is_pinned: false, activity: null, created_at: `2026-01-09T0${hour}:00:00Z`, ...more })
const chats = [
  chat('Закреп', 1, { is_pinned: true }), chat('Отпуск', 5), chat('Дача', 4),
  chat('Сводка', 3, { schedule: 1, activity: 'unread' }), chat('Старая сводка', 2, { schedule: 2 }), chat('Открытая сводка', 2, { schedule: 3 }),
]
/**
 * Only `chatOf` knows this chat, so it shows in its group but under no day.
 */
const beyond = chat('Давняя дача', 9)
/**
 * `gone` leads to no chat and is dropped.
 */
const groups = [{ id: '1', name: 'Дом', collapsed: false, chatIds: ['Дача', 'gone', beyond.id] }, { id: '2', name: 'Работа', collapsed: true, chatIds: ['Отпуск'] }]

function keys(query = '') {
  const chatOf = (id: string) => [...chats, beyond].find((known) => known.id === id)
  const items = sidebarItems({ chats, groups, chatOf, openChat: 'Открытая сводка', query, now: new Date('2026-01-09T12:00:00Z'), isUtc: true }, (key) => key)
  return items.map(({ key }) => key).join(', ')
}

// A query opens the collapsed group and leaves out the `gn:` entries. A group whose name alone
// matches keeps just its head.
test.each([
  ['', 'h-tasks, Сводка, Открытая сводка, h-pinned, Закреп, gh:1, gn:1, g:1:Давняя дача, g:1:Дача, gh:2, h-today, Отпуск, Дача'],
  [' отп', 'gh:2, g:2:Отпуск, h-today, Отпуск'],
  ['дом', 'gh:1'],
  ['нет', ''],
])('for the query %j the sidebar lists %s', (query, listed) => {
  expect(keys(query)).toBe(listed)
})

test.each([
  ['running', 'blink', 'blink', true], ['jobs', 'still', 'still', true], ['waiting', 'urgent', undefined, true], ['failed', 'hop', undefined, false], [null, undefined, undefined, false],
] as const)('a chat that is %s has the dot %s, while open %s', (activity, dot, dotWhileOpen, live) => {
  // `a` is the chat's own id, so the second row is that of the open chat.
  const row = (open?: string) => sidebarRow(chat('a', 1, { activity }), open, (key) => key)
  expect([row().dot, row('a').dot, row().live]).toEqual([dot, dotWhileOpen, live])
})
