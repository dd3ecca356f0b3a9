import type { ChatMessage } from '~/utils/chat/records'
import * as buffer from '~/utils/chat/chat-buffer'
import { CHAT_BUFFER_LIMIT } from '~/utils/chat/constants'

/** The message buffers of the chats that were opened, by chat id. */
export function useChatBuffers() {
  const messages = ref<Record<string, buffer.ChatBuffer>>({})

  function init(id: string): buffer.ChatBuffer {
    return messages.value[id] ?? flush(id)
  }

  /** Starts the chat's buffer anew. */
  function flush(id: string): buffer.ChatBuffer {
    messages.value[id] = buffer.emptyBuffer()
    return messages.value[id]!
  }

  function drop(id: string) {
    delete messages.value[id]
  }

  /** The history of a chat that opens; later calls change nothing. */
  function fill(id: string, history: ChatMessage[]) {
    buffer.fillBuffer(init(id), history)
  }

  /** A history fresh from the service, for a chat that was open before: takes what was written elsewhere meanwhile. */
  function catchUp(id: string, history: ChatMessage[]) {
    buffer.addMissingTurns(init(id), history)
  }

  function push(id: string, message: ChatMessage) {
    buffer.pushMessage(init(id), message)
  }

  /** Older messages, as the user scrolls back. */
  function prepend(id: string, ...older: ChatMessage[]) {
    messages.value[id]?.messages.unshift(...older)
  }

  function trim(id: string, keep = CHAT_BUFFER_LIMIT): boolean {
    const known = messages.value[id]
    return known ? buffer.trimBuffer(known, keep) : false
  }

  /** The reply that streams now. */
  function assistantStream(id: string): ChatMessage | undefined {
    return buffer.streamingReply(init(id).messages)
  }

  function replaceRetryable(id: string) {
    buffer.replaceRetryable(init(id))
  }

  function clearRetryable(id: string) {
    for (const message of messages.value[id]?.messages ?? []) message.retryable = false
  }

  function removeExchange(id: string, message: ChatMessage): ChatMessage | undefined {
    const known = messages.value[id]
    return known && buffer.removeExchange(known, message)
  }

  function dropBlocked(id: string) {
    const known = messages.value[id]
    if (known) buffer.dropBlocked(known)
  }

  return {
    messages, init, flush, drop, fill, catchUp, push, prepend, trim,
    assistantStream, replaceRetryable, clearRetryable, removeExchange, dropBlocked,
  }
}
