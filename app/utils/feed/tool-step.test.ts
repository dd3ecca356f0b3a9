/*
 * Checks how a tool call becomes a step of the feed: its category, its target, the labels of an
 * external server's tool and the output it shows. Apart from the cases of `toolCategoryOf`, which
 * is called directly, all go through `toolStepOf` with a finished call and one fixed context.
 */
import { expect, test } from 'vitest'
import type { ToolCallPart } from '~/utils/chat/records'
import type { FeedToolStep } from './records'
import { toolCategoryOf, toolStepOf } from './tool-step'

/**
 * The skill lookup knows `mail` alone, so that `other` shows the fallback to the raw name.
 */
const context = {
  keyOf: () => '', cloud: true,
  mcp: (key: string) => key === '3f9a1c07' ? { name: 'Календарь' } : undefined,
  skill: (name: string) => name === 'mail' ? 'Письма' : undefined,
}

function stepOf(name: string, input: Record<string, unknown>, output_text = ''): FeedToolStep {
  const part: ToolCallPart = { type: 'tool_call', tool_call: { name, ui_name: name, input, output_text } }
  return toolStepOf(part, 't:0', { startedAt: 0 }, context)
}

// `tab_open` lands in `search` though `tab_upload` is `browser`: the prefix is tested on the
// canonical name, not on the given one.
test.each([
  ['run_command', 'shell'], ['tab_upload', 'browser'], ['tab_open', 'search'], ['browser_open', 'search'], ['edit_file', 'files'], ['anything', 'search'],
])('%s is of the kind %s', (name, category) => {
  expect(toolCategoryOf(name)).toBe(category)
})

// The blank `query` is passed over for `command`, whose 81 letters are clipped to 79 and an
// ellipsis, 80 in all.
test.each([
  ['read_chat', { name: 'x' }, '<past_chat id="5" title="Отпуск">…', 'Отпуск'],
  ['ext_ask_agent', {}, 'agent «Юрист» says', 'Юрист'],
  ['load_skill', { name: 'mail' }, '', 'Письма'],
  ['load_skill', { name: 'other' }, '', 'other'],
  ['read_webpage', { url: 'https://www.a.example/b' }, '', 'a.example'],
  ['run_command', { query: ' ', command: 'x'.repeat(81) }, '', `${'x'.repeat(79)}…`],
  ['get_time', { zone: 1 }, '', undefined],
])('%s with %o works on %s%s', (name, input, output, target) => {
  expect(stepOf(name, input, output).target).toBe(target)
})

test('a tool of an external server tells whose it is and what it is for', () => {
  // The full stop of `_intent` is gone from the title, and `query` gives no target, since external
  // tools get none.
  const { title, titleKey, target, mcp } = stepOf('ext_mcp_3f9a1c07_listEvents', { _intent: 'Смотрю встречи.', query: 'a' })
  expect([title, titleKey, target]).toEqual(['Смотрю встречи', undefined, undefined])
  expect(mcp).toEqual({ service: 'Календарь', icon: '', tool: 'List events', caption: 'Смотрю встречи' })
})

test('an agent’s step quotes the question and the answer, an opened app says nothing', () => {
  expect(stepOf('ext_ask_agent', { question: ' Как? ' }, 'x <agent_answer>\nТак </agent_answer>').output).toBe('> Как?\n\nТак')
  expect(stepOf('ext_open_app', {}, 'APP CARD').output).toBeUndefined()
  expect(stepOf('run_command', {}, 'done')).toMatchObject({ output: 'done', titleKey: 'feed.toolSign.cloud.runCommand', status: 'done' })
})
