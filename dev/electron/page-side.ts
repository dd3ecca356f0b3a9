/**
 * Runs in the page before anything else: gives the preload script the two things that it may ask `electron` for.
 * Bundled to plain text by `page-script.ts`.
 */
import { receiveValues, sendValue } from './wire.ts'

/**
 * Both kinds carry a call number, but only an `invoke` leaves a promise waiting for the `reply`
 * with the same number.
 */
export interface ToHost { kind: 'invoke' | 'send'; call: number; channel: string; args: unknown[] }
export type ToPage = { kind: 'reply'; call: number; value?: unknown; error?: string } | { kind: 'event'; channel: string; args: unknown[] }

type Listener = (event: object, ...args: unknown[]) => void
type Preload = (require: (name: string) => unknown, module: { exports: object }, exports: object, process: object) => void

export function runPreload(bindingName: string, platform: string, preload: Preload): void {
  const globals = globalThis as unknown as Record<string, (text: string) => void>
  // Must be read before the name is redefined below, since from then on it holds `receive`.
  const post = globals[bindingName]!
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<Listener>>()
  let lastCall = 0

  const receive = receiveValues((message: ToPage) => {
    if (message.kind === 'event') {
      for (const listener of listeners.get(message.channel) ?? []) listener({}, ...message.args)
      return
    }
    // A number with no entry, such as that of a `send`, gives undefined here, and its reply is
    // passed over.
    const call = waiting.get(message.call)
    waiting.delete(message.call)
    if (message.error === undefined) call?.resolve(message.value)
    else call?.reject(new Error(message.error))
  })
  // The page keeps no way to the host but what the preload script gives it; the host speaks back through the same name.
  Object.defineProperty(globals, bindingName, { value: receive, enumerable: false, configurable: false, writable: false })

  const ask = (message: Omit<ToHost, 'call'>) => {
    // The number is also the id under which the wire joins the pieces of a message, so a `send`
    // uses one up too: after invoke 1 and send 2 the next invoke is 3.
    const call = ++lastCall
    sendValue(post, call, { ...message, call })
    return call
  }
  const ipcRenderer = {
    invoke: (channel: string, ...args: unknown[]) => new Promise((resolve, reject) => {
      // `ask` throws when an argument can't be packed, a function for instance; inside the
      // executor that rejects the promise and leaves no entry in `waiting`.
      waiting.set(ask({ kind: 'invoke', channel, args }), { resolve, reject })
    }),
    send: (channel: string, ...args: unknown[]) => { ask({ kind: 'send', channel, args }) },
    on(channel: string, listener: Listener) {
      // In a set, a listener added twice to a channel runs once per event and is gone after one
      // removal.
      if (!listeners.has(channel)) listeners.set(channel, new Set())
      listeners.get(channel)!.add(listener)
      return ipcRenderer
    },
    removeListener(channel: string, listener: Listener) {
      listeners.get(channel)?.delete(listener)
      return ipcRenderer
    },
  }
  const contextBridge = {
    exposeInMainWorld(key: string, api: object) {
      // The page gets a frozen shallow copy under a fixed name, so it can't swap the functions.
      // Exposing a second object under the same key throws.
      Object.defineProperty(globalThis, key, { value: Object.freeze({ ...api }), enumerable: true, configurable: false, writable: false })
    },
  }

  const require = (name: string) => {
    if (name === 'electron') return { contextBridge, ipcRenderer }
    throw new Error(`module not found: ${name}`)
  }
  const module = { exports: {} }
  // `exports` and `module.exports` start as the same object, as a CommonJS script expects.
  preload(require, module, module.exports, { platform })
}
