import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import type { WebSocket } from 'ws'
import type { Service } from './service.ts'

export { Answer, answer, found, refuse } from './answer.ts'

/** One area's share of the service: its answers by method and path, such as `'GET /chats/:id'`. */
export interface Area {
  /** Runs once when the service starts. */
  start?: (service: Service) => void
  /** REST answers for whoever is signed in. */
  user?: Routes
  /** REST answers at the same addresses that need no token. */
  open?: Routes
  /** REST answers under `/public`. */
  public?: Routes
  /** Answers of the chat service. */
  chat?: Routes
  /** Anything else at the service's address. */
  site?: Routes
  /** A WebSocket of its own; `refuse` gives the status that turns a caller away. */
  socket?: {
    path: string
    refuse?: (service: Service, request: IncomingMessage) => number | undefined
    accept: (service: Service, socket: WebSocket, request: IncomingMessage) => void
  }
}

export type Routes = Record<string, Handler>

/**
 * What a handler gives back is sent as JSON, nothing as 204, an `answer()` as it says,
 * and a function writes the response itself.
 */
export type Handler = (call: Call) => unknown

export interface Call {
  service: Service
  method: string
  /** The whole address path. */
  path: string
  /** The named pieces of the path: `:id` of `/chats/:id`. */
  params: Record<string, string>
  query: URLSearchParams
  headers: IncomingHttpHeaders
  bytes: Buffer
  /** The JSON body as the type that the handler expects; an empty record without one. */
  body: <T>() => T
  /** A file of a multipart form. */
  file: (field: string) => Promise<File | null>
  request: IncomingMessage
}

export type WriteResponse = (response: ServerResponse) => void | Promise<void>

/**
 * What an area remembers. It is made from its seed when it is first asked for, once in every started service:
 * `const groups = kept(() => [...])`, then `groups(service)`.
 */
export function kept<T>(seed: (service: Service) => T): (service: Service) => T {
  const key = Symbol('kept')
  return (service) => {
    if (!service.memory.has(key)) service.memory.set(key, seed(service))
    return service.memory.get(key) as T
  }
}
