import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { messageText, replaceContent, settleReply } from '~/utils/chat/reply'
import { isTurnRunning, turnsToMessages } from '~/utils/chat/turns'
import { isChatEventText } from '~/utils/chat/chat-event'

/** What was put after a reply's own words to tell why it ended. */
const ENDING = / \[[^\]]*\]$/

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
  return unshown.findLast((turn) => turn.id === question?.turnId || asks(turn, question))
    // A reply that has begun has its turn, also where the service keeps the question in other words.
    ?? (reply.streaming && reply.content.length ? unshown.at(-1) : undefined)
}

/** Tells every reply its turn, from the newest on, so that none of them counts as missing later. */
export function identifyReplies(messages: ChatMessage[], turns: ChatTurn[]): Map<ChatMessage, ChatTurn> {
  const found = new Map<ChatMessage, ChatTurn>()
  for (const reply of messages.filter(({ role }) => role === 'assistant').reverse()) {
    const turn = turnOfReply(messages, reply, turns)
    if (!turn) continue
    found.set(reply, turn)
    noteTurn(messages, reply, turn.id)
  }
  return found
}

/** A question and its reply belong to one turn. */
export function noteTurn(messages: ChatMessage[], reply: ChatMessage, id: number): void {
  reply.turnId ??= id
  const question = questionOf(messages, reply)
  if (question) question.turnId ??= id
}

/** Gives a reply what the service has stored of it. A turn that still runs leaves it streaming. */
export function takeStoredReply(messages: ChatMessage[], reply: ChatMessage, turn: ChatTurn, now: string): void {
  const stored = turnsToMessages([turn]).at(-1)!
  const interrupted = Boolean(turn.permission_requests?.length)
  const isWhole = interrupted || (turn.status === 'completed' && stored.content.length > 0)
  // Of a turn that was cut the service may have stored less than has already been read here.
  if (isWhole || messageText(stored).length >= messageText(reply).replace(ENDING, '').length) replaceContent(reply.content, stored.content)
  if (isStillRunning(turn)) Object.assign(reply, { streaming: true, time: undefined })
  else settleReply(reply, stored.time ?? now)

  const { contextLimited, balanceLimited, refusal, rateable, feedback } = stored
  Object.assign(reply, { contextLimited, balanceLimited, refusal, rateable, feedback, interrupted, variant: 'primary', limit: undefined })
  reply.retryable = !interrupted && stored.retryable
  reply.continuable = !interrupted && stored.continuable
  reply.traceId = stored.traceId ?? reply.traceId
  reply.chatEvent = stored.chatEvent ?? reply.chatEvent
  noteTurn(messages, reply, turn.id)
}

/** A turn that waits for a permission has stopped, whatever its status says. */
export function isStillRunning(turn: ChatTurn): boolean {
  return isTurnRunning(turn) && !turn.permission_requests?.length
}

/** Whether a finished reply shows something else than the service has. */
export function differsFromStored(reply: ChatMessage, turn: ChatTurn): boolean {
  if (isStillRunning(turn) || Boolean(reply.interrupted) !== Boolean(turn.permission_requests?.length)) return true
  if (turn.status !== 'completed') return false
  const stored = turnsToMessages([turn]).at(-1)!
  return reply.variant !== 'primary' || Boolean(reply.retryable) !== Boolean(stored.retryable) || messageText(stored, '') !== messageText(reply, '')
}

/** Whether a turn was opened by this question; spaces don't count, and a compaction has none. */
export function asks(turn: Pick<ChatTurn, 'input' | 'is_input_hidden'>, question: ChatMessage | undefined): boolean {
  if (!turn.input) return true
  const texts = turn.is_input_hidden ? [] : turn.input.flatMap(({ type, text }) => type === 'text' && !isChatEventText(String(text)) ? [String(text)] : [])
  return withoutSpaces(texts.join('')) === withoutSpaces(question ? messageText(question) : '')
}

function withoutSpaces(text: string): string {
  return text.normalize().replace(/\s+/g, '')
}
