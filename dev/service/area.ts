import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'
import type { WebSocket } from 'ws'
import type { Service } from './index.ts'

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

export class Answer {
  status: number
  body: unknown
  headers: Record<string, string>

  constructor(status: number, body?: unknown, headers: Record<string, string> = {}) {
    this.status = status
    this.body = body
    this.headers = headers
  }
}

export type WriteResponse = (response: ServerResponse) => void | Promise<void>

export function answer(status: number, body?: unknown, headers?: Record<string, string>): Answer {
  return new Answer(status, body, headers)
}

/** Throw it: the call ends with this status. */
export class Refusal extends Error {
  status: number
  body: Record<string, unknown>

  constructor(status: number, body: Record<string, unknown>) {
    super(String(body.message ?? status))
    this.status = status
    this.body = body
  }
}

export function refuse(status: number, message: string, more: Record<string, unknown> = {}): never {
  throw new Refusal(status, { message, ...more })
}

export function found<T>(thing: T | undefined | null, message = 'Не найдено'): T {
  return thing ?? refuse(404, message)
}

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
