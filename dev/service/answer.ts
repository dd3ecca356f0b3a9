/**
 * Gives a call two ways to end: an Answer is returned with its status, body and headers, while a
 * Refusal is thrown and so ends the handler from any depth.
 */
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

/**
 * Only null and undefined are refused; 0, false and an empty text pass through as found.
 */
export function found<T>(thing: T | undefined | null, message = 'Не найдено'): T {
  return thing ?? refuse(404, message)
}
