import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import type { WriteResponse } from './area.ts'
import { type Item, type PermissionRequest, textOf, type ToolCall, type ToolOutput, type Turn } from './turns.ts'

export interface RunOptions {
  turn: Turn
  /** Milliseconds between two words. */
  pace: () => number
  now: () => Date
  /** Called when the reply stops for a question to the user, and when it goes on. */
  onWaiting?: (isWaiting: boolean) => void
}

/** What the stop of a turn left unsaid. */
const unsaid = new WeakMap<Turn, string>()

/** How a script ended that didn't come to its end. */
export class Ended extends Error {
  event: string
  data: Record<string, unknown>
  outcome: Partial<Turn>

  constructor(event: string, data: Record<string, unknown>, outcome: Partial<Turn>) {
    super(event)
    this.event = event
    this.data = data
    this.outcome = outcome
  }
}

/**
 * A reply in the making. Each of its steps changes the stored turn and tells whoever follows, both in one go,
 * so the history, a snapshot and the stream agree at every moment. It runs on when nobody listens.
 */
export class Run {
  readonly turn: Turn
  #options: RunOptions
  #log: string[] = []
  #isOpen = true
  #listeners = new Set<() => void>()
  #responses = new Set<ServerResponse>()
  #stopped = new AbortController()
  #nextIndex = 0
  #indexes = new Map<Item, number>()
  #injected: { id: string; text: string }[] = []
  #knownInputs = new Set<string>()
  #decisions: PromiseWithResolvers<Record<string, string>> | undefined
  #over = Promise.withResolvers<void>()

  constructor(options: RunOptions) {
    this.turn = options.turn
    this.#options = options
    for (const item of this.turn.partial_output) this.#number(item)
  }

  /** What the user asked. */
  get question(): string {
    return textOf(this.turn.input)
  }

  get signal(): AbortSignal {
    return this.#stopped.signal
  }

  get isEnglish(): boolean {
    return /[a-z]/i.test(this.question) && !/[а-яё]/i.test(this.question)
  }

  /** In tests nothing is drawn out. */
  get isHurried(): boolean {
    return this.#options.pace() < 10
  }

  get isWaiting(): boolean {
    return this.#decisions !== undefined
  }

  // ── What a script does ───────────────────────────────────────────────

  /** Writes markdown word by word, in English when the question was. */
  async say(russian: string, english = russian): Promise<Item> {
    const item = this.#add({ type: 'text', text: '' })
    await this.#write(item, this.isEnglish ? english : russian)
    return item
  }

  /** Goes on where this turn broke off. */
  async goOn(): Promise<void> {
    const last = this.turn.partial_output.at(-1)
    const rest = unsaid.get(this.turn) ?? 'Продолжаю с того места, где остановился. Осталось немного: проверьте результат и отдохните.'
    unsaid.delete(this.turn)
    await this.#write(last?.type === 'text' ? last : this.#add({ type: 'text', text: '' }), rest)
  }

  /** Writes down what a voice message says. */
  async hear(voice: { transcript?: string | null }, words: string): Promise<void> {
    for (const word of splitWords(words)) {
      await this.#pause()
      this.tell('voice_transcription_delta', { delta: word })
    }
    voice.transcript = words
    this.tell('voice_transcription_done', { transcript: words })
  }

  /** Keeps a text for the time when the user wants this reply to go on. */
  leaveUnsaid(rest: string) {
    unsaid.set(this.turn, rest)
  }

  async think(summary: string): Promise<void> {
    const startedAt = this.#time()
    const thinking: Record<string, unknown> = { summary: '' }
    const index = this.#indexes.get(this.#add({ type: 'thinking', thinking }))
    this.tell('thinking_start', { index })
    for (const word of splitWords(summary)) {
      await this.#pause()
      thinking.summary += word
      this.tell('thinking_delta', { index, delta: word })
    }
    Object.assign(thinking, { started_at: startedAt, ended_at: this.#time() })
    this.tell('thinking_stop', { index, started_at: startedAt, ended_at: thinking.ended_at })
  }

  /** Calls a tool. What `work` gives or throws is the call's output. */
  async use(name: string, input: Record<string, unknown>, work: (call: ToolCall) => ToolOutput | Promise<ToolOutput>, id = `call_${randomUUID().slice(0, 8)}`): Promise<ToolOutput> {
    await this.#pause()
    const call: ToolCall = { id, name, input }
    const item = this.#add({ type: 'tool_call', id, tool_call: call })
    const index = this.#indexes.get(item)
    const startedAt = this.#time()
    this.tell('tool_call_start', { id, index, tool_call_start: { name, input } })
    const output = await Promise.resolve().then(() => work(call)).catch((error: Error): ToolOutput => ({ type: 'error', error: { message: error.message } }))
    this.signal.throwIfAborted()
    Object.assign(call, { output, started_at: startedAt, ended_at: this.#time() })
    this.tell('tool_call_stop', { id, index, tool_call_stop: { output, started_at: startedAt, ended_at: call.ended_at } })
    await this.takeInjected()
    return output
  }

  /** Tells how a running tool gets on. */
  progress(id: string, progress: { chunk: string } | { stream: 'status'; status: unknown }) {
    this.tell('tool_call_progress', { id, tool_call_progress: progress })
  }

  /** Adds a finished piece: a `file`, a `custom`. */
  add(item: Item) {
    const index = this.#indexes.get(this.#add(item))
    this.tell(`content_${item.type}`, { index, [item.type]: item[item.type] })
  }

  /** Stops the stream until the user decides; gives the decisions by call id. */
  async ask(requests: PermissionRequest[]): Promise<Record<string, string>> {
    // The calls show as begun, and the question takes them away again until it is answered.
    for (const { id, tool, target } of requests) this.tell('tool_call_start', { id, index: this.#nextIndex++, tool_call_start: { name: tool, input: { path: target } } })
    this.#decisions = Promise.withResolvers()
    this.turn.status = 'stopped'
    this.turn.permission_requests = requests
    this.tell('interrupt', { interrupt: { permission_requests: requests } })
    this.#close()
    this.#options.onWaiting?.(true)
    return Promise.race([this.#decisions.promise, this.whenStopped()])
  }

  /** Puts the talk so far into a few words. */
  async compact(summary: string, tokensBefore: number, tokensAfter: number): Promise<void> {
    this.tell('compaction_start', {})
    for (const _word of splitWords(summary)) await this.#pause()
    const compaction = { summary, tokens_before: tokensBefore, tokens_after: tokensAfter, trimmed: false }
    this.#add({ type: 'compaction', compaction })
    this.tell('compaction_stop', { compaction })
  }

  /** Takes back everything from the given piece on. */
  retract(from: Item) {
    const index = this.#indexes.get(from)
    this.turn.partial_output.splice(this.turn.partial_output.indexOf(from))
    this.tell('content_retracted', { index })
  }

  /** What the user added meanwhile becomes part of the reply, and is answered. */
  async takeInjected(): Promise<void> {
    for (let input = this.#injected.shift(); input; input = this.#injected.shift()) {
      this.#add({ type: 'user_input', user_input: input })
      this.tell('input_injected', { input_injected: input })
      if (!input.text.startsWith('<chat_event>')) await this.say(`Принято, учту: «${input.text}».\n\n`)
    }
  }

  /** Sends any event to whoever follows. */
  tell(event: string, data: Record<string, unknown>) {
    this.#log.push(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`)
    this.#wake()
  }

  /** Breaks the connection of everyone who follows; the reply goes on. */
  breakStreams() {
    for (const response of this.#responses) response.destroy()
  }

  // ── What the routes do ───────────────────────────────────────────────

  /** Streams what is told: all of it, what comes from now on, or that after a snapshot of what there is already. */
  follow(start: 'beginning' | 'now' | 'snapshot'): WriteResponse {
    let next = start === 'beginning' ? 0 : this.#log.length
    const snapshot = start === 'snapshot' && { content: structuredClone(this.turn.partial_output).map((item, position) => ({ ...item, _idx: this.#indexes.get(this.turn.partial_output[position]!) })) }
    return (response) => new Promise((resolve) => {
      startEvents(response)
      if (snapshot) response.write(`event: content_snapshot\ndata: ${JSON.stringify(snapshot)}\n\n`)
      const heartbeat = setInterval(() => response.write(': still here\n\n'), 15_000)
      this.#responses.add(response)
      const end = () => {
        clearInterval(heartbeat)
        this.#responses.delete(response)
        this.#listeners.delete(sendRest)
        response.end()
        resolve()
      }
      const sendRest = () => {
        while (next < this.#log.length) response.write(this.#log[next++])
        if (!this.#isOpen) end()
      }
      this.#listeners.add(sendRest)
      response.on('close', end)
      sendRest()
    })
  }

  /** Takes a text into the running reply; false when it is too late. */
  inject(input: { id: string; text: string }): boolean {
    if (!this.#isOpen) return false
    // A client that isn't sure sends it again.
    if (!this.#knownInputs.has(input.id)) this.#injected.push(input)
    this.#knownInputs.add(input.id)
    return true
  }

  withdraw(ids: string[]): string[] {
    const withdrawn = this.#injected.filter(({ id }) => ids.includes(id))
    this.#injected = this.#injected.filter((input) => !withdrawn.includes(input))
    return withdrawn.map(({ id }) => id)
  }

  /** Hands over the user's decisions; the reply goes on. */
  resume(decisions: Record<string, string>): WriteResponse {
    this.turn.status = 'streaming'
    this.turn.permission_requests = []
    this.#isOpen = true
    const stream = this.follow('now')
    this.#decisions?.resolve(decisions)
    this.#decisions = undefined
    this.#options.onWaiting?.(false)
    return stream
  }

  stop(reason: Ended) {
    this.#stopped.abort(reason)
  }

  /** Fails with the reason of the stop. */
  whenStopped(): Promise<never> {
    return new Promise((_, reject) => this.signal.addEventListener('abort', () => reject(this.signal.reason), { once: true }))
  }

  /** The last event has been told. */
  finish() {
    this.#close()
    this.#over.resolve()
  }

  /** Until then a stop isn't carried out. */
  get over(): Promise<void> {
    return this.#over.promise
  }

  async #write(item: Item, markdown: string): Promise<void> {
    const rest = splitWords(markdown)
    try {
      while (rest.length) {
        await this.#pause()
        const word = rest.shift()!
        item.text += word
        this.tell('content_delta', { index: this.#indexes.get(item), delta: word })
      }
    } finally {
      if (rest.length) this.leaveUnsaid(rest.join(''))
    }
  }

  #close() {
    this.#isOpen = false
    this.#wake()
  }

  #wake() {
    for (const listener of this.#listeners) listener()
  }

  #add(item: Item): Item {
    this.signal.throwIfAborted()
    this.turn.partial_output.push(item)
    this.#number(item)
    return item
  }

  #number(item: Item) {
    this.#indexes.set(item, this.#nextIndex++)
  }

  async #pause(): Promise<void> {
    const pace = this.#options.pace()
    await new Promise<void>((resolve) => { if (pace) setTimeout(resolve, pace); else setImmediate(resolve) })
    this.signal.throwIfAborted()
  }

  #time(): string {
    return this.#options.now().toISOString()
  }
}

function startEvents(response: ServerResponse) {
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store' })
  response.flushHeaders()
}

/** Each word with the space after it. */
function splitWords(markdown: string): string[] {
  return markdown.split(/(?<=\s)(?=\S)/u)
}
