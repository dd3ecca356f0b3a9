import type { ChatMessage, MessagePart, ModelIds, PermissionDecision, SendMessageBody, TurnContentItem } from '~/utils/chat/records'
import { failReply, messageText, reopenReply } from '~/utils/chat/reply'
import { asks, questionOf } from '~/utils/chat/stored-reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import { createInputQueue } from '~/utils/chat/stream/input-queue'
import { type OwnWords, ownWords } from '~/utils/chat/stream/own-words'
import { createPendingPermissions } from '~/utils/chat/stream/pending-permissions'
import { patientService } from '~/utils/chat/stream/patient-service'
import { createReplyReader, type Run } from '~/utils/chat/stream/reply-reader'
import { chosenModels, inputOf, messageBody } from '~/utils/chat/stream/send-body'
import { type SendFailure, sendErrorText, showSendFailure } from '~/utils/chat/stream/send-failure'

/** So long a stop waits for the message that it is to stop. */
const LONGEST_ARRIVAL = 15_000

/** What is asked of the service. `ready`: what it has to know before. */
interface Wish { path: 'messages' | 'resume'; body: unknown; refused: (failure: SendFailure) => void; ready?: Promise<unknown> }

export type StreamClient = ReturnType<typeof createStreamClient>

/**
 * What a chat asks of the service: a reply, one more try, to go on, to stop. Each answer is read to its end by the
 * reader. One client runs one request at a time: the next one ends it at once.
 */
export function createStreamClient(given: StreamDependencies) {
  const dependencies = { ...given, service: patientService(given.service, given.clock) }
  const { service, store, shared } = dependencies
  const queue = createInputQueue(dependencies)
  const reader = createReplyReader(dependencies, queue.forget)
  const permissions = createPendingPermissions(dependencies)
  /** The reply whose turn the realtime channel is going to announce. */
  let unannounced: ChatMessage | undefined

  const now = () => new Date(given.clock.now()).toISOString()
  const say = (words: OwnWords) => ownWords(words, dependencies.translate)
  const replyOf = (chat: string) => store.assistantStream(chat)

  /**
   * Asks the service for a reply and reads it to its end, over all interruptions. A refusal counts unless the history
   * says that the request has done its work all the same.
   */
  async function request(chat: string, reply: ChatMessage, wish: Wish): Promise<void> {
    const run = reader.begin(chat)
    const answer = ask(run, reply, wish)
    shared.sending.set(chat, answer)
    const stream = await answer
    if (shared.sending.get(chat) === answer) shared.sending.set(chat, undefined)
    if (stream) await reader.read(run, reply, stream)
    await reader.bringToEnd(run)
  }

  /** Leaving the chat doesn't take a message back that is on its way, so it listens to no signal. */
  async function ask(run: Run, reply: ChatMessage, { path, body, refused, ready }: Wish): Promise<Response | undefined> {
    const { chat } = run
    if (path === 'messages') unannounced = reply
    await ready
    const answer = await service.post(chat, path, body).catch((error: unknown) => console.error('[useVeskStream] request error:', error))
    if (answer?.ok && answer.body) {
      // A reply that waited for a permission may have got it elsewhere, and gone on.
      if (path === 'messages' && shared.pendingPermissions.get(chat)) reader.doubt(chat)
      permissions.dropPending(chat)
      reply.unsent = undefined
      return answer
    }
    const failure = answer ? await failureOf(answer) : { status: 0 }
    if (mayHaveArrived(failure) && await hasArrived(run, reply)) return undefined
    refused(failure)
    // Word of a turn came meanwhile, and it was somebody else's.
    if (path === 'messages' && !unannounced) reader.doubt(chat)
    unannounced = undefined
    return undefined
  }

  async function hasArrived(run: Run, reply: ChatMessage): Promise<boolean> {
    const wasAsked = (reply.turnId ?? questionOf(store.messages(run.chat), reply)?.turnId) !== undefined
    reader.doubt(run.chat)
    const isRead = await reader.compare(run) !== undefined
    // A turn that had failed before and can still be tried again has heard of nothing.
    return isRead && reply.turnId !== undefined && !(wasAsked && reply.retryable)
  }

  // ── Questions ────────────────────────────────────────────────────────

  /** `ready`: what the service has to know before the message comes. */
  async function send(chat: string, body: ModelIds & { input: MessagePart[] }, ready?: Promise<unknown>): Promise<void> {
    const { input, ...models } = body
    await sendBody(chat, { input: inputOf({ content: input }), ...chosenModels(models) }, ready)
  }

  async function compact(chat: string): Promise<void> {
    await sendBody(chat, { compact: true })
  }

  async function sendBody(chat: string, body: SendMessageBody, ready?: Promise<unknown>): Promise<void> {
    const reply = replyOf(chat)
    if (!reply) return
    const refused = (failure: SendFailure) => {
      showFailure(chat, reply, failure)
      reply.unsent = body
    }
    await request(chat, reply, { path: 'messages', body: messageBody(body), refused, ready })
  }

  function showFailure(chat: string, reply: ChatMessage, failure: SendFailure) {
    const question = questionOf(store.messages(chat), reply)
    showSendFailure(reply, failure, dependencies.account(), now(), dependencies.translate)
    if (failure.status >= 500) dependencies.serviceAway(chat, failure, question ? messageText(question) : '')
  }

  async function retry(chat: string, models: { modelId?: number; imageGeneratorId?: number; videoGeneratorId?: number }): Promise<void> {
    const ids = chosenModels({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId, video_generator_id: models.videoGeneratorId })
    const reply = replyOf(chat)
    if (!reply || !await mayAskAgain(chat, reply)) return
    reply.content = []
    if (reply.unsent && shared.doubted.get(chat)) {
      showFailure(chat, reply, { status: 0 })
      return reader.reconnect(chat)
    }
    if (reply.unsent) return sendBody(chat, { ...reply.unsent, ...ids })
    const refused = (failure: SendFailure) => {
      showFailure(chat, reply, failure)
      // The service still has what there was of the answer.
      reader.doubt(chat)
    }
    await request(chat, reply, { path: 'messages', body: messageBody({ retry: true, ...ids }), refused })
  }

  async function continueTurn(chat: string, models: { modelId?: number; imageGeneratorId?: number }): Promise<void> {
    const reply = store.messages(chat).findLast((message) => message.role === 'assistant' && message.retryable)
    if (!reply) return
    reopenReply(reply)
    if (!await mayAskAgain(chat, reply)) return
    const ids = chosenModels({ llm_model_id: models.modelId, image_generator_id: models.imageGeneratorId })
    const refused = (failure: SendFailure) => {
      const hasNothing = failure.error === 'nothing_to_continue'
      failReply(reply, hasNothing ? say('nothingToContinue') : reasonOf(failure, 'continueFailed'), now())
      if (hasNothing) reply.continuable = false
    }
    await request(chat, reply, { path: 'messages', body: messageBody({ continue: true, ...ids }), refused })
  }

  /**
   * The service takes only its last turn up again, and a message whose answer was lost may be there by now. Without a
   * look at the history another question would be answered, or the same one twice.
   */
  async function mayAskAgain(chat: string, reply: ChatMessage): Promise<boolean> {
    const run = reader.begin(chat)
    const turns = await reader.compare(run)
    if (run.signal.aborted) return false
    const isLast = reply.retryable && reply.turnId === turns?.at(-1)?.id
    if (turns && reply.turnId !== undefined && !isLast) {
      await reader.bringToEnd(run)
      return false
    }
    if (!reply.streaming) reopenReply(reply)
    reader.end(run)
    return true
  }

  // ── Permissions, stopping ────────────────────────────────────────────

  /** Hands the user's decisions over; the same reply goes on. */
  async function resume(chat: string, results: { tool_call_id: string; decision: PermissionDecision | string }[]): Promise<void> {
    const reply = permissions.resumeReply(chat)
    if (!reply) return
    const refused = (failure: SendFailure) => {
      store.setActivity(chat, null)
      const hasExpired = failure.status === 409 || failure.error === 'no_paused_turn'
      failReply(reply, hasExpired ? say('permissionExpired') : reasonOf(failure, 'resumeFailed'), now())
      if (hasExpired) permissions.dropPending(chat)
      else reply.interrupted = true
    }
    await request(chat, reply, { path: 'resume', body: { permission_results: results }, refused })
  }

  function reasonOf(failure: SendFailure, offline: OwnWords): string {
    return failure.status ? sendErrorText(failure, dependencies.translate) : say(offline)
  }

  /** Stops the reply; false when the service couldn't be told, and the reply goes on. */
  async function stop(chat: string): Promise<boolean> {
    if (shared.stopping.get(chat)) return true
    const reply = replyOf(chat)
    shared.stopping.set(chat, true)
    if (reply) reply.stopping = true
    try {
      // A stop that overtakes its message would stop nothing.
      await Promise.race([shared.sending.get(chat), given.clock.sleep(LONGEST_ARRIVAL)])
      const response = await service.post(chat, 'stop')
      const isOver = [404, 409, 410].includes(response.status)
      if (!isOver && !response.ok) throw new Error(`stop: ${response.status}`)
      const { continuable } = isOver ? {} : await response.json() as { continuable?: boolean }
      // Its stream may have ended before this answer came.
      if (!isOver && reply && !reply.rateable && reply.variant === 'primary') {
        failReply(reply, say('stopped'), now())
        reply.continuable = continuable === true
      }
      permissions.dropPending(chat)
      store.setActivity(chat, null)
      // The connection may have been dead for a while: then more is written than stands here.
      reader.abort()
      void reader.syncWithHistory(chat)
      return true
    } catch (error) {
      console.error('[useVeskStream] stop error', error)
      return false
    } finally {
      shared.stopping.set(chat, undefined)
      if (reply) reply.stopping = undefined
    }
  }

  /** Whether the realtime channel speaks of the turn that was asked for here. It does so once for each. */
  function expects(chat: string, input: TurnContentItem[]): boolean {
    const isOwn = unannounced !== undefined && asks({ input }, questionOf(store.messages(chat), unannounced))
    if (isOwn) unannounced = undefined
    return isOwn
  }

  const { resumeReply: _resumeReply, dropPending: _dropPending, ...permissionOperations } = permissions
  const { reconnect, syncWithHistory, abort, isConnected } = reader
  return {
    send, retry, continueTurn, compact, resume, stop, expects, reconnect, syncWithHistory, abort, isConnected,
    ...queue, ...permissionOperations,
  }
}

/** The request has reached the service perhaps, or even done its work before. */
function mayHaveArrived({ status, error }: SendFailure): boolean {
  return !status || status >= 500 || error === 'nothing_to_retry' || error === 'no_paused_turn' || (!error && (status === 404 || status === 409))
}

async function failureOf(response: Response): Promise<SendFailure> {
  const { error, message, reason } = await response.json().catch(() => ({})) as Partial<SendFailure>
  return { status: response.status, error, message, reason, traceId: response.headers.get('X-Trace-Id') ?? undefined }
}
