import type { Endpoints } from '../endpoints.ts'
import type { Controls } from './controls.ts'

/** A running stand-in, as its areas and the tests know it. */
export interface Service extends Controls {
  /** Here the interface opens in a browser. */
  url: string
  port: number
  endpoints: Endpoints
  /** The token that a first visit gets. */
  userToken: string | undefined
  /** What the areas remember; they read it through `kept`. */
  memory: Map<symbol, unknown>
  pace: number
  /** Milliseconds by which the realtime channels are late. */
  lag: number
  now: () => Date
  /** Sends a realtime event: `push('user.1', 'chat.activity', {…})`, `push('system', 'system.status', {…})`. */
  push: (channel: string, event: string, payload?: unknown) => void
  /** How many sockets listen on a channel. */
  listeners: (channel: string) => number
  /** Every connection breaks and none is taken until `comeBack`, at the same address. Replies in the making go on. */
  goAway: () => Promise<void>
  comeBack: () => Promise<void>
  close: () => Promise<void>
  [Symbol.asyncDispose]: () => Promise<void>
}
