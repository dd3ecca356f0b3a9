import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { chromiumFlags, chromiumPath } from '../chromium.ts'

export interface ChromiumOptions { profile: string; isHeadless: boolean; flags?: string[] }
export interface OpenedPage { targetId: string; sessionId: string }
export type Params = Record<string, unknown>
// What the DevTools protocol answers is read field by field, where it is used.
// oxlint-disable-next-line typescript/no-explicit-any
export type Answer = any

const OWN_PAGE = 'about:blank#stand-in-shell'

/** One Chromium process, driven over the DevTools pipe. It ends by itself when the pipe closes, however we end. */
export class Chromium {
  readonly profile: string
  readonly exited: Promise<void>
  #isHeadless: boolean
  #process: ChildProcess
  #sessions = new Map<string, EventEmitter>([['', new EventEmitter()]])
  #calls = new Map<number, { resolve(answer: Answer): void; reject(error: Error): void }>()
  /** With a screen Chromium opens a first page by itself; it goes to the first who wants one. */
  #startPage = Promise.withResolvers<OpenedPage>()
  #isStartPageFree: boolean
  #pages = new Map<string, string>()
  #lastCall = 0
  #ready: Promise<unknown>

  constructor({ profile, isHeadless, flags = [] }: ChromiumOptions) {
    this.profile = profile
    this.#isHeadless = isHeadless
    this.#isStartPageFree = !isHeadless
    this.#process = spawn(chromiumPath(), [
      ...chromiumFlags(profile), '--remote-debugging-pipe',
      // Only a page that it starts with gets a window without tabs and address.
      ...(isHeadless ? ['--headless=new', '--no-startup-window'] : [`--app=data:text/html,<title>Vesk Ai</title>`]),
      ...flags,
    ], { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
    this.exited = new Promise((resolve) => this.#process.once('exit', () => resolve()))
    this.#process.once('exit', () => this.#dropCalls())
    this.#input.on('error', () => {})
    readMessages(this.#process.stdio[4] as Readable, (message) => this.#receive(message))
    this.events().on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.#takePage(sessionId, targetInfo))
    this.#ready = this.send('Target.setAutoAttach', {
      autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }],
    })
    this.#ready.catch(() => {})
  }

  /** Resolves once it listens; fails when it could not start. */
  async started(): Promise<void> { await this.#ready }

  async openPage(size: { width: number; height: number }): Promise<OpenedPage> {
    await this.#ready
    if (this.#isStartPageFree) return this.#takeStartPage(size)
    const { targetId } = await this.send('Target.createTarget', { url: OWN_PAGE, newWindow: true, ...size })
    return { targetId, sessionId: this.#pages.get(targetId)! }
  }

  async send(method: string, params: Params = {}, sessionId = ''): Promise<Answer> {
    if (this.#process.exitCode !== null) throw new Error(`${method}: Chromium has ended`)
    const id = ++this.#lastCall
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { resolve, reject: (error) => reject(new Error(`${method}: ${error.message}`)) })
      this.#input.write(`${JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) })}\0`)
    })
  }

  /** Events of one attached page, or of the browser itself. */
  events(sessionId = ''): EventEmitter {
    const known = this.#sessions.get(sessionId)
    if (known) return known
    const events = new EventEmitter()
    this.#sessions.set(sessionId, events)
    return events
  }

  /** The address at which a test's own driver joins in; there is one when started with `--remote-debugging-port=0`. */
  async debuggerUrl(): Promise<string> {
    const file = join(this.profile, 'DevToolsActivePort')
    for (let attempt = 0; attempt < 200; attempt++) {
      const [port, path] = (await readFile(file, 'utf8').catch(() => '')).split('\n')
      if (port && path) return `ws://127.0.0.1:${port}${path}`
      await wait(25)
    }
    throw new Error('Chromium named no debugging port')
  }

  /** Ends it the way that keeps what pages have stored. */
  async close(): Promise<void> {
    await Promise.race([this.send('Browser.close').catch(() => {}).then(() => this.exited), wait(5000)])
    this.#process.kill('SIGKILL')
  }

  get #input(): Writable { return this.#process.stdio[3] as Writable }

  #receive({ id, method, params, sessionId = '', result, error }: Answer): void {
    if (method) {
      this.events(sessionId).emit(method, params)
      return
    }
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result)
  }

  async #takeStartPage(size: { width: number; height: number }): Promise<OpenedPage> {
    this.#isStartPageFree = false
    const page = await this.#startPage.promise
    const { windowId } = await this.send('Browser.getWindowForTarget', { targetId: page.targetId })
    await this.send('Browser.setWindowBounds', { windowId, bounds: size })
    return page
  }

  /** Only the host opens pages. What a page opens by itself is closed before it has asked for anything. */
  #takePage(sessionId: string, { targetId, url }: Answer): void {
    const isStartPage = !this.#isHeadless && !this.#pages.size
    if (isStartPage || url === OWN_PAGE) this.#pages.set(targetId, sessionId)
    else void this.send('Target.closeTarget', { targetId }).catch(() => {})
    if (isStartPage) this.#startPage.resolve({ targetId, sessionId })
    // The page that opened it stands still as long as it waits.
    void this.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {})
  }

  #dropCalls(): void {
    for (const { reject } of this.#calls.values()) reject(new Error('Chromium has ended'))
    this.#calls.clear()
  }
}

/** A profile that a killed Chromium left behind still names its old port. */
export async function forgetOldPort(profile: string): Promise<void> {
  await rm(join(profile, 'DevToolsActivePort'), { force: true })
}

function readMessages(input: Readable, onMessage: (message: Answer) => void): void {
  let pieces: Buffer[] = []
  input.on('data', (data: Buffer) => {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      pieces.push(data.subarray(start, end))
      onMessage(JSON.parse(Buffer.concat(pieces).toString()))
      pieces = []
      start = end + 1
    }
    if (start < data.length) pieces.push(data.subarray(start))
  })
}
