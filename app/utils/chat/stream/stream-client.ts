import { changesFolderFiles } from '~/utils/chat/artifacts'
import type { ChatMessage, ChatTurn, MessagePart, PermissionDecision, PermissionRequest, TurnContentItem } from '~/utils/chat/records'
import { failReply, messageText } from '~/utils/chat/reply'
import { asks, differsFromStored, identifyReplies, isStillRunning, noteTurn, questionOf, takeStoredReply, turnOfReply } from '~/utils/chat/stored-reply'
import type { ModelIds, SendMessageBody, StreamDependencies } from '~/utils/chat/stream/dependencies'
import { readStream } from '~/utils/chat/stream/event-stream'
import { createInputQueue } from '~/utils/chat/stream/input-queue'
import { createReplyEvents, type ReplyScene } from '~/utils/chat/stream/reply-events'
import { endWithError, type SendFailure, sendErrorText, showSendFailure } from '~/utils/chat/stream/send-failure'
import { turnsToMessages } from '~/utils/chat/turns'

const RECOVERY_WAITS = [2000, 5000, 10_000, 30_000]
const LIST_SETTLES = 2500
const STOP_TIMEOUT = 15_000

const SUFFIXES = {
  connectionLost: ' [соединение потеряно — проверьте сеть и попробуйте ещё раз]',
  historyUnreadable: ' [соединение потеряно — обновите страницу, чтобы увидеть ответ целиком]',
  stopped: ' [ответ остановлен пользователем]',
  permissionExpired: ' [запрос разрешения устарел — отправьте сообщение заново]',
  resumeFailed: ' [не удалось возобновить ответ — проверьте сеть и попробуйте ещё раз]',
  nothingToContinue: ' [продолжить с места обрыва не получится — сделанное не сохранилось; можно повторить ответ заново]',
  continueFailed: ' [не удалось продолжить ответ — проверьте сеть и попробуйте ещё раз]',
}

/** One request with the reading of its answer. Once its signal has fired it may not touch anything. */
interface Run { chat: string; signal: AbortSignal }

/** `settled`: the turn is over or shown as failed. `reconnect`: it still runs, and its stream is to be found again. */
type AfterFailure = 'settled' | 'reconnect'

/** What the service's history says of a reply that still streams here. */
type StoredState = 'finished' | 'running' | 'missing' | 'unreadable'

export type StreamClient = ReturnType<typeof createStreamClient>

/**
 * Brings replies from the chat service into the chat's messages, and keeps at it until each stands there whole.
 * One client runs one request at a time: the next one ends it at once.
 */
export function createStreamClient(dependencies: StreamDependencies) {
  const { service, store, shared, clock } = dependencies
  const queue = createInputQueue(dependencies)
  let current: AbortController | undefined
  /** Word came by another way that the turn is over. */
  let isTurnOver = false
  let wakeUp = new AbortController()

  const now = () => new Date(clock.now()).toISOString()
  const replyOf = (chat: string) => store.assistantStream(chat)
  const latestReply = (chat: string) => store.messages(chat).findLast(({ role }) => role === 'assistant')

  // ── Runs ─────────────────────────────────────────────────────────────

  function begin(chat: string): Run {
    abort()
    current = new AbortController()
    isTurnOver = false
    // Two views of one chat write into the same reply: only one of them may read, or every word would come twice.
    shared.readers.get(chat)?.abort()
    shared.readers.set(chat, current)
    return { chat, signal: current.signal }
  }

  function end({ chat, signal }: Run) {
    if (current?.signal === signal) current = undefined
    if (shared.readers.get(chat)?.signal === signal) shared.readers.set(chat, undefined)
  }

  function abort() {
    current?.abort()
    current = undefined
  }

  function isConnected(): boolean {
    return current !== undefined && !current.signal.aborted
  }

  /** Asks the service for a reply and reads it to its end, over all interruptions. */
  async function request(chat: string, path: string, body: unknown, onFailure: (failure: SendFailure, run: Run) => AfterFailure | Promise<AfterFailure>): Promise<void> {
    const run = begin(chat)
    shared.pendingPermissions.set(chat, undefined)
    const answer = await post(run, path, body)
    if (run.signal.aborted) return void (answer instanceof Response && answer.body?.cancel())
    if (answer instanceof Response) await read(run, answer)
    else if (await onFailure(answer, run) === 'settled') return end(run)
    await bringToEnd(run)
  }

  /** Leaving the chat doesn't take a message back that is on its way, so nothing here listens to the run's signal. */
  async function post({ chat, signal }: Run, path: string, body: unknown): Promise<Response | SendFailure> {
    const answer = service.post(chat, path, body)
    const arrival = answer.then(() => {}, () => {})
    shared.sending.set(chat, arrival)
    try {
      const response = await answer
      return response.ok && response.body ? response : await failureOf(response)
    } catch (error) {
      if (!signal.aborted) console.error('[useVeskStream] request error:', error)
      return { status: 0 }
    } finally {
      if (shared.sending.get(chat) === arrival) shared.sending.set(chat, undefined)
    }
  }

  async function read(run: Run, response: Response): Promise<void> {
    const onEvent = createReplyEvents(sceneOf(run.chat))
    try {
      await readStream(response, (name, data) => {
        try {
          onEvent(name, JSON.parse(data))
        } catch (error) {
          shared.doubted.set(run.chat, true)
          console.error('[useVeskStream] Error processing event', name, error)
        }
      }, run.signal, clock)
    } catch (error) {
      if (!run.signal.aborted) console.warn('[useVeskStream] request error:', error)
    }
  }

  // ── Recovery ─────────────────────────────────────────────────────────

  /** After a stream has ended: a reply that hasn't is looked for until it is whole, or given up for now. */
  async function bringToEnd(run: Run): Promise<void> {
    const { chat, signal } = run
    let state: StoredState = 'running'
    for (const wait of replyOf(chat) ? RECOVERY_WAITS : []) {
      if (!isTurnOver) await clock.sleep(wait * (0.8 + 0.4 * dependencies.random()), AbortSignal.any([signal, wakeUp.signal]))
      if (signal.aborted) return
      if (!replyOf(chat)) break
      state = isTurnOver ? await finishFromHistory(run) : await readOn(run)
      if (signal.aborted) return
      // The history may lag behind the notice: from here on it is waited for.
      isTurnOver = false
      if (state === 'finished') break
    }
    const reply = replyOf(chat)
    if (reply) {
      if (state === 'missing') keepUnsent(chat, reply)
      shared.doubted.set(chat, true)
      failReply(reply, state === 'unreadable' ? SUFFIXES.historyUnreadable : SUFFIXES.connectionLost, now())
      void store.refreshAfterTurn()
    }
    end(run)
    if (!reply && shared.doubted.get(chat)) await syncWithHistory(chat)
  }

  /** Attaches to the running reply once more, or learns from the history that it is over. */
  async function readOn(run: Run): Promise<StoredState> {
    try {
      const response = await service.stream(run.chat, run.signal)
      if (response.ok) await read(run, response)
      else if (!isNothingRunning(response)) return 'running'
    } catch {
      return 'running'
    }
    return run.signal.aborted || !replyOf(run.chat) ? 'finished' : finishFromHistory(run)
  }

  async function finishFromHistory(run: Run): Promise<StoredState> {
    const { chat, signal } = run
    const turns = await readTurns(chat, 'finalize from history:')
    const reply = replyOf(chat)
    if (signal.aborted || !reply) return 'finished'
    if (!turns) return 'unreadable'
    const turn = identifyReplies(store.messages(chat), turns).get(reply)
    if (!turn) return 'missing'
    if (isStillRunning(turn)) return 'running'
    take(chat, reply, turn)
    store.catchUp(chat, turnsToMessages(turns))
    void store.refreshAfterTurn()
    return 'finished'
  }

  function take(chat: string, reply: ChatMessage, turn: ChatTurn) {
    takeStoredReply(store.messages(chat), reply, turn, now())
    queue.forget(chat, reply.content.flatMap((part) => part.type === 'user_input' ? [part.user_input.id] : []))
    if (turn.context) store.setContext(chat, turn.context)
    if (reply.interrupted) {
      shared.pendingPermissions.set(chat, { requests: turn.permission_requests! })
      store.setActivity(chat, 'waiting')
    } else if (reply === latestReply(chat)) shared.pendingPermissions.set(chat, undefined)
  }

  async function readTurns(chat: string, failure: string): Promise<ChatTurn[] | undefined> {
    try {
      return await service.turns(chat)
    } catch (error) {
      console.error('[useVeskStream]', failure, error)
      return undefined
    }
  }

  /** After an error answer: what does the history say of the turn? */
  async function recoverFromHistory({ chat, signal }: Run): Promise<'pending' | 'running' | 'completed' | undefined> {
    const turns = await readTurns(chat, 'recover from history:')
    const reply = replyOf(chat)
    const turn = turns && reply && turnOfReply(store.messages(chat), reply, turns)
    if (signal.aborted || !turn) return undefined
    if (isStillRunning(turn)) return 'running'
    const isPending = Boolean(turn.permission_requests?.length)
    if (!isPending && turn.status !== 'completed') return undefined
    take(chat, reply, turn)
    void store.refreshAfterTurn()
    return isPending ? 'pending' : 'completed'
  }

  async function recoverAfterError(run: Run, { status, error }: SendFailure): Promise<AfterFailure | undefined> {
    const mayRunAlready = error === 'nothing_to_retry' || error === 'no_paused_turn' || (!error && (status === 404 || status === 409))
    const state = mayRunAlready ? await recoverFromHistory(run) : undefined
    return state && (state === 'running' ? 'reconnect' : 'settled')
  }

  /**
   * Lets a chat show what the service has: turns made elsewhere join in, replies that were given up become whole,
   * and one that still runs is read on.
   */
  async function syncWithHistory(chat: string): Promise<void> {
    if (isConnected() || replyOf(chat)) return
    const turns = await readTurns(chat, 'sync with history:')
    if (!turns || isConnected() || replyOf(chat)) return
    const doubted = shared.doubted.get(chat) && latestReply(chat)
    shared.doubted.set(chat, undefined)
    for (const [reply, turn] of identifyReplies(store.messages(chat), turns)) {
      if (reply === doubted || differsFromStored(reply, turn)) take(chat, reply, turn)
    }
    store.catchUp(chat, turnsToMessages(turns))
    if (replyOf(chat) && !await reconnect(chat)) await finalizeFromHistory(chat)
  }

  /** Reads on a reply that streams somewhere; false when nothing does. */
  async function reconnect(chat: string): Promise<boolean> {
    if (isConnected()) return true
    const run = begin(chat)
    await shared.sending.get(chat)
    if (run.signal.aborted) return true
    let response: Response | undefined
    try {
      response = await service.stream(chat, run.signal)
    } catch {
      if (run.signal.aborted) return true
    }
    if (response?.ok) await read(run, response)
    else if (!replyOf(chat) || (response && isNothingRunning(response))) {
      end(run)
      return false
    }
    if (run.signal.aborted) return true
    if (replyOf(chat) && await finishFromHistory(run) !== 'finished') await bringToEnd(run)
    end(run)
    return true
  }

  /** Ends a reply whose stream is gone with what the service has stored of it. */
  async function finalizeFromHistory(chat: string): Promise<void> {
    if (isConnected()) return
    const reply = replyOf(chat)
    if (!reply) return shared.doubted.get(chat) ? syncWithHistory(chat) : void store.refreshAfterTurn()
    const run = begin(chat)
    const state = await finishFromHistory(run)
    if (run.signal.aborted) return
    if (state === 'missing') {
      // The service never got the question, or another reply shows its turn: nothing to finish this one with.
      keepUnsent(chat, reply)
      shared.doubted.set(chat, true)
      failReply(reply, SUFFIXES.connectionLost, now())
      void store.refreshAfterTurn()
    } else if (state !== 'finished') await bringToEnd(run)
    end(run)
  }

  // ── What a chat screen does ──────────────────────────────────────────

  /** A chat comes on the screen: its reply goes on, and what was missed since it was last here comes in. */
  async function open(chat: string, wasOpenBefore: boolean): Promise<void> {
    if (!replyOf(chat)) return wasOpenBefore || shared.doubted.get(chat) ? syncWithHistory(chat) : undefined
    if (!await reconnect(chat)) await finalizeFromHistory(chat)
  }

  async function send(chat: string, body: ModelIds & { input: MessagePart[] }): Promise<void> {
    const { input, ...models } = body
    await sendBody(chat, { input: input.map(withFileReference), ...chosen(models) })
  }

  async function sendBody(chat: string, body: SendMessageBody): Promise<void> {
    shared.unsent.set(chat, undefined)
    await request(chat, 'messages', messageBody(body), async (failure, run) => {
      // Without an answer the message may have arrived all the same.
      const state = failure.status ? undefined : await recoverFromHistory(run)
      if (run.signal.aborted || state === 'pending' || state === 'completed') return 'settled'
      if (state === 'running') return 'reconnect'
      shared.unsent.set(chat, body)
      showFailure(chat, failure)
      return 'settled'
    })
  }

  function showFailure(chat: string, failure: SendFailure) {
    const reply = replyOf(chat)
    if (!reply) return
    const question = questionOf(store.messages(chat), reply)
    showSendFailure(reply, failure, dependencies.account(), now(), dependencies.translate)
    if (!failure.status) shared.doubted.set(chat, true)
    if (failure.status >= 500) dependencies.serviceAway(chat, failure, question ? messageText(question) : '')
  }

  async function retry(chat: string, models: { modelId?: number; imageGeneratorId?: number; videoGeneratorId?: number }): Promise<void> {
    const ids = chosen({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId, video_generator_id: models.videoGeneratorId })
    const unsent = shared.unsent.get(chat)
    if (unsent && !await hasArrived(chat)) return sendBody(chat, { ...unsent, ...ids })
    if (unsent && !reopenFailed(chat)) return
    await request(chat, 'messages', messageBody({ retry: true, ...ids }), async (failure, run) => {
      const next = await recoverAfterError(run, failure)
      if (!next && !run.signal.aborted) showFailure(chat, failure)
      return next ?? 'settled'
    })
  }

  /** A message whose answer was lost may stand in the history by now: sending it again would double it. */
  async function hasArrived(chat: string): Promise<boolean> {
    if (!shared.doubted.get(chat)) return false
    const run = begin(chat)
    const state = await finishFromHistory(run)
    if (state === 'running') await bringToEnd(run)
    end(run)
    if (!run.signal.aborted && (state === 'missing' || state === 'unreadable')) return false
    shared.unsent.set(chat, undefined)
    return true
  }

  /** The message had arrived, but its turn failed there: that is what is tried again. */
  function reopenFailed(chat: string): boolean {
    const reply = latestReply(chat)
    if (!reply?.retryable) return false
    reopen(reply)
    reply.content = []
    return true
  }

  async function continueTurn(chat: string, models: { modelId?: number; imageGeneratorId?: number }): Promise<void> {
    const reply = store.messages(chat).findLast((message) => message.role === 'assistant' && message.retryable)
    if (!reply) return
    reopen(reply)
    const ids = chosen({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId })
    await request(chat, 'messages', messageBody({ continue: true, ...ids }), async (failure, run) => {
      const next = await recoverAfterError(run, failure)
      if (next || run.signal.aborted) return next ?? 'settled'
      if (failure.error === 'nothing_to_continue') {
        failReply(reply, SUFFIXES.nothingToContinue, now())
        reply.continuable = false
      } else if (!failure.status) failReply(reply, SUFFIXES.continueFailed, now())
      else endWithError(reply, sendErrorText(failure, dependencies.translate), now())
      return 'settled'
    })
  }

  async function compact(chat: string): Promise<void> {
    await request(chat, 'messages', messageBody({ compact: true }), (failure) => {
      showFailure(chat, failure)
      return 'settled'
    })
  }

  /** Hands the user's decisions over; the same reply goes on. */
  async function resume(chat: string, results: { tool_call_id: string; decision: PermissionDecision | string }[]): Promise<void> {
    if (!shared.pendingPermissions.get(chat)) return
    const reply = resumeReply(chat)
    await request(chat, 'resume', { permission_results: results }, async (failure, run) => {
      const state = await recoverFromHistory(run)
      if (run.signal.aborted || state === 'pending' || state === 'completed') return 'settled'
      if (state === 'running') return 'reconnect'
      store.setActivity(chat, null)
      if (!failure.status) shared.doubted.set(chat, true)
      if (!reply) return 'settled'
      if (failure.status === 409 || failure.error === 'no_paused_turn') failReply(reply, SUFFIXES.permissionExpired, now())
      else if (!failure.status) failReply(reply, SUFFIXES.resumeFailed, now())
      else endWithError(reply, sendErrorText(failure, dependencies.translate), now())
      return 'settled'
    })
  }

  /** The permission was given elsewhere. */
  function releasePending(chat: string) {
    if (!shared.pendingPermissions.get(chat)) return
    resumeReply(chat)
    shared.pendingPermissions.set(chat, undefined)
  }

  /** The chat has gone on without an answer to the question. */
  function dropPending(chat: string) {
    if (!shared.pendingPermissions.get(chat)) return
    shared.pendingPermissions.set(chat, undefined)
    const reply = latestReply(chat)
    if (reply) reply.interrupted = false
  }

  function resumeReply(chat: string): ChatMessage | undefined {
    const messages = store.messages(chat)
    const reply = messages.findLast(({ role, interrupted }) => role === 'assistant' && interrupted) ?? latestReply(chat)
    store.setActivity(chat, 'running')
    if (!reply) return undefined
    reopen(reply)
    reply.content.push(...shared.pausedCalls.get(chat) ?? [])
    shared.pausedCalls.set(chat, undefined)
    return reply
  }

  function seedPending(chat: string, requests: PermissionRequest[] | null | undefined) {
    if (requests?.length && !shared.pendingPermissions.get(chat)) shared.pendingPermissions.set(chat, { requests })
  }

  /** Stops the reply; false when the service couldn't be told, and the reply goes on. */
  async function stop(chat: string): Promise<boolean> {
    if (shared.stopping.get(chat)) return true
    const pending = shared.pendingPermissions.get(chat)
    const reply = replyOf(chat)
    shared.pendingPermissions.set(chat, undefined)
    shared.stopping.set(chat, true)
    if (reply) reply.stopping = true
    try {
      const response = await service.post(chat, 'stop', undefined, AbortSignal.timeout(STOP_TIMEOUT))
      // Nothing runs any more: the reply ends by itself.
      if (isNothingRunning(response) || response.status === 409) return true
      if (!response.ok) throw new Error(`stop: ${response.status}`)
      const { continuable } = await response.json() as { continuable?: boolean }
      const stopped = replyOf(chat)
      if (stopped) {
        failReply(stopped, SUFFIXES.stopped, now())
        stopped.continuable = continuable === true
      }
      store.setActivity(chat, null)
      abort()
      return true
    } catch (error) {
      console.error('[useVeskStream] stop error', error)
      if (pending) shared.pendingPermissions.set(chat, pending)
      return false
    } finally {
      shared.stopping.set(chat, undefined)
      if (reply) reply.stopping = undefined
    }
  }

  function notifyTurnCompleted(chat: string) {
    // A stop is being answered: the reply ends with that.
    if (!isConnected() || shared.stopping.get(chat)) return
    isTurnOver = true
    wakeUp.abort()
    wakeUp = new AbortController()
  }

  /** A message that seemed lost has arrived after all: its reply is awaited again. */
  function reviveUnsent(chat: string, input: TurnContentItem[]): boolean {
    const messages = store.messages(chat)
    const reply = messages.at(-1)
    const question = reply && questionOf(messages, reply)
    if (!shared.unsent.get(chat) || !question || !asks({ input }, question)) return false
    shared.unsent.set(chat, undefined)
    reopen(reply)
    reply.content = []
    return true
  }

  // ── Small help ───────────────────────────────────────────────────────

  /** The question never reached the service, or got lost there: another try sends it again. */
  function keepUnsent(chat: string, reply: ChatMessage) {
    const question = questionOf(store.messages(chat), reply)
    if (question && question.turnId === undefined) shared.unsent.set(chat, { input: question.content.map(withFileReference) })
  }

  function sceneOf(chat: string): ReplyScene {
    return {
      reply: () => replyOf(chat),
      question: (reply) => questionOf(store.messages(chat), reply),
      noteTurn: (reply, id) => noteTurn(store.messages(chat), reply, id),
      now,
      setContext: (usage) => { if (usage) store.setContext(chat, usage) },
      rename: (name) => store.renameChat(chat, name),
      paused: (requests, calls) => {
        shared.pendingPermissions.set(chat, { requests })
        shared.pausedCalls.set(chat, calls)
        store.setActivity(chat, 'waiting')
      },
      inputArrived: (id) => queue.forget(chat, [id]),
      doubt: () => shared.doubted.set(chat, true),
      refused: (reply) => {
        void learnTurn(chat, reply)
        void store.refreshAfterTurn()
      },
      completed: (reply) => {
        void store.refreshAfterTurn()
        void clock.sleep(LIST_SETTLES).then(store.refreshAfterTurn)
        if (changesFolderFiles(reply)) void learnTurn(chat, reply).then(() => dependencies.folderFilesChanged(chat)).catch((error) => console.error('[useVeskStream] folder checkpoints:', error))
      },
    }
  }

  async function learnTurn(chat: string, reply: ChatMessage): Promise<void> {
    if (reply.turnId !== undefined) return
    const turns = await readTurns(chat, 'turn id:')
    if (turns) identifyReplies(store.messages(chat), turns)
  }

  return {
    open, send, retry, continueTurn, compact, resume, releasePending, dropPending, seedPending, stop, abort,
    reconnect, finalizeFromHistory, syncWithHistory, notifyTurnCompleted, reviveUnsent,
    isConnected,
    inject: queue.inject,
    takeQueuedInputs: queue.takeQueuedInputs,
    reinjectQueued: queue.reinjectQueued,
    withdrawQueued: queue.withdrawQueued,
  }
}

/** Lets a reply that had ended go on. */
function reopen(reply: ChatMessage) {
  Object.assign(reply, {
    streaming: true, interrupted: false, variant: 'primary', retryable: false, continuable: false,
    contextLimited: false, balanceLimited: false, refusal: undefined, time: undefined,
  })
}

function messageBody(body: SendMessageBody) {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  return { ...body, stream: true, ...(timeZone && { timezone: timeZone }) }
}

/** Attachments travel as references to the files that were uploaded before. */
function withFileReference(part: MessagePart): unknown {
  if (part.type === 'image') return { type: 'file', file: { id: String(part.image.id), name: part.image.name, mime_type: `image/${part.image.type}` } }
  if (part.type === 'document') return { type: 'file', file: { id: String(part.document.id), name: part.document.name, mime_type: part.document.mime_type } }
  return part
}

/** Zero stands for none. */
function chosen(ids: ModelIds): ModelIds {
  return Object.fromEntries(Object.entries(ids).filter(([, id]) => id))
}

function isNothingRunning({ status }: Response): boolean {
  return status === 404 || status === 410
}

async function failureOf(response: Response): Promise<SendFailure> {
  const { error, message, reason } = await response.json().catch(() => ({})) as Partial<SendFailure>
  return { status: response.status, error, message, reason, traceId: response.headers.get('X-Trace-Id') ?? undefined }
}
