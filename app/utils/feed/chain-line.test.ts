/*
 * Checks how steps are grouped into chains, how a chain is summed up in one line, and when it
 * counts as live. The fixtures are partial objects cast to the feed's types, with fixed times, so
 * durations can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { chainLine, isChainLive } from './chain-line'
import type { FeedAnswer, FeedBlock, FeedStep } from './records'
import { answerSegments } from './segments'

/**
 * Drops `feed.` and appends the named values: `feed.chain.steps` with n = 2 reads 'chain.steps 2'.
 */
const translate = (key: string, named = {}) => [key.replace('feed.', ''), ...Object.values(named)].join(' ')
/**
 * Lasts 2 seconds; the tool below starts at 2000, before the thought ends, so the two overlap.
 */
const thought = (id: string, more = {}) => ({ kind: 'thinking', id, text: 'План', status: 'done', startedAt: 1000, endedAt: 3000, ...more }) as FeedStep
const tool = (id: string, more = {}) => ({ kind: 'tool', id, tool: 'search', title: 'Ищу', status: 'done', startedAt: 2000, endedAt: 9000, ...more }) as FeedStep
const other = (kind: string) => ({ kind, id: kind }) as FeedBlock

test('steps that follow each other make one chain, a text between them two', () => {
  const blocks = [thought('a'), tool('b'), other('file'), tool('c'), other('text'), tool('d')]
  // A chain shows as its joined step ids, any other segment as its key.
  const keys = (plan: FeedAnswer['plan']) => answerSegments({ blocks, plan }).map((segment) => segment.kind === 'chain' ? segment.blocks.map(({ id }) => id).join('') : segment.key)
  // The file between b and c neither splits the chain nor makes a segment. With a plan, even an
  // empty one, the chains go and only the text remains.
  expect([keys(null), keys([])]).toEqual([['abc', 'text', 'd'], ['text']])
})

// Time runs from the first start to the latest end, so 1000 to 9000 gives 8 seconds, not the sum
// of the steps. A step the user stopped isn't counted as an error, and a start of 0 leaves the
// duration out.
test.each<[string, FeedStep[], boolean, string[]]>([
  ['one thought', [thought('a')], false, ['chain.thoughts', 'steps.seconds 2', '']],
  ['two thoughts', [thought('a'), thought('b')], false, ['chain.thoughts', 'chain.steps 2 · steps.seconds 2', '']],
  ['work with a failure, and a step that the user stopped', [thought('a'), tool('b', { status: 'error', error: 'x' }), tool('c', { status: 'error', error: 'Остановлено' })], false, ['chain.work', 'chain.steps 3 · steps.seconds 8', 'chain.errors 1']],
  ['steps of long ago', [tool('a', { startedAt: 0, endedAt: 0 })], false, ['chain.work', 'chain.steps 1', '']],
  ['a step that runs', [thought('a'), tool('b', { status: 'running', endedAt: undefined })], true, ['Ищу…', 'chain.steps 2 · steps.seconds 10', '']],
])('%s', (_, chain, isLive, texts) => {
  // A step without an end is measured up to this `now`: 11000 - 1000 gives 10 seconds.
  const { label, meta, errors } = chainLine(chain, isLive, 11_000, translate)
  expect([label, meta, errors]).toEqual(texts)
})

test.each<[string, FeedStep[], FeedAnswer['status'], boolean]>([
  ['the last steps of an answer without a text', [tool('b')], 'working', true],
  ['earlier steps', [tool('a')], 'working', false],
  ['steps of a finished answer', [tool('b')], 'done', false],
  ['a step that still runs under the text', [tool('a', { status: 'running' })], 'streaming', true],
])('%s: at work %s', (_, chain, status, isLive) => {
  // The answer ends with b, so while it is 'working' only the chain ending in b is live; a running
  // step makes its chain live anywhere.
  expect(isChainLive({ status, blocks: [tool('a'), other('text'), tool('b')] }, chain)).toBe(isLive)
})
