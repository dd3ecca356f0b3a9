import type { IncomingHttpHeaders } from 'node:http'
import { answer, type Answer } from './answer.ts'

/** A call as the service was asked. `path` is as its documents write it: `/chats/5`, whatever comes before. */
export interface Asked {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  body: unknown
  at: number
}

/**
 * What a test can do to calls. A call is named as `'GET /chats/:id'`; `:id` or `*` stands for any one piece.
 * Each of these concerns the next such call only, unless `times` says more.
 */
export interface Controls {
  /** The answer is made when the call arrives, and sent when it is released. */
  hold(call: string, times?: number): Held
  delay(call: string, milliseconds: number, times?: number): void
  /** The call itself takes so long to arrive. */
  slow(call: string, milliseconds: number, times?: number): void
  /** Answers with a status, or a status and a body, in place of the service. */
  reply(call: string, status: number, body?: unknown, headers?: Record<string, string>, times?: number): void
  /** The connection ends without an answer: the call never arrived. */
  drop(call: string, times?: number): void
  /** The call is carried out, but its answer is lost, and a gateway speaks up. (After a mere break the browser would send it again by itself.) */
  lose(call: string, times?: number): void
  /** The connection breaks after so many bytes of the answer's body. */
  cut(call: string, afterBytes: number, times?: number): void
  /** After so many bytes nothing more comes, and nobody is told: the connection died silently. */
  stall(call: string, afterBytes: number, times?: number): void
  /** What was asked so far, oldest first. */
  asked(call?: string): Asked[]
  /** Gives the next such call, once it arrives. */
  whenAsked(call: string): Promise<Asked>
}

export interface Held { release: () => void; /** The call has arrived and its answer is ready. */ arrived: Promise<void> }

export interface Interference { drop?: boolean; lose?: boolean; reply?: Answer; slow?: number; delay?: number; cut?: number; stall?: number; held?: { ready: () => void; released: Promise<void> } }

interface Rule { matches: (asked: Asked) => boolean; left: number; interference: Interference }

export class CallControls implements Controls {
  #rules: Rule[] = []
  #log: Asked[] = []
  #waiting: { matches: (asked: Asked) => boolean; resolve: (asked: Asked) => void }[] = []

  hold(call: string, times = 1): Held {
    const arrival = Promise.withResolvers<void>()
    const release = Promise.withResolvers<void>()
    this.#add(call, times, { held: { ready: arrival.resolve, released: release.promise } })
    return { release: release.resolve, arrived: arrival.promise }
  }

  delay(call: string, milliseconds: number, times = 1) {
    this.#add(call, times, { delay: milliseconds })
  }

  slow(call: string, milliseconds: number, times = 1) {
    this.#add(call, times, { slow: milliseconds })
  }

  reply(call: string, status: number, body: unknown = { message: `Ответ ${status} по просьбе теста` }, headers: Record<string, string> = {}, times = 1) {
    this.#add(call, times, { reply: answer(status, body, headers) })
  }

  drop(call: string, times = 1) {
    this.#add(call, times, { drop: true })
  }

  lose(call: string, times = 1) {
    this.#add(call, times, { lose: true })
  }

  cut(call: string, afterBytes: number, times = 1) {
    this.#add(call, times, { cut: afterBytes })
  }

  stall(call: string, afterBytes: number, times = 1) {
    this.#add(call, times, { stall: afterBytes })
  }

  asked(call?: string): Asked[] {
    return call ? this.#log.filter(matcher(call)) : [...this.#log]
  }

  whenAsked(call: string): Promise<Asked> {
    return new Promise((resolve) => this.#waiting.push({ matches: matcher(call), resolve }))
  }

  /** Notes a call and tells what to do to it. Several rules for one call come together. */
  meet(asked: Asked): Interference {
    this.#log.push(asked)
    for (const waiting of this.#waiting.filter(({ matches }) => matches(asked))) {
      this.#waiting.splice(this.#waiting.indexOf(waiting), 1)
      waiting.resolve(asked)
    }
    const together: Interference = {}
    for (const rule of this.#rules.filter(({ matches }) => matches(asked))) {
      if (Object.keys(rule.interference).some((kind) => kind in together)) continue
      Object.assign(together, rule.interference)
      rule.left -= 1
      if (rule.left <= 0) this.#rules.splice(this.#rules.indexOf(rule), 1)
    }
    return together
  }

  #add(call: string, times: number, interference: Interference) {
    this.#rules.push({ matches: matcher(call), left: times, interference })
  }
}

function matcher(call: string): (asked: Asked) => boolean {
  const [method, path] = call.split(' ')
  if (!method || !path?.startsWith('/')) throw new Error(`Name a call as 'GET /path', not as '${call}'`)
  const wanted = path.split('/')
  return (asked) => {
    const pieces = asked.path.split('/')
    return asked.method === method && pieces.length === wanted.length
      && wanted.every((piece, index) => piece === '*' || piece.startsWith(':') || piece === pieces[index])
  }
}
