/*
 * Goes through sign-in waits with real requests to the local server: how a query becomes a result,
 * which address ends a wait, what a second start does to the first, and how time runs out. The
 * module holds one wait at a time, so whatever a test leaves is cancelled after it.
 */
import { connect } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { beginOAuth, cancelOAuth, resultFrom } from './loopback-sign-in.ts'

afterEach(() => {
  cancelOAuth()
  vi.useRealTimers()
})

// A token wins over an error beside it, and an empty one counts as missing. The name constructor
// must not find an inherited property.
test.each([
  ['access_token=T&auth_error=vk', { access_token: 'T' }],
  ['access_token=&sign_in_link=L', { sign_in_link: 'L' }],
  ['auth_error=yandex', { error: 'Яндекс ID ответил с ошибкой. Попробуйте ещё раз.' }],
  ['auth_error=constructor&error=x', { error: 'Соцсеть ответил с ошибкой. Попробуйте ещё раз.' }],
  ['error=Отказано', { error: 'Отказано' }],
  ['', { error: 'Сервер не вернул токен' }],
])('%s means %j', (query, result) => {
  expect(resultFrom(new URLSearchParams(query))).toEqual(result)
})

test('only the one-time path ends the wait, and only once', async () => {
  const results: unknown[] = []
  const { redirect } = await beginOAuth((result) => results.push(result))
  const { origin, port } = new URL(redirect)
  expect(redirect).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/auth\/[0-9a-f]{32}$/)

  expect((await fetch(`${origin}/auth/x?access_token=T`)).status).toBe(404)
  // This doesn't parse even against a base address, so URL.parse gives null, and the server must
  // still answer.
  expect(await askRaw(Number(port), '//')).toContain('404')
  expect(results).toEqual([])

  const answer = await fetch(`${redirect}?access_token=T`)
  expect([answer.status, answer.headers.get('cache-control')]).toEqual([200, 'no-store'])
  expect(await answer.text()).toContain('<title>Готово — Vesk Ai</title>')
  // The result follows the close of the response, which may come after the client has read the
  // page.
  await vi.waitFor(() => expect(results).toEqual([{ access_token: 'T' }]))
  await expect(fetch(redirect)).rejects.toThrow()
})

test('a new start silences the one before', async () => {
  const first = vi.fn()
  const { redirect } = await beginOAuth(first)
  const second = vi.fn()
  await beginOAuth(second)
  await expect(fetch(`${redirect}?access_token=T`)).rejects.toThrow()
  expect([first, second].map((result) => result.mock.calls.length)).toEqual([0, 0])
})

test('nobody comes back for five minutes', async () => {
  // Only these timers are faked, so the server's own work goes on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onResult = vi.fn()
  await beginOAuth(onResult)
  // Five minutes are 300,000 ms: one short of that, nothing may happen yet.
  vi.advanceTimersByTime(299_999)
  expect(onResult).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onResult).toHaveBeenCalledExactlyOnceWith({ error: 'Время ожидания входа истекло' })
})

/** Sends an address that no browser would. */
function askRaw(port: number, path: string): Promise<string> {
  return new Promise((resolve, reject) => {
    let answer = ''
    connect(port, '127.0.0.1').on('data', (data) => { answer += data }).on('end', () => resolve(answer)).on('error', reject)
      .write(`GET ${path} HTTP/1.1\r\nHost: x\r\n\r\n`)
  })
}
