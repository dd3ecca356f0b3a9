import { afterEach, expect, test, vi } from 'vitest'
import type { ChatMessage, DocumentPart, ImageLinkPart, ImagePart, MessagePart, TextPart, ToolCallPart, ToolUsingPart } from '~/utils/chat/records'
import { newReply } from '~/utils/chat/reply'
import { buildFeedItems } from './build-feed-items'
import type { FeedAnswer, FeedContext, FeedMessage } from './records'

const context: FeedContext = { keyOf: ({ id }) => id, cloud: false }
let lastId = 0

const text = (words: string): TextPart => ({ type: 'text', text: words })
const image = (name: string, more: Partial<ImagePart> = {}): ImagePart => ({ type: 'image', image: { id: 1, name, type: 'png', url: `/${name}` }, ...more })
const found = (display?: string): ImageLinkPart => ({ type: 'image_link', image_link: { image: '/small', link: 'https://www.a.example/page', width: 4, height: 3, display } })
const file = (version: number): DocumentPart => ({ type: 'document', document: { id: version, name: 'plan.md', size: 1, mime_type: '', url: `/${version}`, artifact: { path: 'plan.md', version } } })
const using = (name: string, more: Partial<ToolUsingPart> = {}): ToolUsingPart => ({ type: 'tool_using', tool_using: name, ...more })
const call = (name: string, more: Partial<ToolCallPart['tool_call']> = {}): ToolCallPart => ({ type: 'tool_call', tool_id: name, tool_call: { name, ui_name: name, input: null, ...more } })
const message = (fields: Partial<ChatMessage>): ChatMessage => ({ ...newReply({ streaming: false }), id: ++lastId, ...fields })
const reply = (...content: MessagePart[]) => message({ content })
const question = () => message({ role: 'user', content: [text('?')] })

function answerOf(shown: ChatMessage, more: Partial<FeedContext> = {}): FeedAnswer {
  return buildFeedItems([shown], { ...context, ...more })[0] as FeedAnswer
}

afterEach(() => { vi.useRealTimers() })

const APP = 'https://0123456789abcdef0123456789abcdef.preview.example/'

test.each<[string, MessagePart[], string]>([
  ['texts with only citations between them are one', [text('a'), { type: 'citations', citations: [] }, text('b'), call('get_time'), text('c')], 'x:0 t:get_time x:4'],
  ['pictures follow each other in one block', [image('a'), image('b'), text('c'), image('d')], 'i:0 x:2 i:3'],
  ['a picture in the making holds its place', [using('image_generation'), { type: 'image_generating' }], 'i:0'],
  ['a finished picture tells of its tool', [call('image_generation'), image('a')], 'i:1'],
  ['a failed one doesn’t', [call('image_generation', { error_text: 'no' })], 't:image_generation'],
  ['a picture that loses its background tells of it itself', [image('a'), using('remove_background', { image_target: 1 })], 'i:0'],
  ['found and saved pictures come after the steps', [found(), image('s', { image_saved: true }), call('get_time'), found(), text('a')], 't:get_time g:0 i:1 x:4'],
  ['or at the end', [found(), { type: 'plan', plan: { items: [] } }], 'g:0'],
  ['a picture for a step opens no gallery', [call('search_images'), found('step')], 't:search_images'],
  ['a file keeps its id through its versions', [file(1), file(2)], 'd:plan.md d:plan.md'],
  ['an app that runs has its own block', [call('share_port', { output_text: `on ${APP}` }), call('share_port', { output_text: 'none' })], 't:share_port a:0 t:share_port'],
  ['a transcription is a card from the start', [using('transcribe_media'), { type: 'sign_in_offer' }], 'l:0 l:1'],
])('%s', (_, parts, ids) => {
  expect(answerOf(reply(...parts)).blocks.map(({ id }) => id).join(' ')).toBe(ids)
})

test('pictures know how many they will be and what shape they have', () => {
  const [block] = answerOf(reply(image('a', { image_aspect: 'vertical', image_prompt: 'кот' }), { type: 'image_generating', image_aspect: 'horizontal' })).blocks
  expect(block).toMatchObject({ count: 2, status: 'generating', aspect: 4 / 3, prompt: 'кот', items: [{ url: '/a', width: 1, height: 1 }] })
})

test('a found picture also belongs to the step that found it', () => {
  const [step, gallery] = answerOf(reply(call('search_images'), found(), found('step'))).blocks
  expect(step).toMatchObject({ images: [{ host: 'a.example' }, { host: 'a.example' }] })
  expect(gallery).toMatchObject({ items: [{ thumb: '/small' }] })
})

test('an answer that had no room to say anything leaves its question in a stack', () => {
  const limited = () => message({ contextLimited: true })
  const items = buildFeedItems([question(), limited(), question(), limited(), question(), limited()], context)
  expect(items.map((item) => item.role === 'user' ? item.stack : item.failure)).toEqual([
    { prev: false, next: true }, { prev: true, next: true }, { prev: true, next: false }, { kind: 'context' },
  ])
})

test.each<[Partial<ChatMessage>, Partial<FeedAnswer>]>([
  [{ streaming: true }, { status: 'thinking' }],
  [{ streaming: true, content: [call('get_time'), text(' ')] }, { status: 'working' }],
  [{ streaming: true, content: [text('a')], retrying: { attempt: 1, max: 3, reason: '' } }, { status: 'streaming', retry: { attempt: 1, max: 3 }, beat: 2 }],
  [{ interrupted: true }, { status: 'waiting' }],
  [{ refusal: { category: null, explanation: null, model: null }, contextLimited: true, continuable: true }, { status: 'done', failure: { kind: 'refusal' }, cut: false }],
  [{ variant: 'danger', traceId: '0123456789' }, { failure: { kind: 'error', code: '01234567' } }],
  [{ continuable: true }, { failure: null, cut: true }],
])('the reply %o shows as %o', (fields, shown) => {
  expect(answerOf(message(fields))).toMatchObject(shown)
})

test('who may not ask gets a card in place of the answer; an event stands before it', () => {
  const refused = answerOf(message({ variant: 'danger', limit: 'seat', content: [text('a')] }))
  expect([refused.blocks.map(({ id }) => id), refused.failure]).toEqual([['p:seat'], null])
  const told = (chatEvent: string) => answerOf(message({ chatEvent, content: [text('a')] })).blocks.map(({ id }) => id)
  expect([told('<chat_event>The user connected the folder'), told('The game on the board finished')]).toEqual([['chat-event', 'x:0'], ['x:0']])
})

test('sources are what the service tells if the text marks them, else the links of the text', () => {
  const cited = (words: string) => answerOf(reply(call('internet_search'), { type: 'text_citations', text_citations: ['https://told.example'] }, text(words)))
  const links = '([Сайт](https://own.example))'
  expect(cited(`Да[1] ${links}`)).toMatchObject({ sources: [{ host: 'told.example' }], blocks: [{ sources: [{ host: 'told.example' }] }, { text: `Да[1] ${links}` }] })
  expect(cited(`Да ${links}`)).toMatchObject({ sources: [{ host: 'own.example' }], blocks: [{}, { text: 'Да[1]' }] })
  expect(answerOf(reply(call('internet_search'), text(`Да ${links}`))).blocks[0]).toMatchObject({ sources: [{ title: 'Сайт' }] })
})

test('what is finished stays the same object; a growing answer changes only where it grows', () => {
  const chat = [question(), message({ streaming: true, content: [call('get_time'), { type: 'skill_proposal', skill_proposal: { name: '', description: '', content: '' } }, text('a')] })]
  const before = buildFeedItems(chat, context)
  expect(buildFeedItems(chat, context)).toEqual(before)
  const growing = chat[1]!.content[2] as TextPart
  growing.text += 'b'
  const after = buildFeedItems(chat, context)
  const blocks = ([, answer]: FeedMessage[]) => (answer as FeedAnswer).blocks
  expect([after[0] === before[0], after[1] === before[1]]).toEqual([true, false])
  expect(blocks(after).map((block, index) => block === blocks(before)[index])).toEqual([true, true, false])
})

test('a step runs as long as it was seen to, unless the service knows better', () => {
  vi.useFakeTimers({ now: 1000 })
  const running = message({ streaming: true, content: [using('get_time', { tool_id: 'a' }), { type: 'thinking', thinking: { summary: '' }, thinking_active: true }] })
  answerOf(running)
  vi.setSystemTime(3000)
  running.content = [{ ...call('get_time'), tool_id: 'a' }, { type: 'thinking', thinking: { summary: '', started_at: '2026-01-01T00:00:00Z', ended_at: '2026-01-01T00:00:05Z' } }]
  answerOf(running)
  vi.setSystemTime(9000)
  const [step, thought] = answerOf(running).blocks
  expect(step).toMatchObject({ startedAt: 1000, endedAt: 3000 })
  expect(thought).toMatchObject({ startedAt: Date.UTC(2026, 0, 1), endedAt: Date.UTC(2026, 0, 1, 0, 0, 5) })
  expect(answerOf(reply(call('get_time'))).blocks[0]).toMatchObject({ startedAt: 0, endedAt: 0 })
})
