/*
 * Runs the real stream client against a scripted service and an in-memory chat. openChat wires
 * them together; a test queues answers under a request path, say() puts a question with its reply
 * into the buffer and sends it, and the assertions read the buffer, the shared maps and the list
 * of calls. The history is scripted apart from that: reading it uses up no answer and isn't listed
 * in asked. Timers are fake, so a waiting client moves on when the test advances the time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { messageText, newQuestion, newReply } from '~/utils/chat/reply'
import { systemClock } from '~/utils/chat/stream/clock'
import type { SharedChatState, StreamDependencies } from '~/utils/chat/stream/dependencies'
import type { Account } from '~/utils/chat/stream/send-failure'
import { createStreamClient } from '~/utils/chat/stream/stream-client'
import { createTurnNotices } from '~/utils/chat/stream/turn-notices'
import { addMissingTurns, emptyBuffer, pushMessage, streamingReply } from '~/utils/chat/chat-buffer'

const CHAT = 'c'
/**
 * The empty line at the end closes a server-sent event; without it the next event would run into
 * this one.
 */
const event = (name: string, data: object) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`
/**
 * The index names the content part that the text is added to.
 */
const delta = (text: string, index = 0) => event('content_delta', { index, delta: text })
const stored = (id: number, question: string, answer: string, more: Partial<ChatTurn> = {}): ChatTurn => ({
  id, status: 'completed', input: [{ type: 'text', text: question }], output: [{ type: 'text', text: answer }], ...more,
})

beforeEach(() => {
  vi.useFakeTimers()
  // The client logs the failures that it handles, and many tests cause them on purpose.
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** An open chat whose service answers by script: each call takes the next answer of its kind. */
function openChat({ account = {}, turns = [], translate }: { account?: Partial<Account>; turns?: ChatTurn[]; translate?: StreamDependencies['translate'] } = {}) {
  const buffer = emptyBuffer()
  const answers: Record<string, (Response | Error)[]> = {}
  const asked: string[] = []
  // Each call uses up one answer. An Error in the list is thrown, as fetch does without a network.
  // Once the list is empty, 'stream' gets a 404 and other paths a 200 without a body, which the
  // client doesn't take for a reply.
  const take = async (name: string) => {
    asked.push(name)
    const answer = answers[name]?.shift()
    if (answer instanceof Error) throw answer
    return answer ?? new Response(null, { status: name === 'stream' ? 404 : 200 })
  }
  const shared: SharedChatState = {
    pendingPermissions: new Map(), stopping: new Map(), queuedInputs: new Map(),
    sending: new Map(), adding: new Map(), readers: new Map(), pausedCalls: new Map(), doubted: new Map(),
  }
  const history = { turns }
  const away = vi.fn()
  // The history goes out as a copy, so what the client does to its messages can't change the
  // test's turns. A fixed random value keeps runs alike.
  const dependencies: StreamDependencies = {
    service: { post: (_, path) => take(path), stream: () => take('stream'), turns: async () => structuredClone(history.turns) },
    store: {
      messages: () => buffer.messages, assistantStream: () => streamingReply(buffer.messages), push: (_, message) => pushMessage(buffer, message),
      catchUp: (_, missing) => addMissingTurns(buffer, missing), renameChat() {}, setActivity() {}, setContext() {}, refreshAfterTurn: async () => {},
    },
    shared, translate, clock: systemClock, random: () => 0.5, serviceAway: away, folderFilesChanged: async () => {},
    account: () => ({ isGuest: false, maySubscribe: false, hasOrganization: false, ...account }),
  }
  const client = createStreamClient(dependencies)
  // send looks for the streaming reply in the store and does nothing without one, so both messages
  // have to be there before it is called.
  const say = (text: string) => {
    buffer.messages.push(newQuestion([{ type: 'text', text }], ''), newReply())
    return client.send(CHAT, { input: [{ type: 'text', text }] })
  }
  // The client and the notices work on the same dependencies, so both write to one buffer. reply
  // is a function because the last message changes during a test.
  return { buffer, answers, asked, shared, history, away, client, say, notices: createTurnNotices(CHAT, dependencies, client), reply: () => buffer.messages.at(-1)! }
}

/** A body that says these pieces and then, unless it ends, nothing more. */
function stream(pieces: string[], ends = true): Response {
  return new Response(new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece))
      // Left open, the body keeps its reader waiting, as a connection does that has gone silent.
      if (ends) controller.close()
    },
  }))
}

test('a stream that falls silent is left after 45 seconds and taken up again two seconds later', async () => {
  const { say, answers, asked, history, reply } = openChat()
  answers.messages = [stream([delta('Пер')], false)]
  // The turn is still streaming in the history, so there is something to take up again.
  history.turns = [stored(9, '?', '', { status: 'streaming' })]
  // The snapshot replaces the 'Пер' read before. Its part has _idx 4, so the delta with index 4 is
  // added to it: 'Первая' and ' часть' make 'Первая часть'.
  answers.stream = [stream([event('content_snapshot', { content: [{ type: 'text', text: 'Первая', _idx: 4 }] }), delta(' часть', 4), event('turn_complete', { turn_id: 9 })])]
  const done = say('?')
  // 45,000 ms of silence and 2,000 ms of waiting make 47,000. At 46,900 nothing may have been
  // asked yet; 200 ms later it must have been.
  await vi.advanceTimersByTimeAsync(46_900)
  expect(asked).toEqual(['messages'])
  await vi.advanceTimersByTimeAsync(200)
  await done
  expect(asked).toEqual(['messages', 'stream'])
  expect(reply()).toMatchObject({ content: [{ text: 'Первая часть' }], streaming: false, turnId: 9, rateable: true })
})

test('a reply whose turn is over ends as the history has it, also where less had been read or more', async () => {
  const { say, answers, history, reply } = openChat()
  // This body closes without turn_complete, so the client can't take the reply for finished and
  // asks for the stream again.
  answers.messages = [stream([delta('Начало и лишнее')])]
  // The 410 leaves the history to decide, and its shorter text replaces the longer one that was
  // read.
  answers.stream = [new Response(null, { status: 410 })]
  history.turns = [stored(3, '?', 'Начало')]
  const done = say('?')
  await vi.advanceTimersByTimeAsync(2000)
  await done
  expect(messageText(reply())).toBe('Начало')
})

test('without a network the reply is given up, and becomes whole once the history can be read', async () => {
  const { say, answers, history, client, reply, buffer } = openChat()
  answers.messages = [stream([delta('Начало')])]
  // Four attempts fail; a fifth would get a 404 from the empty script instead of a network error.
  answers.stream = Array.from({ length: 4 }, () => new TypeError('offline'))
  const done = say('?')
  await vi.advanceTimersByTimeAsync(47_000)
  await done
  expect(reply()).toMatchObject({ retryable: true, content: [{ text: 'Начало [соединение потеряно — проверьте сеть и попробуйте ещё раз]' }] })

  history.turns = [stored(3, '?', 'Начало и конец')]
  // The note in brackets has to go along with the partial text. The length check below shows that
  // the stored turn was put into the reply and not added as a second pair.
  await client.reconnect(CHAT)
  expect(reply()).toMatchObject({ retryable: false, content: [{ text: 'Начало и конец' }] })
  expect(buffer.messages).toHaveLength(2)
})

test('leaving right after sending never puts an older answer under the new question', async () => {
  const { say, answers, history, client, reply, buffer } = openChat()
  history.turns = [stored(3, 'Да?', 'Старый ответ')]
  // The older question has the same text on purpose: whoever matched by text alone would take its
  // answer for the new one.
  buffer.messages.push({ ...newQuestion([{ type: 'text', text: 'Да?' }], ''), id: 6, turnId: 3 }, { ...newReply({ streaming: false }), id: 7, turnId: 3 })
  let arrive: (response: Response) => void = () => {}
  // take is async, so a promise in the script holds the request open until arrive is called.
  answers.messages = [new Promise<Response>((resolve) => { arrive = resolve }) as unknown as Response]
  void say('Да?')
  client.abort()
  const opened = client.syncWithHistory(CHAT)
  await vi.advanceTimersByTimeAsync(100)
  // The message is still on its way: nothing is decided yet.
  expect(reply().streaming).toBe(true)
  // A 500 leaves open whether the message arrived, so the history is asked before the reply counts
  // as refused.
  arrive(new Response(null, { status: 500 }))
  await opened
  expect(reply()).toMatchObject({ streaming: false, retryable: true })
  expect(messageText(reply())).not.toContain('Старый ответ')

  // Trying again sends the question that never arrived.
  answers.messages = [stream([delta('Новый'), event('turn_complete', {})])]
  // The older pair has places 0 and 1, so 3 is the second reply. retry needs a reply that is
  // streaming, and the refused one no longer is.
  buffer.messages[3] = newReply()
  await client.retry(CHAT, {})
  expect(messageText(reply())).toBe('Новый')
})

test('a message whose answer was lost is not sent twice', async () => {
  const { say, answers, asked, history, client, reply, buffer } = openChat()
  // With an empty history nothing shows that the message arrived, so this first attempt ends as a
  // failure.
  answers.messages = [new TypeError('offline')]
  await say('Привет')
  expect(reply()).toMatchObject({ variant: 'danger', retryable: true })
  history.turns = [stored(1, 'Привет', 'Здравствуйте')]
  buffer.messages[1] = newReply()
  // retry looks at the history first, finds the question answered there and fills the reply
  // without another post.
  await client.retry(CHAT, {})
  expect(messageText(reply())).toBe('Здравствуйте')
  expect(asked.filter((name) => name === 'messages')).toHaveLength(1)
})

test('a request that was left behind touches nothing any more', async () => {
  const { say, answers, client, buffer } = openChat()
  let write: (text: string) => void = () => {}
  // Keeps hold of the controller, so that the test decides when a piece arrives.
  answers.messages = [new Response(new ReadableStream<Uint8Array>({ start(controller) { write = (text) => controller.enqueue(new TextEncoder().encode(text)) } }))]
  const done = say('?')
  // Advancing by nothing lets waiting promises run, so the client is reading before the piece is
  // written.
  await vi.advanceTimersByTimeAsync(0)
  write(delta('раз'))
  await vi.advanceTimersByTimeAsync(0)
  client.abort()
  await done
  // Longer than the 45 seconds of silence, so a timer left running would show itself here.
  await vi.advanceTimersByTimeAsync(60_000)
  // Leaving doesn't settle the reply: it keeps its text and still counts as streaming.
  expect(buffer.messages[1]).toMatchObject({ streaming: true, content: [{ text: 'раз' }] })
})

// Each row holds who is refused, the status, the body of the answer, what differs in the account,
// and the fields that the reply must show. The subscriber has no flag set, so a 402 falls through
// to 'topup'.
test.each<[string, number, object, Partial<Account>, Partial<ChatMessage>]>([
  ['a guest', 402, {}, { isGuest: true }, { variant: 'auth', content: [] }],
  ['a user without a plan', 402, {}, { maySubscribe: true }, { variant: 'subscribe', content: [] }],
  ['a member of an organisation', 402, {}, { hasOrganization: true }, { variant: 'danger', limit: 'organization', retryable: true }],
  ['a member without a seat', 402, { reason: 'license_seat' }, { hasOrganization: true }, { limit: 'seat' }],
  ['a subscriber', 402, {}, {}, { limit: 'topup', content: [{ type: 'text', text: 'Недостаточно баланса для отправки сообщения' }] }],
  ['anybody', 422, { message: 'Слишком грустно' }, {}, { variant: 'danger', content: [{ type: 'text', text: 'Слишком грустно' }] }],
])('a refusal tells %s what to do (%i %j)', async (_, status, body, account, shown) => {
  const { say, answers, reply } = openChat({ account })
  answers.messages = [Response.json(body, { status, headers: { 'X-Trace-Id': 'abc' } })]
  await say('?')
  expect(reply()).toMatchObject({ streaming: false, ...shown })
})

test('a message that an update turned away is handed back', async () => {
  const { say, answers, away } = openChat()
  // Any status from 500 up is reported through serviceAway together with the text of the question,
  // which is how the user gets it back.
  answers.messages = [Response.json({ error: 'maintenance' }, { status: 503 })]
  await say('Важное')
  expect(away).toHaveBeenCalledWith(CHAT, expect.objectContaining({ error: 'maintenance' }), 'Важное')
})

test('a stopped reply says so; one that could not be stopped goes on', async () => {
  const { say, answers, client, reply, shared } = openChat()
  answers.messages = [stream([delta('Начало')], false)]
  void say('?')
  await vi.advanceTimersByTimeAsync(0)
  // The first stop never reaches the service, so the reply must go on; the second is accepted.
  answers.stop = [new TypeError('offline'), Response.json({ continuable: true })]
  expect(await client.stop(CHAT)).toBe(false)
  expect(reply()).toMatchObject({ streaming: true, stopping: undefined })
  expect(await client.stop(CHAT)).toBe(true)
  expect(reply()).toMatchObject({ streaming: false, continuable: true, content: [{ text: 'Начало [ответ остановлен пользователем]' }] })
  // stop starts reading the history without waiting for it, so that gets its turn before the
  // connection is checked.
  await vi.advanceTimersByTimeAsync(0)
  expect([client.isConnected(), shared.stopping.get(CHAT)]).toEqual([false, undefined])
})

test('a stop does not overtake its message', async () => {
  const { say, answers, asked, client, reply } = openChat()
  const message = Promise.withResolvers<Response>()
  answers.messages = [message.promise as unknown as Response]
  answers.stop = [Response.json({ continuable: true })]
  void say('?')
  const stopped = client.stop(CHAT)
  // One second is well below the 15 that a stop waits at most; after those it would go out even
  // without its message.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual(['messages'])
  // An open body without any piece is enough: the stop waits for the answer to arrive, not for its
  // content.
  message.resolve(stream([], false))
  await stopped
  expect(asked).toEqual(['messages', 'stop'])
  expect(reply().streaming).toBe(false)
})

test('whoever asks on instead of answering a permission question has moved on', async () => {
  const { say, answers, buffer, shared } = openChat()
  // The first reply pauses at its question; the second request is accepted, and that drops what
  // was pending.
  answers.messages = [stream([event('interrupt', { interrupt: { permission_requests: [{ id: 'w' }] } })]), stream([event('turn_complete', {})])]
  await say('Пиши')
  await say('Нет, забудь')
  expect(buffer.messages.map(({ interrupted }) => Boolean(interrupted))).toEqual([false, false, false, false])
  expect(shared.pendingPermissions.get(CHAT)).toBeUndefined()
})

test('a permission stops the reply, and the answer continues it with its tool', async () => {
  const { say, answers, client, reply, shared } = openChat()
  const requests = [{ id: 'w', tool: 'write_file' }]
  answers.messages = [stream([delta('Пишу.'), event('tool_call_start', { id: 'w', index: 1, tool_call_start: { name: 'write_file', input: { path: 'a' } } }), event('interrupt', { interrupt: { permission_requests: requests } })])]
  await say('?')
  // toMatchObject compares the length of arrays too, so the tool call that has started is not in
  // the content while the question is open.
  expect(reply()).toMatchObject({ interrupted: true, streaming: false, content: [{ text: 'Пишу.' }] })
  expect(shared.pendingPermissions.get(CHAT)).toEqual({ requests })

  // This event brings nothing but the output. Name and input come from the start event of the
  // first stream, so they have to outlast the pause between the two requests.
  answers.resume = [stream([event('tool_call_stop', { id: 'w', index: 1, tool_call_stop: { output: { type: 'content', content: [] } } }), delta('Готово.', 2), event('turn_complete', {})])]
  await client.resume(CHAT, [{ tool_call_id: 'w', decision: 'action' }])
  expect(reply()).toMatchObject({ interrupted: false, streaming: false, content: [{ text: 'Пишу.' }, { type: 'tool_call', tool_call: { name: 'write_file', input: { path: 'a' } } }, { text: 'Готово.' }] })
  expect(shared.pendingPermissions.get(CHAT)).toBeUndefined()
})

test('a reply that went on elsewhere after its permission question becomes whole', async () => {
  const { say, answers, history, client, reply, shared } = openChat()
  answers.messages = [stream([delta('Пишу.'), event('interrupt', { interrupt: { permission_requests: [{ id: 'w' }] } })])]
  await say('?')
  // The permission was answered somewhere else: no resume is sent here, and the history alone
  // shows that the turn went on.
  history.turns = [stored(1, '?', 'Пишу. Готово.')]
  await client.syncWithHistory(CHAT)
  expect(reply()).toMatchObject({ interrupted: false, content: [{ text: 'Пишу. Готово.' }] })
  expect(shared.pendingPermissions.get(CHAT)).toBeUndefined()
})

test('word of a turn that comes after its reply doubles nothing', async () => {
  const { say, answers, history, notices, buffer } = openChat()
  answers.messages = [stream([delta('Да'), event('turn_complete', {})])]
  await say('Да?')
  history.turns = [stored(1, 'Да?', 'Да')]
  // The channel reports the whole turn after its reply was read to the end. The same input marks
  // it as the one asked for here, so no second pair may appear.
  notices.created({ input: history.turns[0]!.input })
  notices.streaming()
  await vi.advanceTimersByTimeAsync(0)
  notices.ended()
  await vi.advanceTimersByTimeAsync(0)
  expect(buffer.messages).toHaveLength(2)
})

test('a turn that began before the page could listen shows at its end', async () => {
  const { history, notices, buffer } = openChat()
  history.turns = [stored(1, 'Да?', 'Да')]
  // Without created or streaming before it, the end of the turn has to be enough to fetch both
  // messages from the history.
  notices.ended()
  await vi.advanceTimersByTimeAsync(0)
  expect(buffer.messages.map((message) => messageText(message))).toEqual(['Да?', 'Да'])
})

test('an added text is offered up to four times, and taken back as one queue', async () => {
  const { answers, asked, client, shared } = openChat()
  const busy = () => new Response(null, { status: 409 })
  // The first text uses three answers, two refusals and a 202. The second uses the other four and
  // is then given up, which makes 3 + 4 = 7 calls.
  answers.inject = [busy(), busy(), new Response(null, { status: 202 }), busy(), busy(), busy(), busy()]
  void client.inject(CHAT, 'раз')
  // At 699 ms the second offer is still to come; by 2,700 ms the third has been made and accepted.
  await vi.advanceTimersByTimeAsync(699)
  expect(asked).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(2001)
  expect(asked).toHaveLength(3)
  void client.inject(CHAT, 'два')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(asked).toHaveLength(7)

  // After a 500 the texts stay queued and nothing is handed back. The 409 then returns both, in
  // the order they were added, and empties the queue.
  answers['inject/withdraw'] = [new Response(null, { status: 500 }), busy()]
  expect(await client.withdrawQueued(CHAT)).toBeUndefined()
  expect((await client.withdrawQueued(CHAT))?.map(({ text }) => text)).toEqual(['раз', 'два'])
  expect(shared.queuedInputs.get(CHAT)).toBeUndefined()
})

test('why a reply has ended is said in the language of the interface', async () => {
  // This translation ignores its key, so the test shows that the words in brackets come from
  // translate and the brackets do not.
  const { answers, client, say, reply } = openChat({ translate: () => 'stopped by the user' })
  answers.messages = [stream([delta('Start')], false)]
  void say('?')
  await vi.advanceTimersByTimeAsync(0)
  answers.stop = [Response.json({})]
  await client.stop(CHAT)
  expect(reply()).toMatchObject({ content: [{ text: 'Start [stopped by the user]' }] })
})
