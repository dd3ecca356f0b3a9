/*
 * Starts a real service for each test and talks to it over HTTP as a client would. The text of a
 * streamed reply goes through `readAll` and then `follow`, which builds up a map of items, and the
 * tests compare that map with the turn the service has stored. `await using` closes the service
 * when a test ends, even a failed one.
 */
import { expect, test } from 'vitest'
import { answerNextWith } from './areas/conversation.ts'
import { type Service, startService } from './index.ts'
import type { Item, ToolCall, Turn } from './turns.ts'

/** A signed-in client of the service with a chat of its own. */
async function openChat(service: Service) {
  const { apiUrl, chatUrl } = service.endpoints.host
  const headers = { 'Authorization': `Bearer ${service.userToken}`, 'Content-Type': 'application/json' }
  const ask = (url: string, method = 'GET', body?: unknown) => fetch(url, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) })
  const { data: { id } } = await (await ask(`${chatUrl}/chats`, 'POST', { name: 'Проба' })).json() as { data: { id: string } }
  const chat = `${chatUrl}/chats/${id}`
  return {
    ask, chat, apiUrl,
    // Resolves to the response with its body still unread; the caller passes it to `readAll`.
    say: (text: string) => ask(`${chat}/messages`, 'POST', { input: [{ type: 'text', text }], stream: true }),
    lastTurn: async () => ((await (await ask(`${apiUrl}/chats/${id}/turns`)).json()) as { data: Turn[] }).data.at(-1)!,
  }
}

test.each([
  'Что выбрать?', 'Подумай и ответь', 'Найди погоду', 'Составь план', 'Нарисуй море', 'Расшифруй запись', 'Оборвись',
])('a reply that is cut again and again adds up to the stored one: %s', async (question) => {
  await using service = await startService({ pace: 9 })
  const { ask, chat, say, lastTurn } = await openChat(service)
  // One map serves all the reads below, so what an earlier connection brought is still there when
  // the next one goes on.
  const items: Items = new Map()

  // A cut is set before the request it is meant for.
  service.cut('POST /chats/:id/messages', 150)
  follow(items, await readAll(await say(question)))
  for (const bytes of [0, 333, 1000]) {
    service.cut('GET /chats/:id/stream', bytes)
    follow(items, await readAll(await ask(`${chat}/stream`)))
  }
  service.pace = 0
  const rest = await ask(`${chat}/stream`)
  follow(items, await readAll(rest))

  const { output, partial_output: partial } = await lastTurn()
  // On a busy machine the reply may have ended before the last cut: then its end is only in the history.
  const known = rest.ok ? [...items.values()] : [...items.values()].slice(0, -1)
  // Without a last stream the newest item may be half told, so it is left out and the stored list
  // is shortened to match: of four items held, three are compared. With a stream, `slice(0,
  // undefined)` keeps the whole list.
  expect([...output, ...partial].slice(0, rest.ok ? undefined : known.length)).toEqual(known)
})

test('a permission question pauses the reply, an added text joins it, a stopped one goes on where it was', async () => {
  await using service = await startService({ pace: 1 })
  const { ask, chat, say, lastTurn } = await openChat(service)
  const items: Items = new Map()

  follow(items, await readAll(await say('Спроси разрешение')))
  const [request] = (await lastTurn()).permission_requests
  // While the question waits for its answer there is no stream to join; the reply goes on in the
  // response to `resume`.
  expect((await ask(`${chat}/stream`)).status).toBe(404)
  follow(items, await readAll(await ask(`${chat}/resume`, 'POST', { permission_results: [{ tool_call_id: request!.id, decision: 'action' }] })))
  expect([...items.values()]).toEqual((await lastTurn()).output)

  // The next reply numbers its items anew, so old entries would mix with its own.
  items.clear()
  // Resolves once the first words are said, so that the added text and the stop below reach a
  // reply that is under way.
  const half = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Раз, два, ')
    half.resolve()
    await reply.say('три, четыре, пять, шесть, семь, восемь, девять, десять, одиннадцать, двенадцать.')
  })
  // Not awaited here: the body is read in the background while the other calls are sent, and its
  // text is collected after the stop.
  const reading = say('Считай').then(readAll)
  await half.promise
  expect((await ask(`${chat}/inject`, 'POST', { id: 'a', text: 'Помедленнее' })).status).toBe(202)
  expect(await (await ask(`${chat}/stop`, 'POST')).json()).toEqual({ continuable: true })
  follow(items, await reading)
  // Goes into the same map, since the continued reply belongs to the same turn as the stopped
  // half.
  follow(items, await readAll(await ask(`${chat}/messages`, 'POST', { continue: true })))
  expect([...items.values()]).toEqual((await lastTurn()).output)
  // Items without a `text`, such as the added input, give undefined, which `join` turns into
  // nothing.
  expect([...items.values()].map(({ text }) => text).join('')).toContain('шесть, семь, восемь, девять, десять, одиннадцать, двенадцать.')
  expect((await ask(`${chat}/inject`, 'POST', { id: 'b', text: 'Поздно' })).status).toBe(409)
})

test('calls can be held, refused, dropped and read back, and the service goes away and comes back', async () => {
  await using service = await startService()
  const { ask, apiUrl } = await openChat(service)
  service.reply('GET /profile', 503)
  expect((await ask(`${apiUrl}/profile`)).status).toBe(503)
  service.drop('GET /profile')
  await expect(ask(`${apiUrl}/profile`)).rejects.toThrow()

  const held = service.hold('PATCH /profile')
  // Awaiting this at once would hang, because the answer comes only after `release()`.
  // `held.arrived` tells that the request has reached the service.
  const answer = ask(`${apiUrl}/profile`, 'PATCH', { name: 'Вера' })
  await held.arrived
  held.release()
  expect(await (await answer).json()).toMatchObject({ data: { name: 'Вера' } })
  expect(service.asked('PATCH /profile')).toMatchObject([{ body: { name: 'Вера' } }])
  // A bare `fetch` sends no Authorization header, unlike `ask`.
  expect((await fetch(`${apiUrl}/profile`)).status).toBe(401)

  await service.goAway()
  await expect(ask(`${apiUrl}/profile`)).rejects.toThrow()
  await service.comeBack()
  // The changed name is still there, so what the service remembers outlasts its absence.
  expect(await (await ask(`${apiUrl}/profile`)).json()).toMatchObject({ data: { name: 'Вера' } })
})

/**
 * Keys are item indexes, or the id of an added input. A Map keeps the order of first insertion
 * even when a value is replaced, and the tests rely on it when they compare with the stored
 * output.
 */
type Items = Map<number | string, Item>

/** Keeps the pieces of a reply as a client does that reads these events. */
function follow(items: Items, events: string) {
  // An event counts only with its closing blank line, so one that was cut in the middle is skipped
  // whole.
  for (const [, event, data] of events.matchAll(/event: (\S+)\ndata: (.*)\n\n/g)) {
    const payload = JSON.parse(data!)
    const { index } = payload
    const item = items.get(index)
    // These point into the stored item, so the delta and stop cases change it in place. Their
    // start event or a snapshot must have come before.
    const thinking = item?.thinking as { summary: string } | undefined
    const call = item?.tool_call as ToolCall | undefined
    switch (event) {
      case 'content_snapshot':
        items.clear()
        // `_idx` becomes the key and is taken out of the item, which then equals the stored one.
        for (const { _idx, ...piece } of payload.content) items.set(_idx, piece)
        break
      // The first delta finds no item and starts from an empty string; later ones append, so "Раз,
      // " and "два" become "Раз, два".
      case 'content_delta': items.set(index, { type: 'text', text: `${item?.text ?? ''}${payload.delta}` }); break
      case 'thinking_start': items.set(index, { type: 'thinking', thinking: { summary: '' } }); break
      case 'thinking_delta': thinking!.summary += payload.delta; break
      case 'thinking_stop': Object.assign(thinking!, { started_at: payload.started_at, ended_at: payload.ended_at }); break
      case 'tool_call_start': items.set(index, { type: 'tool_call', id: payload.id, tool_call: { id: payload.id, ...payload.tool_call_start } }); break
      case 'tool_call_stop': Object.assign(call!, payload.tool_call_stop); break
      case 'input_injected': items.set(payload.input_injected.id, { type: 'user_input', user_input: payload.input_injected }); break
      // Tool calls that have no output yet are dropped, finished ones stay. Deleting from a Map
      // while walking it is allowed.
      case 'interrupt': for (const [key, { tool_call: running }] of items) if (running && !(running as ToolCall).output) items.delete(key)
    }
  }
}

/** The body as far as it came. */
async function readAll(response: Response): Promise<string> {
  // Bytes are joined before decoding, because a Cyrillic letter takes two bytes and may be split
  // between chunks.
  const pieces: Uint8Array[] = []
  try {
    for await (const piece of response.body!) pieces.push(piece)
  } catch {
    // A cut stream ends so.
  }
  return Buffer.concat(pieces).toString()
}
