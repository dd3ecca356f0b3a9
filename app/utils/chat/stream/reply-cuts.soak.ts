// Replies are cut at random bytes, in every way that real life knows, and have to end as the service has them.
// `npm run soak reply-cuts` plays 200 cuts; SEED=… plays the same ones again, CUTS=… sets how many.
import { chatOf, chats, makeChat } from '~~/dev/service/areas/chats.ts'
import { answerNextWith } from '~~/dev/service/areas/conversation.ts'
import { type Service, startService } from '~~/dev/service/index.ts'
import type { Run } from '~~/dev/service/run.ts'
import { seededRandom } from '~~/tests/support/random.ts'
import type { ChatMessage, ChatTurn, MessagePart } from '~/utils/chat/records'
import { turnsToMessages } from '~/utils/chat/turns'
import { OpenPage } from './open-page.fixture.ts'

const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
const CUTS = Number(process.env.CUTS ?? 200)

const random = seededRandom(SEED)
const pick = <T>(things: readonly T[]): T => things[Math.floor(random() * things.length)]!
const upTo = (count: number) => Math.floor(random() * count)
const pause = (milliseconds: number) => new Promise((resolve) => { setTimeout(resolve, milliseconds) })
// A cut connection is what this is about; only what is told at the end counts.
console.warn = console.error = () => {}

// ── The ways to lose a reply ──────────────────────────────────────────────

type Break = (scene: { service: Service; chat: string; page: OpenPage; newPage: () => OpenPage; bytes: number }) => Promise<OpenPage | void>

const breaks: Record<string, Break> = {
  'dropped connection': async ({ service, bytes }) => {
    service.cut('POST /chats/:id/messages', bytes)
    if (random() < 0.5) service.cut('GET /chats/:id/stream', upTo(bytes))
    if (random() < 0.2) service.reply('GET /chats/:id/stream', 502)
    if (random() < 0.2) service.reply('GET /chats/:id/turns', 502)
  },
  'reload': async ({ page, newPage }) => {
    await pause(upTo(60))
    page.leave()
    const next = newPage()
    await next.open()
    return next
  },
  'change of chat': async ({ page }) => {
    await pause(upTo(60))
    page.leave()
    await pause(upTo(100))
    await page.open()
  },
  'restarted service': async ({ service, page }) => {
    await pause(upTo(60))
    await service.goAway()
    await pause(upTo(100))
    await service.comeBack()
    page.catchUp()
  },
}

// ── The run ───────────────────────────────────────────────────────────────

console.log(`SEED=${SEED}, ${CUTS} cuts`)
const service = await startService({ pace: 0 })
const { push } = service
const pages = new Set<OpenPage>()
service.push = (channel, event, payload) => {
  push(channel, event, payload)
  if (channel.startsWith('chat.')) for (const page of pages) page.hear(event, payload)
}

const failures: string[] = []
for (let cut = 1; cut <= CUTS; cut++) {
  const kind = pick(Object.keys(breaks))
  const chat = openChat()
  const newPage = () => {
    pages.clear()
    const page = new OpenPage(service, chat, random)
    pages.add(page)
    return page
  }
  let page = newPage()
  await page.open()
  service.pace = 0
  const isStopped = random() < 0.3
  answerNextWith(service, async (reply) => {
    await reply.say('До обрыва.')
    if (isStopped) await page.client.stop(chat)
  })
  await page.write('Первый вопрос')

  answerNextWith(service, playRandomly)
  service.pace = upTo(2)
  const isBrokenFirst = kind === 'dropped connection'
  const scene = { service, chat, page, newPage, bytes: upTo(6000) }
  if (isBrokenFirst) await breaks[kind]!(scene)
  void page.write(`Вопрос ${cut}`)
  if (!isBrokenFirst) page = await breaks[kind]!(scene) ?? page

  const problem = await problemOf(page, chat)
  if (problem) failures.push(`cut ${cut}, ${kind}: ${problem}`)
  page.leave()
}
const reattached = service.asked('GET /chats/:id/stream').length
await service.close()
for (const failure of failures.slice(0, 10)) console.log(failure)
console.log(`${CUTS - failures.length} of ${CUTS} replies whole, ${reattached} times read on`)
process.exit(failures.length ? 1 : 0)

function openChat(): string {
  const chat = makeChat(service)
  chats(service).push(chat)
  return chat.id
}

/** What is wrong with the chat once it has come to rest; nothing when it shows just what the service has. */
async function problemOf(page: OpenPage, chat: string): Promise<string | undefined> {
  const stored = () => structuredClone(chatOf(service, chat).turns) as ChatTurn[]
  for (let patience = 0; patience < 300; patience++) {
    await pause(5)
    if (page.isQuiet) await page.tryAgain()
    if (page.isQuiet && stored().at(-1)?.status === 'completed') break
  }
  if (!page.isQuiet) return 'never came to rest'
  const [messages, history] = [page.buffer.messages, turnsToMessages(stored())]
  if (messages.length !== history.length) return `${messages.length} messages for ${history.length}`
  // The first reply may end with the word that it was stopped.
  const expected = history.slice(2).flatMap(essence)
  const shown = messages.slice(2).flatMap(essence)
  const place = expected.findIndex((piece, index) => piece !== shown[index])
  if (place >= 0) return `piece ${place}\n  service: ${expected[place]}\n  shown:   ${shown[place]}`
  return shown.length > expected.length ? `${shown.length} pieces for ${expected.length}` : undefined
}

/** All that a reader sees of a message, piece by piece. */
function essence({ role, content, streaming, retryable }: ChatMessage): string[] {
  return [{ role, streaming: Boolean(streaming), retryable: Boolean(retryable) }, ...content.map(essentialPart)].map((piece) => JSON.stringify(piece))
}

function essentialPart(part: MessagePart): unknown {
  if (part.type === 'thinking') return ['thinking', part.thinking.summary]
  if (part.type === 'tool_call') return [part.tool_call.name, part.tool_call.input, part.tool_call.output_text, part.tool_call.error_text]
  return part
}

/** Text, thoughts and tools in any order, with letters of one to four bytes. */
async function playRandomly(reply: Run): Promise<void> {
  for (let step = 0; step < 2 + upTo(5); step++) {
    if (random() < 0.25) await reply.think(words(12))
    const tools = random() < 0.5 ? Array.from({ length: 1 + upTo(3) }, () => useTool(reply)) : []
    if (random() < 0.7) await Promise.all(tools)
    await reply.say(words(10 + upTo(60)))
    await Promise.all(tools)
  }
}

/** Tools that leave no part, one or several in the place where they ran. */
async function useTool(reply: Run): Promise<void> {
  const name = pick(['web_search', 'run_command', 'execute_python', 'generate_image', 'stop_turn', 'update_plan', 'start_game'])
  await reply.use(name, { query: words(2), items: [{ title: 'шаг', status: 'pending' }] }, async () => {
    await pause(upTo(4))
    if (random() < 0.2) throw new Error('не вышло')
    const files = Array.from({ length: upTo(3) }, () => ({ type: 'file', file: { id: upTo(100), name: 'a', mime_type: pick(['image/png', 'text/csv']), url: '/a' } }))
    return { type: 'content', content: [{ type: 'text', text: name === 'start_game' ? 'GAME SKIPPED' : words(20) }, ...files] }
  })
}

function words(count: number): string {
  return Array.from({ length: count }, () => pick(['да', 'слово ', ' и', '🙂 ', 'résumé ', '\n\n', '**важно** ', 'data: x\n', '漢字', ' \\"{}" '])).join('')
}
