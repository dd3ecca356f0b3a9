/*
 * Receives the outcome of a browser sign-in at a one-time address on this computer. beginOAuth
 * opens a server and returns its redirect; a request for the right path gets a page, and once that
 * response closes, the result read from its query goes to the caller. The variable pending holds
 * the one current wait, which a result, a timeout, a cancel or a new start clears. So the callback
 * runs at most once, and never after a cancel.
 */
import { randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface OAuthResult { access_token?: string; sign_in_link?: string; error?: string }

interface SignIn { server: Server; timer: NodeJS.Timeout }

const WAIT_MS = 5 * 60 * 1000
const PROVIDERS = new Map([['vk', 'VK ID'], ['yandex', 'Яндекс ID']])

let pending: SignIn | undefined

/** Waits on this computer's own address for the browser to come back from a sign-in. A new wait ends the one before. */
export async function beginOAuth(onResult: (result: OAuthResult) => void): Promise<{ redirect: string }> {
  cancelOAuth()
  // 16 random bytes make 32 hex digits, so no other page or program can guess the path and end the
  // wait.
  const path = `/auth/${randomBytes(16).toString('hex')}`
  const finish = (result: OAuthResult) => {
    // A late response or timer of a wait that is over stops here. The wait is cleared before the
    // callback, which may therefore begin a new one.
    if (pending !== signIn) return
    cancelOAuth()
    onResult(result)
  }
  const server = createServer((request, response) => {
    const address = URL.parse(request.url ?? '', 'http://127.0.0.1')
    if (address?.pathname !== path) {
      response.writeHead(404, { Connection: 'close' }).end()
      return
    }
    const result = resultFrom(address.searchParams)
    sendPage(response, result.error === undefined, () => finish(result))
  })
  const signIn: SignIn = { server, timer: setTimeout(() => finish({ error: 'Время ожидания входа истекло' }), WAIT_MS) }
  pending = signIn
  await listen(server).catch((error: Error) => {
    // A newer start may own pending by now, and its wait must go on.
    if (pending === signIn) cancelOAuth()
    throw new Error(`Не удалось открыть порт: ${error.message}`)
  })
  return { redirect: `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}` }
}

/** Ends the wait without a word. */
export function cancelOAuth(): void {
  if (!pending) return
  clearTimeout(pending.timer)
  // Stops new connections only; a response under way can still finish.
  pending.server.close()
  pending = undefined
}

export function resultFrom(query: URLSearchParams): OAuthResult {
  const token = query.get('access_token')
  const link = query.get('sign_in_link')
  if (token || link) return { ...(token && { access_token: token }), ...(link && { sign_in_link: link }) }
  const provider = query.get('auth_error')
  if (provider) return { error: `${PROVIDERS.get(provider) ?? 'Соцсеть'} ответил с ошибкой. Попробуйте ещё раз.` }
  // An empty error text falls back too, which ?? would let through.
  return { error: query.get('error') || 'Сервер не вернул токен' }
}

function listen(server: Server): Promise<void> {
  return new Promise((resolve, reject) => {
    // Stays attached after the start: a later error without a listener would be thrown, while
    // rejecting a settled promise does nothing.
    server.on('error', reject)
    // A cancel or a new start while the port is still opening ends up here; on a later close the
    // reject has no effect.
    server.once('close', () => reject(new Error('вход начат заново')))
    // Port 0 lets the system choose a free one, and the loopback address keeps other computers
    // out.
    server.listen(0, '127.0.0.1', resolve)
  })
}

function sendPage(response: ServerResponse, isSuccess: boolean, onSent: () => void): void {
  const page = isSuccess
    ? resultPage('Готово', 'Можно закрыть эту вкладку и вернуться в Vesk Ai.')
    : resultPage('Не получилось', 'Вернитесь в Vesk Ai и попробуйте ещё раз.')
  // Close also comes when the browser drops the connection early, so the result isn't lost with
  // the page.
  response.once('close', onSent)
  // A connection kept alive would hold the server open after its close.
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store', Connection: 'close' }).end(page)
}

function resultPage(heading: string, text: string): string {
  return `<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${heading} — Vesk Ai</title>
<style>
  :root { color-scheme: light dark }
  body { display: grid; place-content: center; min-height: 100vh; margin: 0; padding: 24px; box-sizing: border-box; text-align: center; font: 16px/1.5 system-ui, sans-serif; background: light-dark(#faf9f5, #171717); color: light-dark(#222, #eee) }
  h1 { margin: 0 0 8px; font-size: 24px }
  p { margin: 0; opacity: .75 }
</style>
<h1>${heading}</h1>
<p>${text}</p>
</html>
`
}
