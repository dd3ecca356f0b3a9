import type { ChatContextUsage, ChatMessage, ChatTurn, PermissionRequest, QueuedInput, ToolUsingPart } from '~/utils/chat/records'
import type { Clock } from '~/utils/chat/stream/clock'
import type { Account, SendFailure } from '~/utils/chat/stream/send-failure'
import type { ChatActivity } from '~/utils/chat/constants'
import type { Translate } from '~/utils/kit/translate'

/** All that the engine needs of the world, handed in: it runs and is tested without a browser. */
export interface StreamDependencies {
  service: ChatService
  store: ChatStore
  shared: SharedChatState
  clock: Clock
  /** From 0 up to 1. */
  random: () => number
  account: () => Account
  translate?: Translate
  /** The service didn't take a message because it is in trouble or being updated. */
  serviceAway: (chat: string, failure: SendFailure, question: string) => void
  /** The assistant changed files in a connected folder. */
  folderFilesChanged: (chat: string) => Promise<void>
}

/** The chat service. A network failure reaches the caller; any answer is an answer. */
export interface ChatService {
  /** `path` is the last piece of the address: `messages`, `resume`, `stop`, `inject`, `inject/withdraw`. */
  post: (chat: string, path: string, body?: unknown, signal?: AbortSignal) => Promise<Response>
  /** The stream of a running reply. */
  stream: (chat: string, signal: AbortSignal) => Promise<Response>
  /** The latest stored turns, newest last. */
  turns: (chat: string, signal?: AbortSignal) => Promise<ChatTurn[]>
}

export interface ChatStore {
  messages: (chat: string) => ChatMessage[]
  assistantStream: (chat: string) => ChatMessage | undefined
  push: (chat: string, message: ChatMessage) => void
  /** Puts in the turns that were made elsewhere. */
  catchUp: (chat: string, history: ChatMessage[]) => void
  renameChat: (chat: string, name: string) => void
  setActivity: (chat: string, activity: ChatActivity | null) => void
  setContext: (chat: string, usage: ChatContextUsage | null | undefined) => void
  refreshAfterTurn: () => Promise<unknown>
}

/** One value for each chat; setting `undefined` forgets it. */
export interface ChatTable<T> {
  get: (chat: string) => T | undefined
  set: (chat: string, value: T | undefined) => unknown
}

/** What all open views of a chat share as long as the page lives. */
export interface SharedChatState {
  pendingPermissions: ChatTable<PendingPermissions>
  stopping: ChatTable<true>
  queuedInputs: ChatTable<QueuedInput[]>
  /** Messages on their way, until the service answers; and the same of texts that are added to a reply. */
  sending: ChatTable<Promise<unknown>>
  adding: ChatTable<Promise<unknown>>
  /** Who reads a chat's reply just now. */
  readers: ChatTable<AbortController>
  /** Calls that wait for a permission: their end tells only their id. */
  pausedCalls: ChatTable<ToolUsingPart[]>
  /** Chats that may show something else than the service has. Each doubt is a value of its own, and lasts until a history has been read that was asked for later. */
  doubted: ChatTable<symbol>
}

export interface PendingPermissions { requests: PermissionRequest[] }
