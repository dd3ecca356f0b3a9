import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { chromiumFlags, chromiumPath } from '../chromium.ts'

export interface ChromiumOptions { profile: string; isHeadless: boolean; flags?: string[] }
type Params = Record<string, unknown>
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
  #pages = new Map<string, PageSession>()
  #calls = new Map<number, { resolve(answer: Answer): void; reject(error: Error): void }>()
  #lastCall = 0
  #listens: Promise<unknown>
  /** With a screen Chromium opens a first page by itself; it goes to the first who wants one. */
  #startPage = Promise.withResolvers<PageSession>()
  #isStartPageFree: boolean

  constructor({ profile, isHeadless, flags = [] }: ChromiumOptions) {
    this.profile = profile
    this.#isHeadless = isHeadless
    this.#isStartPageFree = !isHeadless
    this.#process = spawn(chromiumPath(), [
      ...chromiumFlags(profile), '--remote-debugging-pipe',
      // Only a page that it starts with gets a window without tabs and address.
      ...(isHeadless ? ['--headless=new', '--no-startup-window'] : ['--app=data:text/html,<title>Vesk Ai</title>']),
      ...flags,
    ], { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] })
    this.exited = new Promise((resolve) => this.#process.once('exit', () => resolve()))
    this.#process.once('exit', () => this.#dropCalls())
    this.#input.on('error', () => {})
    readMessages(this.#process.stdio[4] as Readable, (message) => this.#receive(message))
    this.#listens = this.send('Target.setAutoAttach', {
      autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }],
    })
    this.#listens.catch(() => {})
  }

  /** Fails when it could not start. */
  async started(): Promise<void> { await this.#listens }

  async openPage(size: { width: number; height: number }): Promise<PageSession> {
    await this.#listens
    if (this.#isStartPageFree) {
      this.#isStartPageFree = false
      const page = await this.#startPage.promise
      await page.setWindow(size)
      return page
    }
    const { targetId } = await this.send('Target.createTarget', { url: OWN_PAGE, newWindow: true, ...size })
    return [...this.#pages.values()].find((page) => page.targetId === targetId)!
  }

  async send(method: string, params: Params = {}, sessionId?: string): Promise<Answer> {
    if (this.#process.exitCode !== null) throw new Error(`${method}: Chromium has ended`)
    const id = ++this.#lastCall
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { resolve, reject: (error) => reject(new Error(`${method}: ${error.message}`)) })
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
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

  #receive({ id, method, params, sessionId, result, error }: Answer): void {
    if (method === 'Target.attachedToTarget') return this.#takePage(params.sessionId, params.targetInfo)
    if (method === 'Target.detachedFromTarget') return this.#losePage(params.sessionId)
    if (method) {
      this.#pages.get(sessionId)?.emit(method, params)
      return
    }
    const call = this.#calls.get(id)
    this.#calls.delete(id)
    if (error) call?.reject(new Error(error.message))
    else call?.resolve(result)
  }

  /** Only the host opens pages. What a page opens by itself is closed before it has asked for anything. */
  #takePage(sessionId: string, { targetId, url }: Answer): void {
    const page = new PageSession(this, targetId, sessionId)
    const isStartPage = !this.#isHeadless && !this.#pages.size
    if (isStartPage || url === OWN_PAGE) this.#pages.set(sessionId, page)
    else void this.send('Target.closeTarget', { targetId }).catch(() => {})
    if (isStartPage) this.#startPage.resolve(page)
    // The page that opened it stands still as long as it waits.
    void page.send('Runtime.runIfWaitingForDebugger').catch(() => {})
  }

  #losePage(sessionId: string): void {
    this.#pages.get(sessionId)?.emit('gone', undefined)
    this.#pages.delete(sessionId)
  }

  #dropCalls(): void {
    for (const { reject } of this.#calls.values()) reject(new Error('Chromium has ended'))
    this.#calls.clear()
  }
}

/** The line to one page: its commands, and as events what Chromium tells of it. `gone` is the last one. */
export class PageSession extends EventEmitter<Record<string, [params: Answer]>> {
  readonly targetId: string
  #chromium: Chromium
  #id: string

  constructor(chromium: Chromium, targetId: string, id: string) {
    super()
    this.targetId = targetId
    this.#chromium = chromium
    this.#id = id
  }

  send(method: string, params?: Params): Promise<Answer> {
    return this.#chromium.send(method, params, this.#id)
  }

  async setWindow(bounds: { width?: number; height?: number; windowState?: string }): Promise<void> {
    const { windowId } = await this.#chromium.send('Browser.getWindowForTarget', { targetId: this.targetId })
    await this.#chromium.send('Browser.setWindowBounds', { windowId, bounds })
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
