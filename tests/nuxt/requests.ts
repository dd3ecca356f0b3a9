import { vi } from 'vitest'

export interface AskedRequest { method?: string; baseURL?: string; query?: Record<string, unknown>; body?: unknown; headers?: Record<string, string> }

type Answer = unknown | ((request: AskedRequest) => unknown)

/**
 * Answers `$fetch` by method and path, for example `{ 'GET /chats': { data: [] } }`, and tells what was asked.
 * What isn't named fails with 404; a function may wait or throw.
 */
export function answerRequests(answers: Record<string, Answer>) {
  const asked: string[] = []
  vi.stubGlobal('$fetch', async (path: string, request: AskedRequest = {}) => {
    const name = `${request.method ?? 'GET'} ${path}`
    asked.push(name)
    if (!(name in answers)) throw Object.assign(new Error(name), { statusCode: 404 })
    const answer = answers[name]
    return structuredClone(typeof answer === 'function' ? await answer(request) : answer)
  })
  return asked
}
