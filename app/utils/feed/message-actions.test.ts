/*
 * Checks what surrounds an answer: the action buttons and their row, the notice at its foot, the
 * cards of its parts, the plan line, the source hosts and the time. Most cases are tables of
 * partial messages run through pure functions, with a fake translator that returns keys, so the
 * expectations don't depend on the catalog's wording.
 */
import { expect, test } from 'vitest'
import { feedCard } from './card'
import { actionsRow, messageActions, messageTime, planChip, sourceHosts } from './message-actions'
import { messageNotice } from './notice'
import type { FeedAnswer, FeedFailure, FeedPlanItem } from './records'

/**
 * Strips only the prefixes of actions and plan, then appends the named values, so
 * `feed.plan.progress` with 1 and 2 reads 'progress 1 2'.
 */
const translate = (key: string, named = {}) => [key.replace(/^feed\.(?:actions|plan)\./, ''), ...Object.values(named)].join(' ')

test('copying always comes first, what can’t be done isn’t there', () => {
  const keys = (rateable: boolean, isRegenerable: boolean) => messageActions({ rateable, voted: null, locked: false }, isRegenerable, translate).map(({ key }) => key).join(' ')
  expect([keys(true, true), keys(false, true), keys(true, false)]).toEqual(['copy good bad regenerate', 'copy regenerate', 'copy good bad'])
  // slice(1) skips the copy button. A locked rating disables both votes and changes the label of
  // the bad one, whichever way the vote went.
  expect(messageActions({ rateable: true, voted: 'down', locked: true }, false, translate).slice(1)).toEqual([
    { key: 'good', label: 'good', isPressed: false, isDisabled: true }, { key: 'bad', label: 'feedbackSent', isPressed: true, isDisabled: true },
  ])
})

const card = (id: string, content: object) => ({ kind: 'legacy', id, content, streaming: false })
const film = card('l:0', { type: 'video_request', video_request: { id: 'v' } })

// Each row overrides only what matters to it; the rest is a finished answer without blocks or
// failure.
test.each<[string, object, string]>([
  ['a finished answer', { blocks: [{ kind: 'text', id: 'x:0' }] }, 'all'],
  ['a running one', { status: 'streaming' }, 'none'],
  ['no room for any answer', { failure: { kind: 'context' } }, 'none'],
  ['a chat that was compacted', { blocks: [card('l:0', { type: 'compaction' })] }, 'none'],
  ['a film in the making', { blocks: [film] }, 'none'],
  ['no leave to ask', { blocks: [card('p:auth', { type: 'text', text: 'auth' })] }, 'time'],
])('under %s', (_, answer, row) => {
  const message = { role: 'assistant', status: 'done', failure: null, retry: null, blocks: [], ...answer } as unknown as FeedAnswer
  // Only the video 'v' counts as running, which is the id inside `film`.
  expect(actionsRow(message, (id) => id === 'v')).toBe(row)
})

// The same failure is expected with and without being last: buttons, the error code and the access
// card belong to the last message alone.
test.each<[FeedFailure, boolean, unknown]>([
  [{ kind: 'balance' }, true, 'access'],
  [{ kind: 'balance' }, false, { text: 'feed.notice.balance', buttons: [] }],
  [{ kind: 'error', code: 'abc' }, true, { code: 'abc', text: 'feed.notice.error', buttons: [{ event: 'retry' }] }],
  [{ kind: 'error', code: 'abc' }, false, { text: 'feed.notice.error', buttons: [] }],
  [{ kind: 'context' }, true, { buttons: [{ event: 'compact' }, { event: 'newChat' }] }],
  [{ kind: 'context', onlyQuestion: true }, true, { text: 'feed.notice.contextQuestion', buttons: [{ event: 'compact', label: 'feed.notice.editQuestion' }] }],
])('the failure %o on the last message %s', (failure, isLast, notice) => {
  // toMatchObject lets a row name only some fields of a button, but the number of buttons still
  // has to match. `cut` is true throughout, so isCut follows isLast.
  expect(messageNotice({ retry: null, failure, cut: true }, isLast)).toMatchObject({ failure: notice, isCut: isLast })
})

test('each part finds its card, and an app opens by itself only in a running answer', () => {
  // The tool_id turns up as launchId only in the streaming case.
  const app = { type: 'app_launch', app_launch: { id: 'a', title: 'Игра' }, tool_id: 't' } as const
  // A text part gets a card only if it names an access kind: 'auth' does, an ordinary word gives
  // null. User input splits into 'event' and 'input' by its text.
  const cards = [
    feedCard({ kind: 'legacy', id: '', content: app, streaming: true }),
    feedCard({ kind: 'legacy', id: '', content: app, streaming: false }),
    ...['auth', 'Привет'].map((text) => feedCard({ kind: 'legacy', id: '', content: { type: 'text', text }, streaming: false })),
    ...['<chat_event>x', 'И ещё'].map((text) => feedCard({ kind: 'legacy', id: '', content: { type: 'user_input', user_input: { id: '', text } }, streaming: false })),
  ]
  expect(cards).toEqual([
    { card: 'app', id: 'a', title: 'Игра', launchId: 't' }, { card: 'app', id: 'a', title: 'Игра' },
    { card: 'access', kind: 'auth' }, null, { card: 'event', text: '<chat_event>x' }, { card: 'input', text: 'И ещё' },
  ])
})

// An active step is named only while the answer runs; once it is done, an unfinished plan falls
// back to the plain title.
test.each<[FeedPlanItem['status'][], FeedAnswer['status'], string]>([
  [['done', 'done'], 'streaming', 'complete'], [['done', 'active'], 'working', 'current Шаг 1…'], [['done', 'active'], 'done', 'title'],
])('a plan with %j in an answer that is %s reads %s', (statuses, status, title) => {
  // Titles count from 0, so 'Шаг 1' is the second step.
  const chip = planChip({ status, plan: statuses.map((each, index) => ({ title: `Шаг ${index}`, status: each })) }, translate)
  expect([chip.title, chip.progress]).toEqual([title, `progress ${statuses.filter((each) => each === 'done').length} 2`])
})

test('small things under an answer', () => {
  // Repeated hosts go before the cut to three: a, b, a, c, d leaves a, b, c.
  expect(sourceHosts(['a', 'b', 'a', 'c', 'd'].map((host) => ({ host, url: '', title: '' })))).toEqual(['a', 'b', 'c'])
  // A time without a zone is read as local, so the expected hour holds in whatever zone the test
  // runs.
  expect(messageTime('2026-03-05T09:04:07', 'ru')).toEqual({ short: '09:04', full: '5 марта 2026 г. в 09:04:07' })
  // An empty and a missing time both make an invalid date, which gives null.
  expect([messageTime('', 'ru'), messageTime(undefined, 'en')]).toEqual([null, null])
})
