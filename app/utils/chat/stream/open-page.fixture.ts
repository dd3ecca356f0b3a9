/*
 * Drives the stream client, the turn notices and the input queue over real HTTP against a running
 * service, with a reactive buffer where the screen would be. `open` has to come first, since it
 * fills the buffer and creates the client that user actions such as `write` and `stop` go through.
 * `leave` ends the client and its scope but keeps the buffer and the shared tables, so the same
 * page can be opened again; `close` also cuts its requests for good. A reload is played with a new
 * page whose `open` is given the old one.
 */
import { computed, effectScope, onScopeDispose, reactive, ref, watch } from 'vue'
import { SEED_TOKEN } from '~~/dev/service/access.ts'
import type { Service } from '~~/dev/service/index.ts'
import { useInputQueue } from '~/composables/chat/session/useInputQueue'
import { addMissingTurns, emptyBuffer, fillBuffer, pushMessage, replaceRetryable, streamingReply } from '~/utils/chat/chat-buffer'
import type { ChatRecord, ChatTurn, QueuedInput } from '~/utils/chat/records'
import { newQuestion, newReply } from '~/utils/chat/reply'
import { awaitQuestion, lastReply, unsentQuestions } from '~/utils/chat/session'
import { type Clock, systemClock } from '~/utils/chat/stream/clock'
import type { ChatTable, PendingPermissions, SharedChatState, StreamDependencies } from '~/utils/chat/stream/dependencies'
import { createStreamClient } from '~/utils/chat/stream/stream-client'
import { createTurnNotices, type TurnCreated } from '~/utils/chat/stream/turn-notices'
import { turnsToMessages } from '~/utils/chat/turns'

/** Waits pass so many times faster than on the wall. */
export const HASTE = 100

/**
 * Both halves must run at the same speed, or code that compares `now` with a deadline and sleeps
 * for the rest would wake at the wrong time. A wait of 45,000 ms takes 450 ms on the wall, while
 * `now` moves on by 45,000.
 */
const quickClock: Clock = { now: () => Date.now() * HASTE, sleep: (milliseconds, signal) => systemClock.sleep(milliseconds / HASTE, signal) }
const HEADERS = { 'Authorization': `Bearer ${SEED_TOKEN}`, 'Content-Type': 'application/json' }

// What Nuxt gives to every module.
Object.assign(globalThis, { computed, onScopeDispose, watch, useRuntimeConfig: () => ({ public: { storageUrl: 'https://files', webUrl: 'https://web' } }) })

/** The interface with one chat open, from its first load to the next reload: all of the engine, nothing of the screen. */
export class OpenPage {
  readonly buffer = reactive(emptyBuffer())
  /** What stands in the message box. */
  box = ''
  client!: ReturnType<typeof createStreamClient>
  readonly #service: Service
  readonly #chat: string
  readonly #random: () => number
  readonly #pendingPermissions = ref<Record<string, PendingPermissions>>({})
  readonly #queuedInputs = ref<Record<string, QueuedInput[]>>({})
  /**
   * Each client that `#enter` creates gets these same tables, so a delivery or a doubt from before
   * `leave` is still known afterwards. The two backed by refs are also handed to the input queue
   * as refs.
   */
  readonly #shared: SharedChatState = {
    pendingPermissions: tableOf(this.#pendingPermissions), queuedInputs: tableOf(this.#queuedInputs),
    stopping: new Map(), sending: new Map(), adding: new Map(), readers: new Map(), pausedCalls: new Map(), doubted: new Map(),
  }
  #notices: ReturnType<typeof createTurnNotices> | undefined
  #queue!: ReturnType<typeof useInputQueue>
  #scope = effectScope()
  #life = new AbortController()
  #kept: QueuedInput[] = []

  constructor(service: Service, chat: string, random: () => number) {
    this.#service = service
    this.#chat = chat
    this.#random = random
  }

  /** The chat comes on the screen; the first time it takes the history that came with the page, and what a reload left. */
  async open(old?: OpenPage): Promise<void> {
    const wasOpenBefore = this.buffer.wasFilled
    if (!wasOpenBefore) {
      const { turns = [] } = await this.#rest<ChatRecord>('')
      fillBuffer(this.buffer, turnsToMessages(turns))
      const unsent = unsentQuestions(old?.buffer.messages ?? [], Boolean(old?.isDoubted))
      // Failed questions come before what the old box held: failed `a` and `b` with `c` in the box
      // give `a b c`. Parts that aren't text turn into empty strings and drop out.
      this.box = [...unsent.failed.flat().map((part) => part.type === 'text' ? part.text : ''), old?.box].filter(Boolean).join(' ')
      for (const message of awaitQuestion(unsent, this.buffer.messages)) pushMessage(this.buffer, message)
      if (old) this.#kept = old.#queuedInputs.value[this.#chat] ?? []
      const requests = turns.at(-1)?.permission_requests
      if (requests?.length) this.#shared.pendingPermissions.set(this.#chat, { requests })
    }
    this.#enter()
    // `splice` empties the list while handing it over, so a later opening of this page has nothing
    // left to restore.
    this.client.restoreQueue(this.#chat, this.#kept.splice(0))
    void this.#comeBack(wasOpenBefore)
  }

  async #comeBack(wasOpenBefore: boolean) {
    await (wasOpenBefore ? this.client.syncWithHistory(this.#chat) : this.client.reconnect(this.#chat))
    // While a reply runs, a queued text may still become part of it, so the queue is settled here
    // just when none does.
    if (!this.#isReplying) await this.#queue.settleQueue()
  }

  /** The user goes to another chat. */
  leave() {
    this.client.abort()
    this.#scope.stop()
    this.#notices = undefined
  }

  /** The page goes, with all that it was asking for. */
  close() {
    this.leave()
    // Requests fail from here on, since `#whileOpen` ties each one to `#life`, which is never
    // renewed.
    this.#life.abort()
  }

  /** Enter in the message box. */
  async write(text: string): Promise<void> {
    if (this.#isReplying) return this.#queue.injectMessage(text)
    for (const message of this.buffer.messages) message.retryable = false
    pushMessage(this.buffer, newQuestion([{ type: 'text', text }], new Date().toISOString()))
    pushMessage(this.buffer, newReply())
    await this.client.send(this.#chat, { input: [{ type: 'text', text }] })
  }

  async tryAgain(): Promise<void> {
    if (this.#isReplying || !lastReply(this.buffer.messages)?.retryable) return
    replaceRetryable(this.buffer)
    await this.client.retry(this.#chat, {})
  }

  async goOn(): Promise<void> {
    if (!this.#isReplying && lastReply(this.buffer.messages)?.continuable) await this.client.continueTurn(this.#chat, {})
  }

  async allow(): Promise<void> {
    // Grants all pending requests at once, with one decision for each call id; without requests,
    // or during a reply, nothing is sent.
    const requests = this.#isReplying ? undefined : this.#pendingPermissions.value[this.#chat]?.requests
    if (requests) await this.client.resume(this.#chat, requests.map(({ id }) => ({ tool_call_id: id, decision: 'action' })))
  }

  async stop(): Promise<void> {
    if (this.#isReplying) await this.client.stop(this.#chat)
  }

  /**
   * After `leave` the notices are gone, so events that come while the chat is off the screen are
   * dropped here.
   */
  hear(event: string, payload: unknown) {
    if (event === 'turn.created') this.#notices?.created(payload as TurnCreated)
    if (event === 'turn.streaming') this.#notices?.streaming()
    if (event === 'turn.completed' || event === 'turn.failed') this.#notices?.ended()
  }

  /** The realtime connection is back after a break. */
  catchUp() {
    void this.client.syncWithHistory(this.#chat)
  }

  get isDoubted(): boolean {
    return this.#shared.doubted.get(this.#chat) !== undefined
  }

  /**
   * The queue check relies on an empty queue being absent: `setQueue` stores `undefined` for it,
   * whereas an empty array would count as not quiet.
   */
  get isQuiet(): boolean {
    return !this.client.isConnected() && !this.#isReplying && !this.#queuedInputs.value[this.#chat]
  }

  get #isReplying(): boolean {
    return streamingReply(this.buffer.messages) !== undefined
  }

  #enter() {
    const dependencies: StreamDependencies = {
      service: {
        post: (chat, path, body, signal) => this.#chatService(`${chat}/${path}`, { method: 'POST', body: JSON.stringify(body), signal }),
        stream: (chat, signal) => this.#chatService(`${chat}/stream`, { signal }),
        turns: (_, signal) => this.#rest<ChatTurn[]>('/turns', signal),
      },
      store: {
        messages: () => this.buffer.messages,
        assistantStream: () => streamingReply(this.buffer.messages),
        push: (_, message) => pushMessage(this.buffer, message),
        catchUp: (_, history) => addMissingTurns(this.buffer, history),
        renameChat() {}, setActivity() {}, setContext() {},
        refreshAfterTurn: async () => {},
      },
      shared: this.#shared,
      clock: quickClock,
      random: this.#random,
      account: () => ({ isGuest: false, maySubscribe: false, hasOrganization: false }),
      serviceAway() {},
      folderFilesChanged: async () => {},
    }
    // The client comes first because the notices and the input queue are both built on it. The
    // queue is set up inside the scope, so that `leave` can stop its watchers.
    this.client = createStreamClient(dependencies)
    this.#notices = createTurnNotices(this.#chat, dependencies, this.client)
    this.#scope = effectScope()
    this.#scope.run(() => { this.#queue = this.#followQueue() })
  }

  /** The part of an open chat's state that decides what becomes of added texts, as it is. */
  #followQueue() {
    const [scene, sending, composer, list] = [
      {
        chat: { id: this.#chat }, messages: computed(() => this.buffer.messages), toast: { add() {} },
        stream: { ...this.client, queuedInputs: this.#queuedInputs, pendingPermissions: this.#pendingPermissions },
      },
      { mode: computed(() => (this.#isReplying ? 'stop' : 'send')), sending: ref(false), sendHint: (text: string) => this.write(text) },
      { returnToInput: (text: string) => { this.box = [text, this.box].filter(Boolean).join(' ') } },
      { stickToBottom: ref(true) },
    ]
    // These objects carry just the members that are needed here, hence the cast; the type checker
    // won't tell if `useInputQueue` starts to read another.
    return useInputQueue(...[scene, sending, composer, list] as unknown as Parameters<typeof useInputQueue>)
  }

  #chatService(path: string, options: RequestInit) {
    return fetch(`${this.#service.endpoints.host.chatUrl}/chats/${path}`, { ...options, headers: HEADERS, signal: this.#whileOpen(options.signal) })
  }

  /**
   * A request ends with its own signal or with the page, whichever comes first.
   */
  #whileOpen(signal: AbortSignal | null | undefined): AbortSignal {
    return signal ? AbortSignal.any([signal, this.#life.signal]) : this.#life.signal
  }

  /**
   * Unlike `#chatService`, which hands back a refusal as a plain response, this throws on it with
   * the status attached, and it unwraps `data`.
   */
  async #rest<T>(path: string, signal?: AbortSignal): Promise<T> {
    const response = await fetch(`${this.#service.endpoints.host.apiUrl}/chats/${this.#chat}${path}`, { headers: HEADERS, signal: this.#whileOpen(signal) })
    if (!response.ok) throw Object.assign(new Error(`status ${response.status}`), { status: response.status })
    return ((await response.json()) as { data: T }).data
  }
}

function tableOf<T>(state: { value: Record<string, T> }): ChatTable<T> {
  return {
    get: (chat) => state.value[chat],
    // Setting `undefined` removes the key: `{ a: 1, b: 2 }` becomes `{ b: 2 }` when `a` is
    // forgotten. The record is replaced whole, never changed in place.
    set: (chat, value) => {
      const { [chat]: _, ...others } = state.value
      state.value = value === undefined ? others : { ...others, [chat]: value }
    },
  }
}
