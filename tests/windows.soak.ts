// Two windows of one user, with the built interface: questions, added texts, permissions, stops, reloads and breaks in any
// order, while the realtime channel is late and the service refuses now and then. In the end both show what the service
// has, and every text has reached it once. CHATS=… sets how many chats are played, LANES=… how many at once; SEED=… with
// CHATS=1 plays the chat again that was printed with it.
import { type Browser, type BrowserContext, chromium, type Page } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { type Chat, chats, makeChat } from '../dev/service/areas/chats.ts'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import { type Service, startService } from '../dev/service/index.ts'
import type { Item } from '../dev/service/turns.ts'
import { buildIfStale } from '../scripts/build.ts'
import { seededRandom } from './support/random.ts'

const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
const CHATS = Number(process.env.CHATS ?? 20)
const LANES = Math.min(CHATS, Number(process.env.LANES ?? 4))
/** In the windows time passes so many times faster than on the wall. */
const HASTE = 4
const LONGEST_LAG = 3000
const PATIENCE = 60_000
const pause = (milliseconds: number) => new Promise((resolve) => { setTimeout(resolve, milliseconds / HASTE) })

/** One chat in two windows, and all that happens to it. */
class Play {
  readonly seed: number
  readonly story: string[] = []
  readonly windows: Page[] = []
  readonly #service: Service
  readonly #chat: Chat
  readonly #random: () => number
  #typed: string[] = []

  constructor(service: Service, seed: number) {
    this.seed = seed
    this.#service = service
    this.#random = seededRandom(seed)
    this.#chat = makeChat(service)
    chats(service).push(this.#chat)
  }

  async run(context: BrowserContext): Promise<string | undefined> {
    this.#service.lag = this.#upTo(LONGEST_LAG) / HASTE
    for (let count = 0; count < 2; count++) this.windows.push(await context.newPage())
    for (const page of this.windows) await this.#load(page)
    for (const happening of ['a question', ...Array.from({ length: 6 }, () => this.#pick(Object.keys(this.#happenings)))]) {
      if (this.#upTo(2) < 1) this.#meddle()
      this.story.push(happening)
      await this.#happenings[happening]!(this.#pick(this.windows))
      await pause(this.#upTo(1500))
    }
    return this.#problem()
  }

  #upTo(limit: number): number {
    return this.#random() * limit
  }

  #pick<T>(things: readonly T[]): T {
    return things[Math.floor(this.#upTo(things.length))]!
  }

  // ── What a user does, and what the network does ──────────────────────

  #happenings: Record<string, (page: Page) => Promise<unknown>> = {
    'a question': async (page) => {
      const words = Array.from({ length: 10 + this.#upTo(40) }, () => this.#pick(['да ', 'слово, ', '🙂 ', 'строка\n', '漢字 '])).join('')
      const isPausing = this.#upTo(1) < 0.4
      answerNextWith(this.#service, async (reply) => {
        await reply.say(words)
        if (!isPausing) return
        await reply.ask([{ id: 'call', tool: 'write_file', target: 'план.md', mode: 'edit' }])
        await reply.say('Разрешение есть.')
      })
      await this.#write(page, `Привет, ${Math.floor(this.#upTo(1e9))}.`)
    },
    'a permission': (page) => press(page, 'Разрешить один раз'),
    'a stop': (page) => press(page, 'Остановить'),
    'another try': (page) => press(page, 'Повторить'),
    'a reload': (page) => this.#load(page),
    'no network': async (page) => {
      await page.context().setOffline(true)
      await pause(this.#upTo(4000))
      await page.context().setOffline(false)
    },
    'a restarted service': async () => {
      await this.#service.goAway()
      await pause(this.#upTo(2000))
      await this.#service.comeBack()
    },
  }

  async #load(page: Page) {
    await page.goto(`${this.#service.url}/chat/${this.#chat.id}`)
    await page.getByRole('textbox').waitFor()
  }

  /** What came back into the box is sent with the next text. Whoever was refused tries again before writing more. */
  async #write(page: Page, text: string) {
    const box = page.getByRole('textbox')
    if (await hasFailed(page)) return press(page, 'Повторить')
    await box.fill(`${await box.inputValue()} ${text}`.trim())
    await page.keyboard.press('Enter')
    this.#typed.push(text)
  }

  /** The next call of some kind meets with trouble. */
  #meddle() {
    const call = this.#pick(['POST /chats/:id/messages', 'POST /chats/:id/messages', 'POST /chats/:id/resume', 'POST /chats/:id/stop', 'POST /chats/:id/inject', 'POST /chats/:id/inject/withdraw', 'GET /chats/:id/stream', 'GET /chats/:id/turns'])
    const service = this.#service
    const troubles: Record<string, () => void> = {
      'too many requests': () => service.reply(call, 429),
      'a server error': () => service.reply(call, 500),
      'a bad gateway': () => service.reply(call, 502),
      'a lost answer': () => service.lose(call),
      'a slow way': () => service.slow(call, this.#upTo(3000) / HASTE),
      'a slow answer': () => service.delay(call, this.#upTo(3000) / HASTE),
      'a cut': () => service.cut(call, this.#upTo(2000)),
      'silence': () => service.stall(call, this.#upTo(2000)),
    }
    const trouble = this.#pick(Object.keys(troubles))
    troubles[trouble]!()
    this.story.push(`(${trouble} for ${call})`)
  }

  // ── How it has to end ────────────────────────────────────────────────

  /** Lets the chat come to rest, as a patient user would, and tells what is wrong with it then. */
  async #problem(): Promise<string | undefined> {
    const end = Date.now() + PATIENCE
    let difference = 'never came to rest'
    while (Date.now() < end) {
      await pause(1000)
      for (const page of this.windows) await this.#finish(page)
      if (this.#chat.turns.some(({ status }) => status === 'streaming' || status === 'pending')) continue
      const stored = this.#chat.turns.map(({ input, output, partial_output: partial }) => [wordsOf(input), wordsOf(output.length ? output : partial)])
      const shown = await Promise.all(this.windows.map(exchangesIn))
      const place = shown.findIndex((exchanges) => JSON.stringify(exchanges) !== JSON.stringify(stored))
      const asked = this.#chat.turns.flatMap(({ input, output, partial_output: partial }) => [wordsOf(input), ...[...output, ...partial].map(addedText)]).join()
      const onPages = (await Promise.all(this.windows.map((page) => page.locator('main').innerText()))).join()
      const wrongText = this.#typed.find((text) => asked.split(text).length > 2 || !onPages.includes(text))
      if (place < 0 && !wrongText) return undefined
      difference = place < 0 ? `«${wrongText}» is ${asked.includes(wrongText!) ? 'doubled' : 'lost'}: ${JSON.stringify(stored)}` : `window ${place + 1}\n  service: ${JSON.stringify(stored)}\n  shown:   ${JSON.stringify(shown[place])}`
    }
    return difference
  }

  async #finish(page: Page) {
    if (await hasFailed(page)) return press(page, 'Повторить')
    if (await page.getByRole('textbox').inputValue()) await page.getByRole('textbox').press('Enter')
    await press(page, 'Разрешить один раз')
  }
}

async function hasFailed(page: Page): Promise<boolean> {
  return page.locator('[data-role]').last().getByText(/соединение потеряно|[Нн]е удалось|недоступен|Слишком много запросов|ещё отвечает|просьбе теста/).isVisible()
}

/** A busy machine draws too seldom for a real click, which waits until nothing moves. */
async function press(page: Page, name: string) {
  const button = page.getByRole('button', { name })
  if (await button.isVisible()) await button.dispatchEvent('click', undefined, { timeout: 200 }).catch(() => {})
}

/** Questions and answers as they stand on the page, without those that never arrived. A broken answer ends with the word why. */
async function exchangesIn(page: Page): Promise<string[][]> {
  const texts = await page.locator('[data-role][data-turn-id]').allInnerTexts()
  return Array.from({ length: Math.ceil(texts.length / 2) }, (_, index) => texts.slice(index * 2, index * 2 + 2).map((text) => asOneLine(text.replace(/ ?\[[^\]]*\]\s*$/, ''))))
}

/** All texts of a turn's question or answer, with those that were added on the way. */
function wordsOf(items: Item[]): string {
  return asOneLine(items.map((item) => String(item.text ?? addedText(item))).join(' '))
}

function addedText({ user_input: added }: Item): string {
  return (added as { text: string } | undefined)?.text ?? ''
}

/** How a text without marks reads once it is set. */
function asOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

// ── The run ───────────────────────────────────────────────────────────────

console.log(`SEED=${SEED}, ${CHATS} chats`)
const build = await buildIfStale()
if (build?.failed) throw new Error(build.output)
const browser = await chromium.launch({ executablePath: chromiumPath() })
let next = 0
let wrong = 0
await Promise.all(Array.from({ length: LANES }, () => playInLane(browser)))
await browser.close()
console.log(`${CHATS - wrong} of ${CHATS} chats the same everywhere`)
process.exit(wrong ? 1 : 0)

async function playInLane(browser: Browser) {
  const service = await startService({ pace: 10 })
  const context = await browser.newContext({ locale: 'ru-RU', reducedMotion: 'reduce' })
  await context.addInitScript(hurry, HASTE)
  while (next < CHATS) {
    const play = new Play(service, SEED + next++)
    const problem = await play.run(context).catch((error: Error) => error.message)
    if (problem) {
      wrong++
      console.log(`\nSEED=${play.seed} (${play.story.join(', ')}): ${problem}`)
    }
    for (const page of play.windows) await page.close()
  }
  await service.close()
}

/** Makes a page's time pass faster. */
function hurry(haste: number) {
  const { setTimeout: wait } = window
  const start = Date.now()
  const realNow = Date.now
  Date.now = () => start + (realNow() - start) * haste
  window.setTimeout = ((callback: () => void, milliseconds = 0, ...rest: unknown[]) => wait(callback, milliseconds / haste, ...rest)) as typeof window.setTimeout
}
