import { changesFolderFiles } from '~/utils/chat/artifacts'
import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { failReply } from '~/utils/chat/reply'
import { differsFromStored, identifyReplies, isStillRunning, noteTurn, questionOf, takeStoredReply } from '~/utils/chat/stored-reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import { readStream } from '~/utils/chat/stream/event-stream'
import { createReplyEvents, type ReplyScene } from '~/utils/chat/stream/reply-events'
import { inputOf } from '~/utils/chat/stream/send-body'
import { turnsToMessages } from '~/utils/chat/turns'

const RECOVERY_WAITS = [2000, 5000, 10_000, 30_000]
const LIST_SETTLES = 2500

const SUFFIXES = {
  connectionLost: ' [соединение потеряно — проверьте сеть и попробуйте ещё раз]',
  historyUnreadable: ' [соединение потеряно — обновите страницу, чтобы увидеть ответ целиком]',
}

/** One request with the reading of its answer. Once its signal has fired it may not touch anything. */
export interface Run { chat: string; signal: AbortSignal }

/** What the service's history says of a reply that still streams here. */
type StoredState = 'finished' | 'running' | 'missing' | 'unreadable'

export type ReplyReader = ReturnType<typeof createReplyReader>

/**
 * Reads a chat's reply, and keeps at it until it stands there whole: over broken connections, with the service's
 * history where the stream is gone. `inputsArrived`: texts that the user had added are part of the reply now.
 */
export function createReplyReader(dependencies: StreamDependencies, inputsArrived: (chat: string, ids: string[]) => void) {
  const { service, store, shared, clock } = dependencies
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
    inputsArrived(chat, reply.content.flatMap((part) => part.type === 'user_input' ? [part.user_input.id] : []))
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
    const turn = turns && reply && identifyReplies(store.messages(chat), turns).get(reply)
    if (signal.aborted || !turn) return undefined
    if (isStillRunning(turn)) return 'running'
    const isPending = Boolean(turn.permission_requests?.length)
    if (!isPending && turn.status !== 'completed') return undefined
    take(chat, reply, turn)
    void store.refreshAfterTurn()
    return isPending ? 'pending' : 'completed'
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

  /** A chat comes on the screen: its reply goes on, and what was missed since it was last here comes in. */
  async function open(chat: string, wasOpenBefore: boolean): Promise<void> {
    if (!replyOf(chat)) return wasOpenBefore || shared.doubted.get(chat) ? syncWithHistory(chat) : undefined
    if (!await reconnect(chat)) await finalizeFromHistory(chat)
  }

  /** The realtime channel says that the turn is over. */
  function notifyTurnCompleted(chat: string) {
    // A stop is being answered: the reply ends with that.
    if (!isConnected() || shared.stopping.get(chat)) return
    isTurnOver = true
    wakeUp.abort()
    wakeUp = new AbortController()
  }

  // ── Small help ───────────────────────────────────────────────────────

  /** The question never reached the service, or got lost there: another try sends it again. */
  function keepUnsent(chat: string, reply: ChatMessage) {
    const question = questionOf(store.messages(chat), reply)
    if (question && question.turnId === undefined) shared.unsent.set(chat, { input: inputOf(question) })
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
      inputArrived: (id) => inputsArrived(chat, [id]),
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
    begin, end, abort, isConnected, read, bringToEnd, finishFromHistory, recoverFromHistory,
    open, reconnect, finalizeFromHistory, syncWithHistory, notifyTurnCompleted,
  }
}

export function isNothingRunning({ status }: Response): boolean {
  return status === 404 || status === 410
}
