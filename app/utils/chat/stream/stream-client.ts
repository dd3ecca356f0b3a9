import type { MessagePart, PermissionDecision, TurnContentItem } from '~/utils/chat/records'
import { failReply, messageText, reopenReply } from '~/utils/chat/reply'
import { asks, questionOf } from '~/utils/chat/stored-reply'
import type { ModelIds, SendMessageBody, StreamDependencies } from '~/utils/chat/stream/dependencies'
import { createInputQueue } from '~/utils/chat/stream/input-queue'
import { createPendingPermissions } from '~/utils/chat/stream/pending-permissions'
import { createReplyReader, isNothingRunning, type Run } from '~/utils/chat/stream/reply-reader'
import { chosenModels, inputOf, messageBody } from '~/utils/chat/stream/send-body'
import { endWithError, type SendFailure, sendErrorText, showSendFailure } from '~/utils/chat/stream/send-failure'

const STOP_TIMEOUT = 15_000

const SUFFIXES = {
  stopped: ' [ответ остановлен пользователем]',
  permissionExpired: ' [запрос разрешения устарел — отправьте сообщение заново]',
  resumeFailed: ' [не удалось возобновить ответ — проверьте сеть и попробуйте ещё раз]',
  nothingToContinue: ' [продолжить с места обрыва не получится — сделанное не сохранилось; можно повторить ответ заново]',
  continueFailed: ' [не удалось продолжить ответ — проверьте сеть и попробуйте ещё раз]',
}

/** `settled`: the turn is over or shown as failed. `reconnect`: it still runs, and its stream is to be found again. */
type AfterFailure = 'settled' | 'reconnect'

export type StreamClient = ReturnType<typeof createStreamClient>

/**
 * What a chat asks of the service: a reply, one more try, to go on, to stop. Each answer is read to its end by the
 * reader. One client runs one request at a time: the next one ends it at once.
 */
export function createStreamClient(dependencies: StreamDependencies) {
  const { service, store, shared, clock } = dependencies
  const queue = createInputQueue(dependencies)
  const reader = createReplyReader(dependencies, queue.forget)
  const permissions = createPendingPermissions(dependencies)

  const now = () => new Date(clock.now()).toISOString()
  const replyOf = (chat: string) => store.assistantStream(chat)

  /** Asks the service for a reply and reads it to its end, over all interruptions. */
  async function request(chat: string, path: string, body: unknown, onFailure: (failure: SendFailure, run: Run) => AfterFailure | Promise<AfterFailure>, ready?: Promise<unknown>): Promise<void> {
    const run = reader.begin(chat)
    permissions.dropPending(chat)
    const answer = await post(run, path, body, ready)
    if (run.signal.aborted) return void (answer instanceof Response && answer.body?.cancel())
    if (answer instanceof Response) await reader.read(run, answer)
    else if (await onFailure(answer, run) === 'settled') return reader.end(run)
    await reader.bringToEnd(run)
  }

  /** Leaving the chat doesn't take a message back that is on its way, so nothing here listens to the run's signal. */
  async function post({ chat, signal }: Run, path: string, body: unknown, ready?: Promise<unknown>): Promise<Response | SendFailure> {
    const answer = ready ? ready.then(() => service.post(chat, path, body)) : service.post(chat, path, body)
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

  async function recoverAfterError(run: Run, { status, error }: SendFailure): Promise<AfterFailure | undefined> {
    const mayRunAlready = error === 'nothing_to_retry' || error === 'no_paused_turn' || (!error && (status === 404 || status === 409))
    const state = mayRunAlready ? await reader.recoverFromHistory(run) : undefined
    return state && (state === 'running' ? 'reconnect' : 'settled')
  }

  /** `ready`: what the service has to know before the message comes. */
  async function send(chat: string, body: ModelIds & { input: MessagePart[] }, ready?: Promise<unknown>): Promise<void> {
    const { input, ...models } = body
    await sendBody(chat, { input: inputOf({ content: input }), ...chosenModels(models) }, ready)
  }

  async function sendBody(chat: string, body: SendMessageBody, ready?: Promise<unknown>): Promise<void> {
    shared.unsent.set(chat, undefined)
    await request(chat, 'messages', messageBody(body), async (failure, run) => {
      // Without an answer the message may have arrived all the same.
      const state = failure.status ? undefined : await reader.recoverFromHistory(run)
      if (run.signal.aborted || state === 'pending' || state === 'completed') return 'settled'
      if (state === 'running') return 'reconnect'
      shared.unsent.set(chat, body)
      showFailure(chat, failure)
      return 'settled'
    }, ready)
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
    const ids = chosenModels({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId, video_generator_id: models.videoGeneratorId })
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
    const run = reader.begin(chat)
    const state = await reader.finishFromHistory(run)
    if (state === 'running') await reader.bringToEnd(run)
    reader.end(run)
    if (!run.signal.aborted && (state === 'missing' || state === 'unreadable')) return false
    shared.unsent.set(chat, undefined)
    return true
  }

  /** The message had arrived, but its turn failed there: that is what is tried again. */
  function reopenFailed(chat: string): boolean {
    const reply = store.messages(chat).findLast(({ role }) => role === 'assistant')
    if (!reply?.retryable) return false
    reopenReply(reply)
    reply.content = []
    return true
  }

  async function continueTurn(chat: string, models: { modelId?: number; imageGeneratorId?: number }): Promise<void> {
    const reply = store.messages(chat).findLast((message) => message.role === 'assistant' && message.retryable)
    if (!reply) return
    reopenReply(reply)
    const ids = chosenModels({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId })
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
    const reply = permissions.resumeReply(chat)
    await request(chat, 'resume', { permission_results: results }, async (failure, run) => {
      const state = await reader.recoverFromHistory(run)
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

  /** Stops the reply; false when the service couldn't be told, and the reply goes on. */
  async function stop(chat: string): Promise<boolean> {
    if (shared.stopping.get(chat)) return true
    const pending = shared.pendingPermissions.get(chat)
    const reply = replyOf(chat)
    shared.pendingPermissions.set(chat, undefined)
    shared.stopping.set(chat, true)
    if (reply) reply.stopping = true
    try {
      // A stop that overtakes its message would stop nothing.
      await Promise.race([shared.sending.get(chat), clock.sleep(STOP_TIMEOUT)])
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
      const isComplete = reader.isReading()
      reader.abort()
      if (isComplete) {
        if (stopped) void reader.learnTurn(chat, stopped)
        return true
      }
      // It was stopped while it was out of reach: more of it had been written than stands here.
      shared.doubted.set(chat, true)
      void reader.syncWithHistory(chat)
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

  /** A message that seemed lost has arrived after all: its reply is awaited again. */
  function reviveUnsent(chat: string, input: TurnContentItem[]): boolean {
    const messages = store.messages(chat)
    const reply = messages.at(-1)
    const question = reply && questionOf(messages, reply)
    if (!shared.unsent.get(chat) || !question || !asks({ input }, question)) return false
    shared.unsent.set(chat, undefined)
    reopenReply(reply)
    reply.content = []
    return true
  }

  const { forget: _forget, ...queueOperations } = queue
  const { resumeReply: _resumeReply, ...permissionOperations } = permissions
  const { open, reconnect, finalizeFromHistory, syncWithHistory, notifyTurnCompleted, abort, isConnected } = reader
  return {
    send, retry, continueTurn, compact, resume, stop, reviveUnsent,
    open, reconnect, finalizeFromHistory, syncWithHistory, notifyTurnCompleted, abort, isConnected,
    ...queueOperations, ...permissionOperations,
  }
}

async function failureOf(response: Response): Promise<SendFailure> {
  const { error, message, reason } = await response.json().catch(() => ({})) as Partial<SendFailure>
  return { status: response.status, error, message, reason, traceId: response.headers.get('X-Trace-Id') ?? undefined }
}
