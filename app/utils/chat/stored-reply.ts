import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { appendText, messageText, ownText, reopenReply, replaceContent, settleReply } from '~/utils/chat/reply'
import { isTurnRunning, turnsToMessages } from '~/utils/chat/turns'
import { isChatEventText } from '~/utils/chat/chat-event'

/** The question that a reply answers. */
export function questionOf(messages: ChatMessage[], reply: ChatMessage): ChatMessage | undefined {
  const before = messages[messages.indexOf(reply) - 1]
  return before?.role === 'user' ? before : undefined
}

/**
 * The stored turn that belongs to a reply. A reply that was just sent doesn't know its turn yet: then it is the newest
 * one with the same question that no other reply shows.
 */
export function turnOfReply(messages: ChatMessage[], reply: ChatMessage, turns: ChatTurn[]): ChatTurn | undefined {
  if (reply.turnId !== undefined) return turns.find(({ id }) => id === reply.turnId)
  const place = messages.indexOf(reply)
  const question = questionOf(messages, reply)
  const shown = messages.flatMap((message, index) => message.role === 'assistant' && message.turnId !== undefined ? [{ id: message.turnId, index }] : [])
  const after = Math.max(0, ...shown.filter(({ index }) => index < place).map(({ id }) => id))
  const before = Math.min(Infinity, ...shown.filter(({ index }) => index > place).map(({ id }) => id))
  const unshown = turns.filter(({ id }) => id > after && id < before)
  const own = unshown.filter((turn) => turn.id === question?.turnId || asks(turn, question))
  // A reply that has begun has its turn, also where the service keeps the question in other words.
  return hasBegun(reply) ? own[0] ?? (reply.streaming ? unshown.at(-1) : undefined) : own.at(-1)
}

function hasBegun({ variant, content }: ChatMessage): boolean {
  return variant === 'primary' && content.length > 0
}

/**
 * Tells every reply its turn, so that none of them counts as missing later. Where several have the same question, those
 * that have begun surely have one; of the others the newest may, and one that was never sent comes last.
 */
export function identifyReplies(messages: ChatMessage[], turns: ChatTurn[]): Map<ChatMessage, ChatTurn> {
  const found = new Map<ChatMessage, ChatTurn>()
  const replies = messages.filter(({ role }) => role === 'assistant')
  const others = replies.filter((reply) => !hasBegun(reply)).reverse()
  for (const reply of [...replies.filter(hasBegun), ...others.filter(({ unsent }) => !unsent), ...others.filter(({ unsent }) => unsent)]) {
    const turn = turnOfReply(messages, reply, turns)
    if (!turn) continue
    found.set(reply, turn)
    noteTurn(messages, reply, turn.id)
  }
  return found
}

/** A question and its reply belong to one turn. */
export function noteTurn(messages: ChatMessage[], reply: ChatMessage, id: number | undefined): void {
  reply.turnId = id
  reply.unsent = undefined
  const question = questionOf(messages, reply)
  if (question) question.turnId = id
}

/** Lets a reply show what the service has stored of it. Where the turn still runs, its stream brings the words. */
export function takeStoredReply(reply: ChatMessage, turn: ChatTurn, now: string): void {
  if (isTurnRunning(turn)) {
    if (!reply.streaming) reopenReply(reply)
    return
  }
  const stored = turnsToMessages([turn]).at(-1)!
  if (saysTheSame(reply, stored) || isCard(reply, stored, turn)) return

  const { contextLimited, balanceLimited, refusal, rateable, feedback, interrupted = false } = stored
  // Of a turn that was cut the service may have stored less than has already been read here.
  const isShorter = ownText(reply) !== messageText(stored) && ownText(reply).startsWith(messageText(stored))
  if (isWhole(turn) || !isShorter) {
    reply.ending = isWhole(turn) ? undefined : endingOf(reply)
    if (reply.ending) appendText(stored.content, reply.ending)
    replaceContent(reply.content, stored.content)
  }
  settleReply(reply, stored.time ?? now)
  Object.assign(reply, { contextLimited, balanceLimited, refusal, rateable, feedback, interrupted, variant: 'primary', limit: undefined })
  reply.retryable = !interrupted && stored.retryable
  reply.continuable = !interrupted && stored.continuable
  reply.traceId = stored.traceId ?? reply.traceId
  reply.chatEvent = stored.chatEvent ?? reply.chatEvent
}

/** All that the reply has to say so far is stored. */
function isWhole(turn: ChatTurn): boolean {
  return Boolean(turn.permission_requests?.length) || (turn.status === 'completed' && Boolean(turn.output?.length))
}

/** A refusal that asks something of the user, or all there is to say, stays until there is an answer. */
function isCard(reply: ChatMessage, stored: ChatMessage, turn: ChatTurn): boolean {
  const asksUser = reply.variant === 'auth' || reply.variant === 'subscribe' || Boolean(reply.limit)
  return !isWhole(turn) && (asksUser || (reply.variant === 'danger' && !stored.content.length))
}

/** Why the reply goes no further. A refusal stands in its place until its words are there. */
function endingOf(reply: ChatMessage): string | undefined {
  return reply.variant === 'danger' ? ` [${messageText(reply)}]` : reply.ending
}

/** A finished reply that says the same is left alone, so that it doesn't render again. */
function saysTheSame(reply: ChatMessage, stored: ChatMessage): boolean {
  return !reply.streaming && reply.variant === 'primary'
    && Boolean(reply.interrupted) === Boolean(stored.interrupted) && Boolean(reply.retryable) === Boolean(stored.retryable)
    && ownText(reply) === messageText(stored) && reply.content.length === stored.content.length
}

/** Whether a turn was opened by this question; spaces don't count, and a compaction has none. */
export function asks(turn: Pick<ChatTurn, 'input' | 'is_input_hidden'>, question: ChatMessage | undefined): boolean {
  return !turn.input || askedWords(turn) === withoutSpaces(question ? messageText(question) : '')
}

/** Whether a text has reached the service: as the turn's question, or added on the way. */
export function holdsText(turn: ChatTurn, text: string): boolean {
  const added = [turn.output, turn.partial_output].flatMap((items) => items ?? []).map(({ user_input: input }) => (input as { text?: string } | undefined)?.text)
  return [askedWords(turn), ...added.map((words) => withoutSpaces(words ?? ''))].includes(withoutSpaces(text))
}

function askedWords({ input, is_input_hidden: isHidden }: Pick<ChatTurn, 'input' | 'is_input_hidden'>): string {
  const texts = isHidden ? [] : (input ?? []).flatMap(({ type, text }) => type === 'text' && !isChatEventText(String(text)) ? [String(text)] : [])
  return withoutSpaces(texts.join(''))
}

function withoutSpaces(text: string): string {
  return text.normalize().replace(/\s+/g, '')
}
