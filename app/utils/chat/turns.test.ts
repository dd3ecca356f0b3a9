/*
 * Checks how turns from the history become messages and parts. Small builders make turns, items
 * and tool calls with defaults, and each test overrides just the fields it is about. Whole turns
 * go through turnsToMessages, single items and lists through the two contentParts functions, so
 * the card readers and the file handling are exercised through them too.
 */
import { beforeEach, expect, test } from 'vitest'
import { resetNuxt } from '~~/tests/nuxt/state'
import type { ChatTurn, TurnContentItem } from './records'
import { contentPartsFromTurnItem, contentPartsFromTurnItems, turnsToMessages } from './turns'

// The expected addresses are built from these two settings, so each test starts with them set
// afresh: x/a.png comes out under the storage address, a found picture under the web one.
beforeEach(() => resetNuxt({ webUrl: 'https://web', storageUrl: 'https://files' }))

const turn = (fields: Partial<ChatTurn>): ChatTurn => ({ id: 7, status: 'completed', input: [{ type: 'text', text: 'hi' }], output: [], ...fields })
const text = (value: string): TurnContentItem => ({ type: 'text', text: value })
/**
 * Without an output the call counts as still pending. The casts let a test pass partial outputs
 * that the types would refuse.
 */
const call = (name: string, input: object, output?: object): TurnContentItem => ({ type: 'tool_call', id: 'c1', tool_call: { name, input: input as Record<string, unknown>, output: output as never } })
const content = (...items: TurnContentItem[]) => ({ type: 'content', content: items })
/**
 * The id is a string here, while the parts are expected to carry the number 5.
 */
const file = (fields: object): TurnContentItem => ({ type: 'file', file: { id: '5', name: 'a.png', mime_type: 'image/png', provider_data: { path: 'x/a.png' }, ...fields } })
/**
 * Contains letters, so the rows that pass it in upper case really test that the id is lowered
 * again.
 */
const ID = '0f8fad5b-d9cb-469f-a165-70867728950e'

test('a turn gives a question and a reply, and a hidden input only the reply', () => {
  // Both outputs are given on purpose: the final 'hello' has to win over the partial 'hel'.
  const [question, reply] = turnsToMessages([turn({ output: [text('hello')], partial_output: [text('hel')] })])
  // Two messages come from one turn, so their ids are derived from its id: for 7 the question gets
  // 14 and the reply 15.
  expect(question).toMatchObject({ id: 14, turnId: 7, role: 'user', content: [{ type: 'text', text: 'hi' }] })
  expect(reply).toMatchObject({ id: 15, turnId: 7, role: 'assistant', content: [{ type: 'text', text: 'hello' }], streaming: false, rateable: true, feedback: null })
  // Each of the two turns gives one message, a reply: one has its input hidden, the other has
  // none.
  expect(turnsToMessages([turn({ is_input_hidden: true }), turn({ input: [] })])).toHaveLength(2)
})

test('a running turn shows what it has so far, with its pending tools', () => {
  // The call has no output yet, so it appears as tool_using with both names: the display name for
  // showing and the raw one beside it.
  const [, reply] = turnsToMessages([turn({ status: 'streaming', partial_output: [text('so'), call('generate_image', { aspect: 'vertical' })] })])
  expect(reply).toMatchObject({ streaming: true, rateable: false, content: [{ text: 'so' }, { type: 'tool_using', tool_using: 'image_generation', tool_name: 'generate_image', tool_id: 'c1', image_aspect: 'vertical' }] })
})

test('an event text leaves the question and opens the reply', () => {
  // Both texts are in one input. The event must not show in the question, yet must stay readable
  // on the reply.
  const [question, reply] = turnsToMessages([turn({ input: [text('<chat_event>x</chat_event>'), text('and?')] })])
  expect(question!.content).toEqual([{ type: 'text', text: 'and?' }])
  expect(reply!.chatEvent).toBe('<chat_event>x</chat_event>')
})

test('a generated image replaces its call', () => {
  // toEqual compares the whole list, so a leftover tool step beside the image would fail. The
  // requested aspect and the real size are passed on independently: 'square' stays although the
  // file is 300 by 100.
  expect(contentPartsFromTurnItem(call('generate_image', { aspect: 'square', prompt: 'cat' }, content(file({ width: 300, height: 100 }))))).toEqual([
    { type: 'image', image: { id: 5, name: 'a.png', type: 'png', url: 'https://files/x/a.png', width: 300, height: 100 }, image_aspect: 'square', image_prompt: 'cat' },
  ])
})

test('a failed call says why, and a long output is cut', () => {
  expect(contentPartsFromTurnItem(call('web_search', {}, { type: 'error', error: { message: 'no net' } }))).toMatchObject([{ type: 'tool_call', tool_call: { ui_name: 'internet_search', error_text: 'no net' } }])
  // One character over the limit: 4001 go in, 4000 and the ellipsis come out.
  expect(contentPartsFromTurnItem(call('run_command', {}, content(text('x'.repeat(4001)))))).toMatchObject([{ tool_call: { output_text: `${'x'.repeat(4000)}…` } }])
})

// Each row gives a label, the raw tool name, its input, its output and the exact parts expected.
// An empty list means that nothing is shown, not even the step. That holds for skipped cards and
// hidden tools, and for a plan in which one item has a blank title: the whole plan is dropped, not
// just that item.
test.each<[string, string, object, object, object[]]>([
  ['app card', 'ext_open_app', {}, content(text(`app card ${ID} shown to the user: «Счёт «2»».`)), [{ type: 'app_launch', app_launch: { id: ID, title: 'Счёт «2»' }, tool_id: 'c1' }]],
  ['sign-in offer', 'ext_offer_sign_in', {}, content(), [{ type: 'sign_in_offer', tool_id: 'c1' }]],
  ['video request', 'request_video', {}, content(text(`VIDEO REQUEST ${ID.toUpperCase()}`)), [{ type: 'video_request', video_request: { id: ID }, tool_id: 'c1' }]],
  ['skipped video request', 'request_video', {}, content(text('VIDEO REQUEST SKIPPED: busy')), []],
  ['game', 'start_game', {}, content(text(`GAME ${ID} started`)), [{ type: 'game', game: { id: ID }, tool_id: 'c1' }]],
  ['skipped game', 'start_game', {}, content(text('GAME SKIPPED')), []],
  ['group plan', 'propose_chat_groups', {}, content(text(`CHAT GROUP PLAN ${ID} proposed`)), [{ type: 'chat_group_plan', plan: { id: ID }, tool_id: 'c1' }]],
  ['skipped group plan', 'propose_chat_groups', {}, content(text('PLAN SKIPPED')), []],
  ['schedule', 'ext_create_schedule', {}, content(text(`schedule proposal ${ID.toUpperCase()}`)), [{ type: 'schedule_proposal', schedule_proposal: { id: ID }, tool_id: 'c1' }]],
  ['skill', 'ext_propose_skill', { name: ' n ', description: 'd', content: 'c' }, content(), [{ type: 'skill_proposal', skill_proposal: { name: 'n', description: 'd', content: 'c' }, tool_id: 'c1' }]],
  ['transcription', 'transcribe_media', {}, content(file({ name: '', mime_type: '', transcript: { segments: 2 } })), [{ type: 'transcription', tool_id: 'c1', transcription: { state: 'done', file: { id: 5, name: 'расшифровка.md', size: 0, mime_type: 'text/markdown', url: 'https://files/x/a.png' }, summary: { segments: 2 } } }]],
  ['plan', 'update_plan', { items: [{ title: ' a ', status: 'pending', note: ' ' }] }, content(), [{ type: 'plan', plan: { items: [{ title: 'a', status: 'pending' }] }, tool_id: 'c1' }]],
  ['plan with a nameless item', 'update_plan', { items: [{ title: 'a', status: 'pending' }, { title: ' ', status: 'pending' }] }, content(), []],
  ['hidden tool', 'stop_turn', {}, content(text('x')), []],
])('the result of a %s', (_, name, input, output, parts) => {
  // The list is compared as a whole, so a card has to stand alone, without the step of its call.
  expect(contentPartsFromTurnItem(call(name, input, output))).toEqual(parts)
})

test('a removed background changes the picture in place', () => {
  // The call names picture 5, which came earlier in the list, so this needs the function that sees
  // all items together. The result takes that picture's place before the text and brings its own
  // id, 6; nothing is added at the end.
  const parts = contentPartsFromTurnItems([file({}), text('now'), call('remove_background', { image: '5' }, content(file({ id: 6, url: 'https://new' })))])
  expect(parts).toEqual([{ type: 'image', image: { id: 6, name: 'a.png', type: 'png', url: 'https://new' }, image_background_removed: true }, { type: 'text', text: 'now' }])
})

test('found pictures come through the service, own ones directly', () => {
  // The scheme is in capitals to show that case doesn't matter when telling a foreign address from
  // an own path. The foreign one is encoded whole into the query, so its own question mark can't
  // break it. A missing origin gives an empty link, and empty results still give a citations part.
  const parts = contentPartsFromTurnItem({ type: 'search', search: { results: [], images: [{ image_url: 'HTTPS://a/b?c', origin_url: 'https://o' }, { image_url: '/own.png' }], display: 'strip' } })
  expect(parts).toEqual([
    { type: 'citations', citations: [] },
    { type: 'image_link', image_link: { image: 'https://web/api/search-image?url=HTTPS%3A%2F%2Fa%2Fb%3Fc', link: 'https://o', display: 'strip' } },
    { type: 'image_link', image_link: { image: '/own.png', link: '', display: 'strip' } },
  ])
})
