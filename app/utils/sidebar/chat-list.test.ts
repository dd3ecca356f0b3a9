/*
 * Tests how a sidebar's chat list takes in fresh pages and moved chats. Small builders make chats
 * and records of local changes, and `shown` turns a list into one line of text, so that a case
 * compares order, pins, names and activities at once. Some cases also check `parked`, which the
 * functions change in place.
 */
import { expect, test } from 'vitest'
import { appendPage, type ChatSummary, type LocalChanges, mergeFirstPage, noLocalChanges, placeByPin } from './chat-list'

/**
 * When the page was asked for. A change at this very moment still counts as later, one at `SINCE -
 * 1` as earlier.
 */
const SINCE = 1_000_000
/**
 * `day` sets the creation time, which orders the chats because `last_activity_at` is left out.
 * Merging writes to chat objects, so each call makes a new one.
 */
const chat = (id: string, day: number, more: Partial<ChatSummary> = {}): ChatSummary => ({
  id, name: id, is_pinned: false, activity: null, created_at: new Date(Date.UTC(2026, 0, day)).toISOString(), ...more,
})
const changed = (kind: 'named' | 'activity' | 'touched' | 'removed', id: string, at = SINCE): LocalChanges => {
  const changes = noLocalChanges()
  changes[kind].set(id, at)
  return changes
}
const shown = (list: ChatSummary[]) => list.map(({ id, name, is_pinned, activity }) => `${is_pinned ? '*' : ''}${id}:${name}${activity ? `:${activity}` : ''}`).join(' ')

test.each<[string, ChatSummary[], ChatSummary[], LocalChanges, string]>([
  ['a rename made meanwhile stays', [chat('a', 9, { name: 'new' })], [chat('a', 9)], changed('named', 'a'), 'a:new'],
  ['one made before gives way', [chat('a', 9, { name: 'old' })], [chat('a', 9)], changed('named', 'a', SINCE - 1), 'a:a'],
  ['a pin set meanwhile stays', [chat('a', 9, { is_pinned: true })], [chat('b', 9), chat('a', 8)], changed('named', 'a'), '*a:a b:b'],
  ['an activity set meanwhile stays', [chat('a', 9, { activity: 'running' })], [chat('a', 9)], changed('activity', 'a'), 'a:a:running'],
  ['a chat removed meanwhile stays away', [], [chat('a', 9), chat('b', 8)], changed('removed', 'a'), 'b:b'],
  ['a chat removed elsewhere goes', [chat('a', 9), chat('b', 8), chat('old', 1)], [chat('a', 9), chat('c', 7)], noLocalChanges(), 'a:a c:c old:old'],
  ['one written in here, which the service may not know of, stays', [chat('b', 8)], [chat('a', 9), chat('c', 7)], changed('touched', 'b', SINCE - 600_000), 'a:a c:c b:b'],
  ['an older run of a task gives way', [chat('run1', 1, { schedule: 5 }), chat('talked', 1, { schedule: 5, schedule_talked: true })], [chat('run2', 9, { schedule: 5 })], noLocalChanges(), 'run2:run2 talked:talked'],
])('merging: %s', (_, list, chats, changes, result) => {
  // No page here holds `older`, so more pages must follow and the oldest unpinned chat is the
  // limit. With days 9 and 7 listed, `b` of day 8 should have been there and goes, while `old` of
  // day 1 may lie further down and stays.
  expect(shown(mergeFirstPage(list, { chats, lastChatId: 'older', since: SINCE }, changes))).toBe(result)
})

test('a chat unpinned elsewhere is no place to load the next page from', () => {
  const changes = noLocalChanges()
  const list = [chat('old', 1, { is_pinned: true }), chat('a', 9)]
  // `old` is pinned here but missing in the page, with no local change to explain it: it loses its
  // pin. Nothing older is loaded, so it is parked at the end.
  expect(shown(mergeFirstPage(list, { chats: [chat('a', 9)], lastChatId: 'older', since: SINCE }, changes))).toBe('a:a old:old')
  expect([...changes.parked]).toEqual(['old'])
})

test('a first page that is the whole list leaves nothing else', () => {
  const page = { chats: [chat('a', 9)], lastChatId: 'a', since: SINCE }
  expect(shown(mergeFirstPage([chat('a', 9), chat('old', 1)], page, noLocalChanges()))).toBe('a:a')
  // `null` means that there is no unpinned chat at all, so even an empty page clears the list.
  expect(mergeFirstPage([chat('a', 9)], { chats: [], lastChatId: null, since: SINCE }, noLocalChanges())).toEqual([])
})

test('a page that shows where a parked chat belongs puts the list in order', () => {
  const changes = noLocalChanges()
  const list = [chat('pinned', 1, { is_pinned: true }), chat('a', 9), chat('parked', 5)]
  changes.parked.add('parked')
  // The page names the parked chat, which is not added twice but sets off the sorting by day: 9,
  // 6, 5, 4. The pinned chat stays ahead despite its day 1.
  expect(shown(appendPage(list, [chat('b', 6), chat('parked', 5), chat('c', 4)], SINCE, changes))).toBe('*pinned:pinned a:a b:b parked:parked c:c')
  expect(changes.parked.size).toBe(0)
})

test.each<[string, ChatSummary, string, boolean]>([
  ['pinned, it stands among the pinned by time', chat('x', 6, { is_pinned: true }), 'p8 x p4 a9 b3', false],
  ['unpinned, before the first older one', chat('x', 6), 'p8 p4 a9 x b3', false],
  ['unpinned and older than all, at the end', chat('x', 1), 'p8 p4 a9 b3 x', true],
])('%s', (_, moved, order, atEnd) => {
  const list = [chat('p8', 8, { is_pinned: true }), chat('x', 6), chat('p4', 4, { is_pinned: true }), chat('a9', 9), chat('b3', 3)]
  const placed = placeByPin(list, moved)
  // The unpinned `x` of day 6 passes `p4`, which is older but pinned, and stops before `b3`.
  expect(placed.list.map(({ id }) => id).join(' ')).toBe(order)
  expect(placed.atEnd).toBe(atEnd)
})
