/*
 * Checks the day arithmetic and the grouping against a fixed `now`, so the results don't depend on
 * when the tests run. The bucket cases read dates in UTC and use the built-in labels, the
 * clock-change case sets a time zone, and the grouping case uses a translator that returns its
 * key.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { chatDateBucket, groupChatsByDate } from './chat-dates'

afterEach(() => { vi.unstubAllEnvs() })

const now = new Date('2026-03-31T12:00:00Z')

test.each([
  ['2026-04-02', 'today', 'Сегодня'], ['2026-03-30', 'yesterday', 'Вчера'], ['2026-03-25', 'd-6', 'Среда'], ['2026-03-24', 'w-1', 'Неделю назад'],
  ['2026-03-02', 'w-3', 'Три недели назад'], ['2026-03-01', 'm-2', 'Март'], ['2025-12-31', 'y-2025', '2025'],
])('%s is %s: %s', (day, key, label) => {
  // 23:00 against noon shows that calendar days count, not hours: 30 March is yesterday though
  // only 13 hours back.
  expect(chatDateBucket(new Date(`${day}T23:00:00Z`), now, true)).toEqual({ key, label })
})

test('a day without 24 hours is a day, too', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Berlin skips an hour on 29 March 2026, so its local midnights lie 23 hours apart there.
  const day = (date: number) => new Date(2026, 2, date, 12)
  expect([chatDateBucket(day(29), day(30), false).key, chatDateBucket(day(28), day(30), false).key]).toEqual(['yesterday', 'd-2'])
})

test('groups stand in the order of their chats', () => {
  const chat = (id: string, created_at: string, is_pinned = false) => ({ id, name: id, is_pinned, activity: null, created_at })
  const chats = [chat('a', '2025-01-01T00:00:00Z', true), chat('b', '2026-03-31T09:00:00Z'), chat('c', '2026-03-31T08:00:00Z'), chat('d', '2026-03-30T08:00:00Z')]
  const groups = groupChatsByDate(chats, now, true, (key) => key)
  expect(groups.map(({ label, chats: members }) => [label, members.map(({ id }) => id).join()])).toEqual([
    ['sidebar.dates.pinned', 'a'], ['sidebar.dates.today', 'b,c'], ['sidebar.dates.yesterday', 'd'],
  ])
})
