import { changesFolderFiles } from '~/utils/chat/artifacts'
import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { failReply } from '~/utils/chat/reply'
import { latestContext } from '~/utils/chat/session'
import { identifyReplies, noteTurn, questionOf, takeStoredReply } from '~/utils/chat/stored-reply'
import type { StreamDependencies } from '~/utils/chat/stream/dependencies'
import { readStream } from '~/utils/chat/stream/event-stream'
import { type OwnWords, ownWords } from '~/utils/chat/stream/own-words'
import { createReplyEvents, type ReplyScene } from '~/utils/chat/stream/reply-events'
import { inputOf } from '~/utils/chat/stream/send-body'
import { isTurnRunning, turnsToMessages } from '~/utils/chat/turns'
import { requestStatus } from '~/utils/service/request-status'

const AFTER_A_BREAK = [2000, 5000, 10_000, 30_000]
const AT_ONCE = [0, ...AFTER_A_BREAK]
const LIST_SETTLES = 2500

/** One request with the reading of its answer. Once its signal has fired it may not touch anything. */
export interface Run { chat: string; signal: AbortSignal }

export type ReplyReader = ReturnType<typeof createReplyReader>

/**
 * Reads a chat's replies, and keeps at it until they stand there whole. What the service has stored is the truth:
 * whatever broke, was missed or was written elsewhere is taken from there. `inputsArrived`: texts that the user had
 * added are part of the reply now.
 */
export function createReplyReader(dependencies: StreamDependencies, inputsArrived: (chat: string, ids: string[]) => void) {
  const { service, store, shared, clock } = dependencies
  let current: AbortController | undefined
  /** Ends the wait before the next attempt. */
  let news = new AbortController()
  /** With which status the service kept the history back. */
  let historyFailure: number | undefined

  const now = () => new Date(clock.now()).toISOString()
  const say = (words: OwnWords) => ownWords(words, dependencies.translate)
  const replyOf = (chat: string) => store.assistantStream(chat)

  // ── Runs ─────────────────────────────────────────────────────────────

  function begin(chat: string): Run {
    abort()
    current = new AbortController()
    news = new AbortController()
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

  /** Something may have happened that isn't shown here: the history will tell. */
  function doubt(chat: string) {
    shared.doubted.set(chat, Symbol(chat))
  }

  // ── Reading ──────────────────────────────────────────────────────────

  async function read(run: Run, reply: ChatMessage, response: Response): Promise<void> {
    const onEvent = createReplyEvents(reply, sceneOf(run.chat, reply))
    try {
      await readStream(response, (name, data) => {
        try {
          onEvent(name, JSON.parse(data))
        } catch (error) {
          doubt(run.chat)
          console.error('[useVeskStream] Error processing event', name, error)
        }
      }, run.signal, clock)
    } catch (error) {
      if (!run.signal.aborted) console.warn('[useVeskStream] request error:', error)
    }
  }

  /**
   * Stays with the chat until no reply streams here and nothing is in doubt, or gives up for now. A reply whose stream has
   * just broken is given a moment.
   */
  async function bringToEnd(run: Run, waits = AFTER_A_BREAK): Promise<void> {
    const { chat, signal } = run
    const reply = replyOf(chat)
    const isAtRest = () => !replyOf(chat) && !shared.doubted.get(chat)
    if (isAtRest()) return end(run)
    for (const wait of reply ? waits : AT_ONCE) {
      if (wait) await clock.sleep(wait * (0.8 + 0.4 * dependencies.random()), AbortSignal.any([signal, news.signal]))
      const hasNews = news.signal.aborted
      if (hasNews) news = new AbortController()
      if (!signal.aborted) await readOn(run)
      if (signal.aborted) return
      // Another reply may run by now.
      if (hasNews || isAtRest() || replyOf(chat) !== reply) return bringToEnd(run, AT_ONCE)
    }
    if (reply) giveUp(chat, reply)
    end(run)
  }

  /** Takes over what is stored, and reads the reply that is being written. */
  async function readOn(run: Run): Promise<void> {
    const { chat, signal } = run
    const running = (await compare(run))?.findLast(isTurnRunning)
    if (!running) return
    const response = await service.stream(chat, signal).catch(() => undefined)
    // By now this turn may be over, and the stream be that of the next one.
    const isSame = (await compare(run))?.findLast(isTurnRunning)?.id === running.id
    const reply = replyOf(chat)
    if (!response?.ok || !isSame || reply?.turnId !== running.id) return void response?.body?.cancel().catch(() => {})
    await read(run, reply, response)
    if (replyOf(chat) === reply) await compare(run)
  }

  /** It can be had whole later: once the chat opens again, the network is back or the user tries again. */
  function giveUp(chat: string, reply: ChatMessage) {
    const question = questionOf(store.messages(chat), reply)
    // Another try sends a question of which the service has no turn.
    if (question && question.turnId === undefined) reply.unsent ??= { input: inputOf(question) }
    failReply(reply, historyFailure ? say('historyUnreadable') : say('connectionLost'), now())
    doubt(chat)
    void store.refreshAfterTurn()
  }

  // ── The history ──────────────────────────────────────────────────────

  /** Lets the chat show what the service has stored, and gives that; nothing when it can't be had. */
  async function compare({ chat, signal }: Run): Promise<ChatTurn[] | undefined> {
    if (signal.aborted) return undefined
    const doubted = shared.doubted.get(chat)
    historyFailure = undefined
    const turns = await service.turns(chat).catch((error: unknown) => {
      console.error('[useVeskStream] finalize from history:', error)
      historyFailure = requestStatus(error)
    })
    if (!turns || signal.aborted) return undefined
    if (shared.doubted.get(chat) === doubted) shared.doubted.set(chat, undefined)
    agree(chat, turns)
    return turns
  }

  function agree(chat: string, turns: ChatTurn[]) {
    const awaited = replyOf(chat)
    for (const [reply, turn] of identifyReplies(store.messages(chat), turns)) {
      takeStoredReply(reply, turn, now())
      inputsArrived(chat, reply.content.flatMap((part) => part.type === 'user_input' ? [part.user_input.id] : []))
      if (reply === awaited && hasBroken(turn)) failReply(reply, say('failed'), now())
    }
    if (awaited && !awaited.streaming) void store.refreshAfterTurn()

    const reply = replyOf(chat)
    // Any of the others may be the turn of a reply that doesn't know its own yet.
    if (reply && reply.turnId === undefined && !reply.unsent) doubt(chat)
    else store.catchUp(chat, turnsToMessages(turns))

    store.setContext(chat, latestContext(turns))
    const requests = turns.at(-1)?.permission_requests
    if (requests?.length) {
      shared.pendingPermissions.set(chat, { requests })
      store.setActivity(chat, 'waiting')
    } else if (!store.messages(chat).some(({ interrupted }) => interrupted)) shared.pendingPermissions.set(chat, undefined)
  }

  /** Lets a chat show what the service has: now, or once the reply that is being read is over. */
  async function syncWithHistory(chat: string): Promise<void> {
    doubt(chat)
    await reconnect(chat)
  }

  /** Goes on where a reply streams without a reader, and where something is in doubt. An attempt that waits needn't wait longer. */
  async function reconnect(chat: string): Promise<void> {
    if (isConnected()) return news.abort()
    const run = begin(chat)
    // A message on its way isn't stored yet.
    await shared.sending.get(chat)
    await bringToEnd(run, AT_ONCE)
  }

  // ── Small help ───────────────────────────────────────────────────────

  function sceneOf(chat: string, reply: ChatMessage): ReplyScene {
    const question = () => questionOf(store.messages(chat), reply)
    return {
      question,
      noteTurn: (id) => {
        const known = reply.turnId ?? question()?.turnId
        const isOther = known !== undefined && known !== id
        noteTurn(store.messages(chat), reply, isOther ? undefined : id)
        if (!isOther) return
        // The service has answered another turn than was meant.
        reply.content = []
        doubt(chat)
      },
      now,
      say,
      setContext: (usage) => store.setContext(chat, usage),
      rename: (name) => store.renameChat(chat, name),
      paused: (requests, calls) => {
        shared.pendingPermissions.set(chat, { requests })
        shared.pausedCalls.set(chat, calls)
        store.setActivity(chat, 'waiting')
      },
      pausedCall: (id) => shared.pausedCalls.get(chat)?.find(({ tool_id }) => tool_id === id),
      inputArrived: (id) => inputsArrived(chat, [id]),
      doubt: () => doubt(chat),
      refused: () => void store.refreshAfterTurn(),
      completed: () => {
        void store.refreshAfterTurn()
        void clock.sleep(LIST_SETTLES).then(store.refreshAfterTurn)
        if (changesFolderFiles(reply)) dependencies.folderFilesChanged(chat).catch((error) => console.error('[useVeskStream] folder checkpoints:', error))
      },
    }
  }

  return { begin, end, abort, isConnected, doubt, read, bringToEnd, compare, syncWithHistory, reconnect }
}

/** It failed for no reason that shows by itself. */
function hasBroken(turn: ChatTurn): boolean {
  return turn.status === 'failed' && !turn.refusal && !turn.context_limited && !turn.balance_limited
}
