/*
 * Turns the areas' route tables into one listener for HTTP requests. Past the preflight, a request
 * goes to a side by its path prefix and has its body read whole; then the controls say how to
 * disturb it, and only after that is a route looked up and run. A handler gives back a plain
 * value, an Answer or a function that writes the response itself. Cuts and stalls replace the
 * response's own write and end, so they must be in place before anything is sent.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { endpointsOf } from '../endpoints.ts'
import { signedIn } from './access.ts'
import { Answer, answer, Refusal, refuse } from './answer.ts'
import type { Area, Call, Handler, Routes, WriteResponse } from './area.ts'
import type { Asked, Interference } from './controls.ts'
import type { Service } from './service.ts'
import { siteFile } from './site.ts'

interface Route { method: string; pieces: string[]; needsToken: boolean; handler: Handler }

type Side = 'user' | 'public' | 'chat' | 'site'

const { host } = endpointsOf(0)
const USER = new URL(host.apiUrl).pathname
const CHAT = new URL(host.chatUrl).pathname
/** From the longest to the shortest, so that the first that fits is right. */
const BASES: [Side, string][] = [['public', `${USER}/public`], ['user', USER], ['chat', CHAT], ['site', '']]

/**
 * A custom header that the interface sends across origins has to stand here, or the browser stops
 * the call at the preflight.
 */
const ALLOWED_HEADERS = 'Accept, Accept-Language, Authorization, Content-Type, Range, X-Vesk-Domain, X-Vesk-Client, X-Vesk-Design, X-Vesk-Theme'
const EXPOSED_HEADERS = 'X-Trace-Id, Content-Disposition, Content-Length, Content-Range, Accept-Ranges'

/** Answers every HTTP call from the areas' routes, as the test's controls allow. */
export function createAnswering(service: Service, areas: Area[], meet: (asked: Asked) => Interference) {
  // The sort is stable: routes with equally many open pieces keep the order of their areas, and
  // the first that fits is taken.
  const routesOf = (side: (area: Area) => Route[]) => areas.flatMap(side).sort((a, b) => openPieces(a) - openPieces(b))
  const sides: Record<Side, Route[]> = {
    user: routesOf((area) => [...compile(area.open, false), ...compile(area.user, true)]),
    public: routesOf((area) => compile(area.public, false)),
    chat: routesOf((area) => compile(area.chat, true)),
    site: routesOf((area) => compile(area.site, false)),
  }

  return async (request: IncomingMessage, response: ServerResponse) => {
    allowOtherOrigins(request, response)
    if (request.method === 'OPTIONS') return void response.writeHead(204).end()

    const address = new URL(request.url ?? '/', 'http://service')
    // The slash added to both keeps a prefix from matching half a piece: /ab doesn't fall under
    // /a. The empty start of the last entry matches any path, so something is found.
    const [side, base] = BASES.find(([, start]) => `${address.pathname}/`.startsWith(`${start}/`))!
    const bytes = await readBody(request)
    const call = { service, method: request.method ?? 'GET', path: address.pathname, query: address.searchParams, headers: request.headers, bytes, request }
    const asked = { method: call.method, path: address.pathname.slice(base.length), query: Object.fromEntries(address.searchParams), headers: request.headers, body: parsed(bytes), at: Date.now() }
    const { drop, lose, reply, slow, delay, cut, stall, held } = meet(asked)

    if (drop) return void request.socket.destroy()
    if (cut !== undefined) endAfter(response, cut, () => response.socket?.destroy())
    if (stall !== undefined) endAfter(response, stall, () => {})
    if (slow) await wait(slow)
    // A reply set by the controls takes the handler's place, which then doesn't run. Slow waits
    // before this work, delay after it; with lose the work is done and its effects stay, yet the
    // caller gets a 504.
    const result = reply ?? await handle(sides[side], asked, call)
    if (lose) return void response.writeHead(504).end()
    if (delay) await wait(delay)
    held?.ready()
    await held?.released
    await send(response, result)
  }
}

async function handle(routes: Route[], asked: Asked, call: Omit<Call, 'params' | 'body' | 'file'>): Promise<unknown> {
  try {
    const pieces = asked.path.split('/')
    const route = routes.find((candidate) => candidate.method === asked.method && fits(candidate.pieces, pieces))
    if (!route) {
      // The two paths are equal only when no prefix was cut off, so this is for the site side.
      if (call.path === asked.path && call.method === 'GET') return await siteFile(call.path, call.service.endpoints.page, call.service.userToken)
      console.warn(`[service] nothing answers ${call.method} ${call.path}`)
      return refuse(404, 'Не найдено')
    }
    if (route.needsToken && !signedIn(call.service, call.headers)) return refuse(401, 'Войдите, чтобы продолжить')
    // For /chats/:id, a call to /chats/a%20b gives id the value "a b". Both paths were split at
    // their slashes, so one index serves both.
    const params = Object.fromEntries(route.pieces.flatMap((piece, index) => piece.startsWith(':') ? [[piece.slice(1), decodeURIComponent(pieces[index]!)]] : []))
    return await route.handler({ ...call, params, body: <T>() => (asked.body ?? {}) as T, file: (field) => fileOf(call, field) })
  } catch (error) {
    // A Refusal thrown anywhere in a handler becomes its own answer; other errors are logged and
    // give a plain 500.
    if (error instanceof Refusal) return answer(error.status, error.body)
    console.error(`[service] ${call.method} ${call.path}:`, error)
    return answer(500, { message: 'Внутренняя ошибка' })
  }
}

async function send(response: ServerResponse, result: unknown): Promise<void> {
  response.setHeader('X-Trace-Id', randomBytes(8).toString('hex'))
  if (typeof result === 'function') return (result as WriteResponse)(response)
  const { status, body, headers } = result instanceof Answer ? result : answer(result === undefined ? 204 : 200, result)
  if (body === undefined) return void response.writeHead(status, headers).end()
  const isRaw = typeof body === 'string' || body instanceof Uint8Array
  const type: Record<string, string> = isRaw ? {} : { 'Content-Type': 'application/json' }
  // The answer's own headers come last and win over the JSON type. Strings and bytes go out as
  // they are, with no type unless the answer names one.
  response.writeHead(status, { ...type, ...headers }).end(isRaw ? body : JSON.stringify(body))
}

/** The interface runs on an origin of its own, so the browser asks before it sends. */
function allowOtherOrigins(request: IncomingMessage, response: ServerResponse) {
  if (!request.headers.origin) return
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin)
  response.setHeader('Access-Control-Expose-Headers', EXPOSED_HEADERS)
  response.setHeader('Vary', 'Origin')
  if (request.method !== 'OPTIONS') return
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
  response.setHeader('Access-Control-Allow-Headers', ALLOWED_HEADERS)
  response.setHeader('Access-Control-Max-Age', '600')
  if (request.headers['access-control-request-private-network']) response.setHeader('Access-Control-Allow-Private-Network', 'true')
}

/** Lets exactly so many bytes of the body through; then comes the end. */
function endAfter(response: ServerResponse, count: number, end: () => void) {
  // Bytes still allowed; -1 means the limit was met. With count 10 and chunks of 6 and 8, the
  // first passes and leaves 4, of the second 4 pass, and then the end comes. A body shorter than
  // count ends as usual.
  let left = count
  const write = response.write.bind(response)
  const passOn = (chunk: unknown) => {
    if (left < 0) return false
    const bytes = Buffer.from(chunk as string | Uint8Array)
    if (bytes.length < left) {
      left -= bytes.length
      return write(bytes)
    }
    // With a count of 0 no byte of the body is written, so the headers are pushed out by hand and
    // the caller still sees an answer begin.
    response.flushHeaders()
    if (left > 0) write(bytes.subarray(0, left), end)
    else setImmediate(end)
    left = -1
    return false
  }
  response.write = passOn as typeof response.write
  const finish = response.end.bind(response)
  response.end = ((chunk?: unknown) => {
    if (chunk !== undefined) passOn(chunk)
    // Past the limit the real end isn't called: a cut destroys the socket, a stall leaves the
    // caller waiting.
    return left < 0 ? response : finish()
  }) as typeof response.end
}

function compile(routes: Routes | undefined, needsToken: boolean): Route[] {
  return Object.entries(routes ?? {}).map(([name, handler]) => {
    const [method, path] = name.split(' ')
    return { method: method!, pieces: path!.split('/'), needsToken, handler }
  })
}

/** `/chats/search` goes before `/chats/:id`, wherever the two stand. */
function openPieces({ pieces }: Route): number {
  return pieces.filter((piece) => piece.startsWith(':')).length
}

function fits(wanted: string[], pieces: string[]): boolean {
  // An open piece takes anything but an empty one: /chats/ doesn't fit /chats/:id.
  return pieces.length === wanted.length && wanted.every((piece, index) => piece.startsWith(':') ? pieces[index] !== '' : piece === pieces[index])
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = []
  for await (const piece of request) pieces.push(piece as Buffer)
  return Buffer.concat(pieces)
}

async function fileOf({ bytes, headers }: Pick<Call, 'bytes' | 'headers'>, field: string): Promise<File | null> {
  // Response does the multipart parsing; it needs the request's content type, as the boundary
  // stands in it.
  const form = await new Response(new Uint8Array(bytes), { headers: { 'Content-Type': headers['content-type'] ?? '' } }).formData()
  return form.get(field) as File | null
}

function parsed(bytes: Buffer): unknown {
  if (!bytes.length) return undefined
  try {
    return JSON.parse(bytes.toString('utf8'))
  } catch {
    // A body that isn't JSON, such as an upload, counts as none here; its raw bytes still reach
    // the handler.
    return undefined
  }
}
