/*
 * Checks the device link against a scripted service: a test lists the answers in order and
 * compares the outcome or the recorded requests. Fake timers start at zero and are run to the end
 * at once, so minutes of polling take no time and the request times are exact numbers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { linkDevice, pollToken, type Fetch } from './auth.ts'

const target = { backUrl: 'https://back/', apiUrl: 'https://api/api/user', bridgeUrl: 'wss://bridge', domain: 'vesk.test' }
/**
 * Without `interval` and `expiresIn`, the defaults of 5 and 600 seconds apply.
 */
const code = { deviceCode: 'dc', userCode: 'uc' }
/**
 * The id is a number here and has to come out as the string '7'.
 */
const token = { deviceToken: 't', deviceId: 7 }

type Answer = [status: number, body?: unknown] | 'no network'

/** Answers in turn, the last one again and again, and remembers the requests with their times. */
function service(...answers: Answer[]) {
  const requests: { path: string; at: number; authorization?: string; domain?: string; body: unknown }[] = []
  const fetch: Fetch = async (url, init) => {
    const headers = init.headers as Record<string, string>
    requests.push({ path: url, at: Date.now(), authorization: headers.authorization, domain: headers['x-vesk-domain'], body: JSON.parse(String(init.body)) })
    const answer = answers.length > 1 ? answers.shift()! : answers[0]!
    if (answer === 'no network') throw new TypeError('fetch failed')
    const [status, body] = answer
    // A string goes out as it is, so that a case can send something that isn't JSON; a missing
    // body becomes an empty object.
    return new Response(typeof body === 'string' ? body : JSON.stringify(body ?? {}), { status })
  }
  return { fetch, requests }
}

/** The outcome, with all waits passed at once. */
async function settle<T>(promise: Promise<T>): Promise<T | string> {
  // The catch is attached before the timers run. Otherwise a failure during the run would count as
  // an unhandled rejection.
  const outcome = promise.catch((error: Error) => error.message)
  await vi.runAllTimersAsync()
  return outcome
}

const link = ({ fetch }: { fetch: Fetch }) => settle(linkDevice(fetch, target, 'user token', 'Ноутбук', 'linux-x64'))

beforeEach(() => { vi.useFakeTimers({ now: 0 }) })
afterEach(() => { vi.useRealTimers() })

test('the code is asked for, confirmed with the user token only, and exchanged for a device token', async () => {
  // The 428 means "not confirmed yet": the first poll goes out at once, the second after the
  // default 5 seconds. The body 'ok' isn't JSON, which does no harm, as a successful confirmation
  // isn't read.
  const answers = service([200, code], [200, 'ok'], [428], [200, token])
  expect(await link(answers)).toEqual({ deviceToken: 't', deviceId: '7' })
  // `toEqual` passes over undefined fields, so the three entries without `authorization` state
  // that no token was sent with them.
  expect(answers.requests).toEqual([
    { path: 'https://back/api/user/devices/code', at: 0, domain: 'vesk.test', body: { name: 'Ноутбук', platform: 'linux-x64' } },
    { path: 'https://api/api/user/devices/confirm', at: 0, domain: 'vesk.test', authorization: 'Bearer user token', body: { user_code: 'uc', name: 'Ноутбук' } },
    { path: 'https://back/api/user/devices/token', at: 0, domain: 'vesk.test', body: { deviceCode: 'dc' } },
    { path: 'https://back/api/user/devices/token', at: 5000, domain: 'vesk.test', body: { deviceCode: 'dc' } },
  ])
})

// The case's name is the expected message. A lost network fails the first request at once, but
// during polling it only means another try: in the last case it repeats until the 600 seconds are
// over, and the code is reported as expired.
test.each<[string, Answer[]]>([
  ['Не удалось связаться с сервером', ['no network']],
  ['Не удалось получить код привязки: HTTP 500', [[500]]],
  ['Некорректный ответ сервера на запрос кода', [[200, '<html>']]],
  ['Сессия истекла — войдите в приложение заново', [[200, code], [401]]],
  ['Код привязки не найден или истёк', [[200, code], [404]]],
  ['Слишком много устройств', [[200, code], [422, { message: 'Слишком много устройств' }]]],
  ['Не удалось подтвердить устройство: HTTP 422', [[200, code], [422, '<html>']]],
  ['Некорректный ответ сервера на запрос токена', [[200, code], [200], [200, { deviceToken: 't', deviceId: null }]]],
  ['Привязка отклонена: Отозвано', [[200, code], [200], [400, { error: { message: 'Отозвано' } }]]],
  ['Привязка отклонена: HTTP 400', [[200, code], [200], [400]]],
  ['Код привязки истёк, попробуйте ещё раз', [[200, code], [200], 'no network']],
])('%s', async (message, answers) => {
  expect(await link(service(...answers))).toBe(message)
})

// The first 429 turns 5 seconds into 10 and the second into 20, giving polls at 0, 10 and 30. The
// 428 leaves the wait at 20, so the last poll is at 50. In the other case, half a second is raised
// to one.
test.each<[string, number, Answer[], number[]]>([
  ['every 429 doubles the wait', 5, [[429], [429], [428], [200, token]], [0, 10_000, 30_000, 50_000]],
  ['a wait is never under a second', 0.5, [[428], [200, token]], [0, 1000]],
])('%s', async (_, interval, answers, times) => {
  const { fetch, requests } = service(...answers)
  await settle(pollToken(fetch, target, { ...code, interval, expiresIn: 600 }))
  expect(requests.map(({ at }) => at)).toEqual(times)
})
