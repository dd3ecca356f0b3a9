/** The service's addresses that a device link needs. */
export interface LinkTarget { backUrl: string; apiUrl: string; bridgeUrl: string; domain: string }
/**
 * `interval` and `expiresIn` are in seconds.
 */
export interface DeviceCode { deviceCode: string; userCode: string; interval: number; expiresIn: number }
export interface LinkedDevice { deviceToken: string; deviceId: string }
export type Fetch = (url: string, init: RequestInit) => Promise<Response>

/**
 * Limits a single request, not the whole link, which may go on polling for minutes.
 */
const REQUEST_TIMEOUT_MS = 20_000

/**
 * Links this computer to the user's account. The user never sees the code:
 * it is confirmed at once with the token that the user signed in with.
 */
export async function linkDevice(fetch: Fetch, target: LinkTarget, userToken: string, name: string, platform: string): Promise<LinkedDevice> {
  // The order is fixed: confirming needs the user code from the first answer, and polling needs
  // the device code from it. A failure in either of the first two steps ends the link before any
  // polling.
  const code = await requestCode(fetch, target, name, platform)
  await confirmCode(fetch, target, userToken, code.userCode, name)
  return pollToken(fetch, target, code)
}

/**
 * Both codes must be non-empty strings. A missing, zero or non-numeric interval or lifetime falls
 * back to 5 or 600 seconds, since `Number(undefined)` is NaN and `||` passes over it.
 */
export async function requestCode(fetch: Fetch, target: LinkTarget, name: string, platform: string): Promise<DeviceCode> {
  const response = await post(fetch, address(target.backUrl, '/api/user/devices/code'), headers(target), { name, platform })
  if (!response.ok) throw new Error(`Не удалось получить код привязки: HTTP ${response.status}`)
  const { deviceCode, userCode, interval, expiresIn } = await readBody(response)
  if (!isFilled(deviceCode) || !isFilled(userCode)) throw new Error('Некорректный ответ сервера на запрос кода')
  return { deviceCode, userCode, interval: Number(interval) || 5, expiresIn: Number(expiresIn) || 600 }
}

/**
 * The only request that carries the user's token. It goes to `apiUrl`, to which just the short
 * path is added, unlike the requests to `backUrl`. For a refusal other than 401 and 404, the
 * service's own `message` is shown if it is a string.
 */
export async function confirmCode(fetch: Fetch, target: LinkTarget, userToken: string, userCode: string, name: string): Promise<void> {
  const response = await post(fetch, address(target.apiUrl, '/devices/confirm'), headers(target, userToken), { user_code: userCode, name })
  if (response.ok) return
  if (response.status === 401) throw new Error('Сессия истекла — войдите в приложение заново')
  if (response.status === 404) throw new Error('Код привязки не найден или истёк')
  const { message } = await readBody(response)
  throw new Error(typeof message === 'string' ? message : `Не удалось подтвердить устройство: HTTP ${response.status}`)
}

/**
 * Polls at once and then after each wait, until an answer settles the matter or the code runs out.
 * The deadline is checked before the wait, not after it: with 5 and 600 seconds and instant
 * answers, the poll begun at 595 still goes out at 600 and is the last.
 */
export async function pollToken(fetch: Fetch, target: LinkTarget, code: DeviceCode): Promise<LinkedDevice> {
  const deadline = Date.now() + code.expiresIn * 1000
  let wait = Math.max(1, code.interval) * 1000
  for (let attempt = 1; Date.now() < deadline; attempt++) {
    if (attempt > 1) await new Promise((resolve) => setTimeout(resolve, wait))
    // A request without an answer becomes undefined and is tried again, so a short network failure
    // doesn't end the link.
    const response = await post(fetch, address(target.backUrl, '/api/user/devices/token'), headers(target), { deviceCode: code.deviceCode }).catch(() => undefined)
    if (!response || response.status === 428) continue
    if (response.status === 429) {
      // The longer wait stays for all later polls: 5 seconds become 10, then 20, and a 428 doesn't
      // shorten it again.
      wait *= 2
      continue
    }
    // Any other status is final, a server error included.
    return readToken(response)
  }
  throw new Error('Код привязки истёк, попробуйте ещё раз')
}

/** Resolves to any answer; fails only when there is none. */
export async function post(fetch: Fetch, url: string, headers: Record<string, string>, body: object): Promise<Response> {
  try {
    // Running into the time limit rejects like a lost connection, so both end in the same message.
    return await fetch(url, { method: 'POST', headers, body: JSON.stringify(body), signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
  } catch {
    throw new Error('Не удалось связаться с сервером')
  }
}

/**
 * A refusal is explained by `error.message` here, not by a `message` at the top as in
 * `confirmCode`. The id may be a number, 0 included; null is refused first, because `String(null)`
 * would pass as the id 'null'.
 */
async function readToken(response: Response): Promise<LinkedDevice> {
  const { deviceToken, deviceId, error } = await readBody(response)
  if (!response.ok) {
    const reason = (error as { message?: unknown } | null | undefined)?.message
    throw new Error(`Привязка отклонена: ${typeof reason === 'string' ? reason : `HTTP ${response.status}`}`)
  }
  if (!isFilled(deviceToken) || deviceId == null) throw new Error('Некорректный ответ сервера на запрос токена')
  return { deviceToken, deviceId: String(deviceId) }
}

/**
 * Without a token, or with an empty one, the spread adds nothing and no `authorization` header is
 * sent.
 */
function headers({ domain }: LinkTarget, token?: string): Record<string, string> {
  return {
    accept: 'application/json',
    'content-type': 'application/json',
    'x-vesk-domain': domain,
    ...(token && { authorization: `Bearer ${token}` }),
  }
}

function address(base: string, path: string): string {
  return base.replace(/\/$/, '') + path
}

/** An answer without a JSON object counts as an empty one. */
async function readBody(response: Response): Promise<Record<string, unknown>> {
  const body: unknown = await response.json().catch(() => null)
  return typeof body === 'object' && body ? { ...body } : {}
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
