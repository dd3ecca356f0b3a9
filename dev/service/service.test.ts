import { afterEach, expect, test } from 'vitest'
import { SEED_TOKEN } from './access.ts'
import { answerNextWith } from './areas/conversation.ts'
import { type Service, startService } from './index.ts'

let service: Service

afterEach(() => service.close())

async function open() {
  service = await startService({ pace: 0 })
  const { apiUrl, chatUrl } = service.endpoints.host
  const headers = { Authorization: `Bearer ${SEED_TOKEN}`, 'Content-Type': 'application/json' }
  const ask = (url: string, method = 'GET', body?: unknown) => fetch(url, { method, headers, body: body === undefined ? undefined : JSON.stringify(body) })
  const { data: chat } = await (await ask(`${chatUrl}/chats`, 'POST', { name: 'Проба' })).json() as { data: { id: string } }
  const messages = `${chatUrl}/chats/${chat.id}/messages`
  const stored = async () => ((await (await ask(`${apiUrl}/chats/${chat.id}/turns`)).json()) as { data: { status: string; output: { text: string }[] }[] }).data.at(-1)!
  return { ask, chat, chatUrl, messages, stored }
}

/** What the stream's text adds up to. */
function replyText(events: string): string {
  return [...events.matchAll(/event: (\S+)\ndata: (.*)\n\n/g)].reduce((text, [, event, data]) => {
    const payload = JSON.parse(data!)
    if (event === 'content_snapshot') return payload.content.map((item: { text: string }) => item.text).join('')
    return event === 'content_delta' ? text + payload.delta : text
  }, '')
}

test('a reply cut after any byte is whole again after attaching to it', async () => {
  const { ask, chat, chatUrl, messages, stored } = await open()
  const middle = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Первая половина. ')
    await middle.promise
    await reply.say('Вторая половина 🙂.')
  })
  service.cut('POST /chats/:id/messages', 77)
  const cut = await ask(messages, 'POST', { input: [{ type: 'text', text: 'Привет' }] })
  const received = await readAll(cut)
  expect(received.length).toBe(77)

  const attached = await ask(`${chatUrl}/chats/${chat.id}/stream`)
  middle.resolve()
  const text = replyText((await readAll(attached)).toString())
  expect(text).toBe('Первая половина. Вторая половина 🙂.')
  expect((await stored()).output.map((item) => item.text).join('')).toBe(text)
  expect((await ask(`${chatUrl}/chats/${chat.id}/stream`)).status).toBe(404)
})

test('calls can be held, refused and read back', async () => {
  const { ask, chatUrl } = await open()
  const { apiUrl } = service.endpoints.host
  service.reply('GET /profile', 503)
  expect((await ask(`${apiUrl}/profile`)).status).toBe(503)
  const held = service.hold('GET /profile')
  const answer = ask(`${apiUrl}/profile`)
  await held.arrived
  held.release()
  expect((await answer).status).toBe(200)
  expect(service.asked('GET /profile')).toHaveLength(2)
  expect(service.asked('POST /chats')[0]!.body).toEqual({ name: 'Проба' })
  expect((await fetch(`${apiUrl}/profile`)).status).toBe(401)

  await service.goAway()
  await expect(ask(`${chatUrl}/chats`, 'POST', {})).rejects.toThrow()
  await service.comeBack()
  expect((await ask(`${apiUrl}/profile`)).status).toBe(200)
})

async function readAll(response: Response): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  try {
    for await (const piece of response.body!) pieces.push(piece)
  } catch {
    // A cut stream ends so.
  }
  return Buffer.concat(pieces)
}
