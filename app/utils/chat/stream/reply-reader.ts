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
  let isReading = false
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
    isReading = true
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
    } finally {
      isReading = false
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
      isTurnOver = false
      state = await readOn(run)
      if (signal.aborted) return
      if (state === 'finished') break
    }
    const reply = replyOf(chat)
    if (!reply || state === 'finished') return moveOn(run)
    giveUp(chat, reply, state)
    end(run)
  }

  /** The history comes first: meanwhile the reply may have ended, and another one run. */
  async function readOn(run: Run): Promise<StoredState> {
    const state = await finishFromHistory(run)
    // A reply that has begun is being written somewhere, also while the history doesn't tell of it.
    const hasBegun = Boolean(replyOf(run.chat)?.content.length)
    if (run.signal.aborted || state === 'finished' || (state === 'missing' && !hasBegun)) return state
    try {
      const response = await service.stream(run.chat, run.signal)
      if (response.ok) await read(run, response)
      else if (!isNothingRunning(response)) return 'running'
    } catch {
      return 'running'
    }
    return run.signal.aborted || !replyOf(run.chat) ? 'finished' : finishFromHistory(run)
  }

  /** It can be had whole later: once the chat opens again, the network is back or the user tries again. */
  function giveUp(chat: string, reply: ChatMessage, state: StoredState) {
    // Without a turn the service never got the question: then another try sends it again.
    const question = state === 'missing' ? questionOf(store.messages(chat), reply) : undefined
    if (question && question.turnId === undefined) shared.unsent.set(chat, { input: inputOf(question) })
    shared.doubted.set(chat, true)
    failReply(reply, state === 'unreadable' ? SUFFIXES.historyUnreadable : SUFFIXES.connectionLost, now())
    void store.refreshAfterTurn()
  }

  /** One reply is over. Another may run by now, and what is doubted is compared with the service. */
  async function moveOn(run: Run): Promise<void> {
    end(run)
    if (replyOf(run.chat)) await follow(run.chat)
    else if (shared.doubted.get(run.chat)) await syncWithHistory(run.chat)
  }

  async function follow(chat: string): Promise<void> {
    if (!await reconnect(chat)) await finalizeFromHistory(chat)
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
    agree(chat, turns, reply)
    void store.refreshAfterTurn()
    return 'finished'
  }

  /** Every reply that says something else than the service takes over what is stored, and turns made elsewhere join in. */
  function agree(chat: string, turns: ChatTurn[], doubted: ChatMessage | undefined) {
    for (const [reply, turn] of identifyReplies(store.messages(chat), turns)) {
      if (reply === doubted || differsFromStored(reply, turn)) take(chat, reply, turn)
    }
    store.catchUp(chat, turnsToMessages(turns))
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
    const wasDoubted = shared.doubted.get(chat)
    // Later, then: the reply that is being read comes first.
    if (isConnected()) return void shared.doubted.set(chat, true)
    const run = begin(chat)
    shared.doubted.set(chat, undefined)
    const turns = await readTurns(chat, 'sync with history:')
    if (!turns || run.signal.aborted) {
      if (wasDoubted) shared.doubted.set(chat, true)
      return end(run)
    }
    agree(chat, turns, wasDoubted && latestReply(chat))
    await moveOn(run)
  }

  /** Attaches to the reply that the service writes just now; false when it writes none. */
  async function reconnect(chat: string): Promise<boolean> {
    if (isConnected()) return true
    const run = begin(chat)
    await shared.sending.get(chat)
    if (run.signal.aborted) return true
    const response = await service.stream(chat, run.signal).catch(() => undefined)
    if (run.signal.aborted) return true
    if (response && isNothingRunning(response)) {
      end(run)
      return false
    }
    if (response?.ok) await read(run, response)
    if (!run.signal.aborted) await bringToEnd(run)
    return true
  }

  /** Ends a reply that was left streaming with what the service has stored of it, or reads it on where it still runs. */
  async function finalizeFromHistory(chat: string): Promise<void> {
    if (isConnected()) return
    // A permission may have been given elsewhere, and the reply gone on without this page.
    const mayDiffer = shared.doubted.get(chat) || shared.pendingPermissions.get(chat)
    if (!replyOf(chat)) return mayDiffer ? syncWithHistory(chat) : void store.refreshAfterTurn()
    const run = begin(chat)
    await shared.sending.get(chat)
    const state = run.signal.aborted ? 'finished' : await readOn(run)
    if (run.signal.aborted) return
    const reply = replyOf(chat)
    if (state === 'finished') return moveOn(run)
    if (state !== 'missing' || !reply) return bringToEnd(run)
    giveUp(chat, reply, state)
    end(run)
  }

  /** A chat comes on the screen: its reply goes on, and what was missed since it was last here comes in. */
  async function open(chat: string, wasOpenBefore: boolean): Promise<void> {
    if (!replyOf(chat)) return wasOpenBefore || shared.doubted.get(chat) ? syncWithHistory(chat) : undefined
    return wasOpenBefore ? finalizeFromHistory(chat) : follow(chat)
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

  function sceneOf(chat: string): ReplyScene {
    return {
      reply: () => replyOf(chat),
      question: (reply) => questionOf(store.messages(chat), reply),
      noteTurn: (reply, id) => noteTurn(store.messages(chat), reply, id),
      learnTurn: (reply) => void learnTurn(chat, reply),
      now,
      setContext: (usage) => { if (usage) store.setContext(chat, usage) },
      rename: (name) => store.renameChat(chat, name),
      paused: (requests, calls) => {
        shared.pendingPermissions.set(chat, { requests })
        shared.pausedCalls.set(chat, calls)
        store.setActivity(chat, 'waiting')
      },
      pausedCall: (id) => shared.pausedCalls.get(chat)?.find(({ tool_id }) => tool_id === id),
      inputArrived: (id) => inputsArrived(chat, [id]),
      doubt: () => shared.doubted.set(chat, true),
      refused: () => void store.refreshAfterTurn(),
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
    begin, end, abort, isConnected, isReading: () => isReading, read, bringToEnd, finishFromHistory, recoverFromHistory,
    open, reconnect, finalizeFromHistory, syncWithHistory, notifyTurnCompleted, learnTurn,
  }
}

export function isNothingRunning({ status }: Response): boolean {
  return status === 404 || status === 410
}
