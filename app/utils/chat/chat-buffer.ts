import type { ChatMessage } from '~/utils/chat/records'
import { CHAT_BUFFER_LIMIT } from '~/utils/chat/constants'
import { newReply } from '~/utils/chat/reply'

/** The messages of one open chat, oldest first. */
export interface ChatBuffer {
  /** Holds the chat's recent history and isn't filled again. */
  wasFilled: boolean
  messages: ChatMessage[]
}

export function emptyBuffer(): ChatBuffer {
  return { wasFilled: false, messages: [] }
}

/** Takes a chat's history once. A reply that already streams stays last. */
export function fillBuffer(buffer: ChatBuffer, history: ChatMessage[]): void {
  if (buffer.wasFilled) return
  buffer.wasFilled = true
  const streaming = streamingReply(buffer.messages)
  if (streaming) buffer.messages = [...history.slice(1 - CHAT_BUFFER_LIMIT), streaming]
  else if (!buffer.messages.length) buffer.messages = history.slice(-CHAT_BUFFER_LIMIT)
}

/** Takes from a fresh history the turns that were made elsewhere since the buffer was filled, each in its place. */
export function addMissingTurns(buffer: ChatBuffer, history: ChatMessage[]): void {
  const { messages } = buffer
  const known = new Set(messages.map(turnOf).filter(Boolean))
  const isGap = known.size > 0 && history.length > 0 && !history.some((message) => known.has(turnOf(message)))
  if (isGap) {
    const unsent = messages.filter((message, index) => message.unsent ?? messages[index + 1]?.unsent)
    buffer.messages = [...history.slice(-CHAT_BUFFER_LIMIT), ...unsent]
    return
  }
  // A full buffer has let its oldest turns go on purpose.
  const first = messages.length < CHAT_BUFFER_LIMIT ? 0 : Math.min(...known)
  for (const message of history) {
    const turn = turnOf(message)
    if (known.has(turn) || turn < first) continue
    const before = messages.findLastIndex((other) => turnOf(other) !== 0 && turnOf(other) <= turn)
    messages.splice(before + 1, 0, message)
  }
}

export function pushMessage(buffer: ChatBuffer, message: ChatMessage): void {
  if (buffer.messages.length === CHAT_BUFFER_LIMIT) {
    buffer.messages.shift()
    buffer.wasFilled = true
  }
  buffer.messages.push(message)
}

/** Cuts old messages, whole exchanges only; says whether it cut any. */
export function trimBuffer(buffer: ChatBuffer, keep: number): boolean {
  const { messages } = buffer
  if (messages.length <= keep) return false
  const cut = messages.findIndex((message, index) => index >= messages.length - keep && message.role === 'user')
  if (cut <= 0 || messages.slice(0, cut).some((message) => message.streaming)) return false
  buffer.messages = messages.slice(cut)
  buffer.wasFilled = true
  return true
}

export function streamingReply(messages: ChatMessage[]): ChatMessage | undefined {
  return messages.findLast((message) => message.role === 'assistant' && message.streaming)
}

/** The last reply that can be tried again gives way to an empty one that streams, and inherits what was never sent. */
export function replaceRetryable({ messages }: ChatBuffer): void {
  const index = messages.findLastIndex((message) => message.retryable)
  const unsent = messages[index]?.unsent
  if (index >= 0) messages[index] = newReply({ ...(unsent && { unsent }) })
}

/** Removes a message and the question before it, and gives that question back. */
export function removeExchange({ messages }: ChatBuffer, message: ChatMessage): ChatMessage | undefined {
  const index = messages.indexOf(message)
  if (index < 0) return undefined
  const question = messages[index - 1]?.role === 'user' ? messages[index - 1] : undefined
  messages.splice(question ? index - 1 : index, question ? 2 : 1)
  return question
}

/** Removes the cards that block further questions, each with its question when that was never stored. */
export function dropBlocked(buffer: ChatBuffer): void {
  const { messages } = buffer
  const goes = (index: number) => isBlocking(messages[index])
    || (messages[index]?.role === 'user' && !messages[index].id && isBlocking(messages[index + 1]))
  const kept = messages.filter((_, index) => !goes(index))
  if (kept.length < messages.length) buffer.messages = kept
}

function isBlocking(message: ChatMessage | undefined): boolean {
  if (message?.role !== 'assistant' || message.streaming) return false
  return message.variant === 'auth' || message.variant === 'subscribe' || Boolean(message.limit)
}

/** A turn's question has twice its id, the reply one more; 0 for what the service doesn't know yet. */
function turnOf(message: ChatMessage): number {
  return message.turnId ?? Math.floor(message.id / 2)
}
