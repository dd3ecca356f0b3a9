// Two windows of one user, with the built interface: questions, stops, breaks and reloads in any order. In the end both
// show what the service has. CHATS=… sets how many chats are played, SEED=… plays the same ones again.
import { chromium, type Page } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { type Chat, chats, makeChat } from '../dev/service/areas/chats.ts'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import { startService } from '../dev/service/index.ts'
import type { Item } from '../dev/service/turns.ts'
import { buildIfStale } from '../scripts/build.ts'
import { seededRandom } from './support/random.ts'

const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
const CHATS = Number(process.env.CHATS ?? 10)
const PATIENCE = 70_000
const random = seededRandom(SEED)
const pick = <T>(things: readonly T[]): T => things[Math.floor(random() * things.length)]!
const pause = (milliseconds: number) => new Promise((resolve) => { setTimeout(resolve, milliseconds) })

const happenings: Record<string, (page: Page, chat: Chat) => Promise<unknown>> = {
  'a question': async (page) => {
    const words = Array.from({ length: 20 + Math.floor(random() * 60) }, () => pick(['да ', 'слово, ', '🙂 ', 'строка\n', '漢字 '])).join('')
    const isPausing = random() < 0.3
    answerNextWith(service, async (reply) => {
      await reply.say(words)
      if (!isPausing) return
      await reply.ask([{ id: 'call', tool: 'write_file', target: 'план.md', mode: 'edit' }])
      await reply.say('Разрешение есть.')
    })
    await page.getByRole('textbox').fill(`Вопрос ${Math.floor(random() * 1e6)}`)
    await page.keyboard.press('Enter')
  },
  'a permission': (page) => page.getByRole('button', { name: 'Разрешить один раз' }).click({ timeout: 200 }).catch(() => {}),
  'a reload': (page, chat) => load(page, chat),
  'a stop': (page) => page.getByRole('button', { name: 'Остановить ответ' }).click({ timeout: 200 }).catch(() => {}),
  'no network': async (page) => {
    await page.context().setOffline(true)
    await pause(random() * 3000)
    await page.context().setOffline(false)
  },
  'a restarted service': async () => {
    await service.goAway()
    await pause(random() * 1000)
    await service.comeBack()
  },
}

console.log(`SEED=${SEED}, ${CHATS} chats`)
const build = await buildIfStale()
if (build?.failed) throw new Error(build.output)
const service = await startService({ pace: 20 })
// The realtime channel is slower than the replies, in each chat by another time.
const push = service.push.bind(service)
let lag = 0
service.push = (...news) => { setTimeout(() => push(...news), lag) }
const browser = await chromium.launch({ executablePath: chromiumPath() })
const context = await browser.newContext({ locale: 'ru-RU' })
let wrong = 0

for (let count = 1; count <= CHATS; count++) {
  lag = random() * 1500
  const chat = makeChat(service)
  chats(service).push(chat)
  const windows = [await context.newPage(), await context.newPage()]
  for (const page of windows) await load(page, chat)
  const story = ['a question', ...Array.from({ length: 4 }, () => pick(Object.keys(happenings)))]
  for (const happening of story) {
    await happenings[happening]!(pick(windows), chat)
    await pause(random() * 1200)
  }
  const problem = await problemOf(windows, chat)
  if (problem) {
    wrong++
    console.log(`chat ${count} (${story.join(', ')}): ${problem}`)
  }
  for (const page of windows) await page.close()
}
await browser.close()
await service.close()
console.log(`${CHATS - wrong} of ${CHATS} chats the same everywhere`)
process.exit(wrong ? 1 : 0)

async function load(page: Page, chat: Chat) {
  await page.goto(`${service.url}/chat/${chat.id}`)
  await page.getByRole('textbox').waitFor()
}

async function problemOf(windows: Page[], chat: Chat): Promise<string | undefined> {
  const end = Date.now() + PATIENCE
  let difference = ''
  while (Date.now() < end) {
    await pause(500)
    if (chat.turns.some(({ status }) => status === 'streaming' || status === 'pending')) continue
    const stored = chat.turns.map(({ input, output, partial_output: partial }) => [wordsOf(input), wordsOf(output.length ? output : partial)])
    const shown = await Promise.all(windows.map(exchangesIn))
    const place = shown.findIndex((exchanges) => JSON.stringify(exchanges) !== JSON.stringify(stored))
    if (place < 0) return undefined
    difference = `window ${place + 1}\n  service: ${JSON.stringify(stored)}\n  shown:   ${JSON.stringify(shown[place])}`
    await retryWhatFailed(windows[place]!)
  }
  return difference || 'never came to rest'
}

/** Questions and answers as they stand on the page, without those that were refused while another was being answered. A stopped answer ends with the word that it was. */
async function exchangesIn(page: Page): Promise<string[][]> {
  const messages = await page.locator('[data-role]').allInnerTexts()
  const exchanges = Array.from({ length: Math.ceil(messages.length / 2) }, (_, index) => messages.slice(index * 2, index * 2 + 2))
  return exchanges.filter(([, answer]) => answer?.trim() !== 'Ассистент ещё отвечает')
    .map(([question = '', answer = '']) => [asOneLine(question), asOneLine(answer.replace(/ ?\[ответ остановлен пользователем\]\s*$/, ''))])
}

/** All texts of a turn's question or answer, with those that were added on the way. */
function wordsOf(items: Item[]): string {
  return asOneLine(items.map(({ text, user_input: added }) => String(text ?? (added as { text: string } | undefined)?.text ?? '')).join(' '))
}

/** How a text without marks reads once it is set. */
function asOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** A question that the service never got: its author tries again. */
async function retryWhatFailed(page: Page) {
  const hasFailed = await page.locator('[data-role]').last().getByText(/соединение потеряно|Не удалось отправить/).isVisible()
  if (hasFailed) await page.getByRole('button', { name: 'Повторить' }).click({ timeout: 200 }).catch(() => {})
}
