// Two windows of one user: questions, added texts, permissions, stops, reloads and breaks in any order, while the realtime
// channel is late by 0 to 3 seconds and any call may be refused, lost, delayed or cut. In the end both windows show what
// the service has, and every text has reached it just once. `npm run soak two-windows` plays 500 chats; each is printed
// with its seed: SEED=… RUNS=1 plays it again, though never to the millisecond. TRACE=1 tells what a wrong one asked.
import { chatOf, chats, makeChat } from '~~/dev/service/areas/chats.ts'
import { answerNextWith } from '~~/dev/service/areas/conversation.ts'
import { type Service, startService } from '~~/dev/service/index.ts'
import { seededRandom } from '~~/tests/support/random.ts'
import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { ownText } from '~/utils/chat/reply'
import { turnsToMessages } from '~/utils/chat/turns'
import { HASTE, OpenPage } from './open-page.fixture.ts'

const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e9))
const RUNS = Number(process.env.RUNS ?? 500)
const LANES = Math.min(RUNS, 8)
const LONGEST_LAG = 3000
const STEPS = 8
/** How often a chat is looked at until it has to be right. */
const PATIENCE = 200

const log = console.log
console.warn = console.error = () => {}

const CALLS = [
  'POST /chats/:id/messages', 'POST /chats/:id/resume', 'POST /chats/:id/stop', 'POST /chats/:id/inject', 'POST /chats/:id/inject/withdraw',
  'GET /chats/:id/stream', 'GET /chats/:id/turns',
]

/** One chat in two windows, and all that happens to it. */
class Play {
  readonly story: { at: number; what: string }[] = []
  readonly #service: Service
  readonly #chat: string
  readonly #random: () => number
  readonly #lag: number
  readonly #windows: OpenPage[] = []
  #typed: string[] = []
  #count = 0
  /** Everybody asks the same: then only what both windows show can be compared. */
  #isUniform: boolean

  constructor(service: Service, seed: number) {
    this.#service = service
    this.#random = seededRandom(seed)
    this.#lag = this.#upTo(LONGEST_LAG)
    this.#isUniform = this.#random() < 0.2
    service.pace = Math.floor(this.#upTo(3))
    const chat = makeChat(service)
    chats(service).push(chat)
    this.#chat = chat.id
  }

  async run(): Promise<string | undefined> {
    const { push } = this.#service
    this.#service.push = (channel, event, payload) => {
      if (channel === `chat.${this.#chat}`) void this.#wait(this.#lag).then(() => { for (const page of this.#windows) page.hear(event, payload) })
    }
    for (const place of [0, 1]) await this.#load(place)
    for (let step = 0; step < STEPS; step++) {
      if (this.#random() < 0.5) this.#meddle()
      const happening = step ? this.#pick(Object.keys(this.#happenings)) : 'a question'
      const place = Math.floor(this.#upTo(2))
      this.#note(`${happening} in ${place}`)
      await this.#happenings[happening]!(place)
      await this.#wait(this.#upTo(2000))
    }
    const problem = await this.#problem()
    this.#service.push = push
    for (const page of this.#windows) page.close()
    return problem
  }

  /** What happened, between the calls that the service got. */
  trace(): string {
    const calls = this.#service.asked().map(({ at, method, path, body }) => ({ at, what: `    ${method} ${path} ${JSON.stringify(body) ?? ''}` }))
    return [...this.story, ...calls].sort((a, b) => a.at - b.at).map(({ at, what }) => `${at - this.story[0]!.at} ${what}`).join('\n')
  }

  #note(what: string) {
    this.story.push({ at: Date.now(), what })
  }

  #upTo(limit: number): number {
    return this.#random() * limit
  }

  #pick<T>(things: readonly T[]): T {
    return things[Math.floor(this.#upTo(things.length))]!
  }

  #wait(milliseconds: number): Promise<void> {
    return new Promise((resolve) => { setTimeout(resolve, milliseconds / HASTE) })
  }

  #happenings: Record<string, (place: number) => Promise<unknown> | void> = {
    'a question': (place) => {
      const words = Array.from({ length: 2 + this.#upTo(20) }, () => this.#pick(['да ', 'слово, ', '🙂 ', 'строка\n', '漢字 '])).join('')
      const isPausing = this.#random() < 0.4
      const id = `[${this.#count++}]`
      const text = this.#isUniform ? '[да]' : id
      answerNextWith(this.#service, async (reply) => {
        await reply.say(words)
        if (!isPausing) return
        await reply.ask([{ id, tool: 'write_file', target: 'план.md', mode: 'edit' }])
        await reply.say('Разрешение есть.')
      })
      this.#typed.push(text)
      this.#enter(this.#windows[place]!, text)
    },
    'a permission': (place) => void this.#windows[place]!.allow(),
    'a stop': (place) => void this.#windows[place]!.stop(),
    'another try': (place) => void this.#windows[place]!.tryAgain(),
    'going on': (place) => void this.#windows[place]!.goOn(),
    'a reload': (place) => this.#load(place),
    'another chat': async (place) => {
      this.#windows[place]!.leave()
      await this.#wait(this.#upTo(2000))
      await this.#windows[place]!.open()
    },
    'a restarted service': async () => {
      await this.#service.goAway()
      await this.#wait(this.#upTo(3000))
      await this.#service.comeBack()
      for (const page of this.#windows) page.catchUp()
    },
  }

  /** Whoever writes something else instead of trying again has moved on. */
  #abandonFailed({ buffer: { messages } }: OpenPage) {
    const question = messages.at(-1)?.unsent && !messages.at(-1)?.streaming ? messages.at(-2) : undefined
    if (question) this.#typed = this.#typed.filter((text) => !ownText(question).includes(text))
  }

  /** What came back into the box goes out with the next text. */
  #enter(page: OpenPage, text: string) {
    this.#abandonFailed(page)
    const message = [page.box, text].filter(Boolean).join(' ')
    page.box = ''
    void page.write(message)
  }

  async #load(place: number) {
    const old = this.#windows[place]
    old?.close()
    const page = this.#windows[place] = new OpenPage(this.#service, this.#chat, Math.random)
    while (!await page.open(old).then(() => true, () => false)) await this.#wait(500)
  }

  /** The next call of some kind meets with trouble. */
  #meddle() {
    const call = this.#pick(CALLS)
    const service = this.#service
    const troubles: Record<string, () => void> = {
      'too many requests': () => service.reply(call, 429),
      'an error': () => service.reply(call, 500),
      'no connection': () => service.drop(call),
      'a lost answer': () => service.lose(call),
      'a slow way': () => service.slow(call, this.#upTo(3000) / HASTE),
      'a slow answer': () => service.delay(call, this.#upTo(3000) / HASTE),
      'a cut': () => service.cut(call, this.#upTo(1000)),
      'silence': () => service.stall(call, this.#upTo(1000)),
    }
    const trouble = this.#pick(Object.keys(troubles))
    troubles[trouble]!()
    this.#note(`(${trouble} for ${call.replace('/chats/:id', '')})`)
  }

  /** Lets the chat come to rest, as a patient user would, and tells what is wrong with it then. */
  async #problem(): Promise<string | undefined> {
    let problem: string | undefined = 'never came to rest'
    for (let look = 0; look < PATIENCE && problem; look++) {
      await this.#wait(1000)
      for (const page of this.#windows) {
        await page.allow()
        await page.tryAgain()
        if (page.box) this.#enter(page, '')
      }
      const turns = structuredClone(chatOf(this.#service, this.#chat).turns) as ChatTurn[]
      if (turns.some(({ status }) => status === 'streaming' || status === 'pending')) problem = 'the service still writes'
      else problem = this.#difference(turnsToMessages(turns))
    }
    return problem
  }

  #difference(history: ChatMessage[]): string | undefined {
    const told = JSON.stringify(history.map(essence))
    const asked = history.flatMap((message) => message.role === 'user' ? [ownText(message)] : addedTexts(message)).join()
    for (const text of this.#isUniform ? [] : this.#typed) {
      const count = asked.split(text).length - 1
      if (count !== 1) return `${text} stands there ${count} times: ${told}`
    }
    for (const [place, page] of this.#windows.entries()) {
      // A question that failed and was left behind stands here alone.
      const shown = page.buffer.messages.filter((message, index, all) => !(message.unsent ?? all[index + 1]?.unsent)).map(essence)
      if (JSON.stringify(shown) !== told) return `window ${place}\n  service: ${told}\n  shown:   ${JSON.stringify(shown)}`
      if (!page.isQuiet) return `window ${place} isn't quiet`
    }
    return undefined
  }
}

/** All that a reader sees of a message. */
function essence(message: ChatMessage): string {
  return [message.streaming ? 'streams' : '', ownText(message), ...addedTexts(message)].join(' ').replace(/\s+/g, ' ').trim()
}

function addedTexts({ content }: ChatMessage): string[] {
  return content.flatMap((part) => part.type === 'user_input' ? [part.user_input.text] : [])
}

// ── The run ───────────────────────────────────────────────────────────────

log(`SEED=${SEED}, ${RUNS} chats`)
let next = 0
let wrong = 0
await Promise.all(Array.from({ length: LANES }, async () => {
  while (next < RUNS) {
    const seed = SEED + next++
    await using service = await startService({ pace: 1 })
    const play = new Play(service, seed)
    const problem = await play.run().catch((error: Error) => error.stack)
    if (!problem) continue
    wrong++
    log(`\nSEED=${seed} (${play.story.map(({ what }) => what).join(', ')}): ${problem}`)
    if (process.env.TRACE) log(play.trace())
  }
}))
log(`${RUNS - wrong} of ${RUNS} chats the same in both windows, each text there once`)
process.exit(wrong ? 1 : 0)
