import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import type { Answer, Chromium, Params } from './chromium.ts'
import { answerInvoke, takeMessage } from './ipc.ts'
import { pageScript } from './page-script.ts'
import type { ToHost, ToPage } from './page-side.ts'
import { partOf } from './part.ts'
import { answerPrivate, toHostUrl, toPageUrl } from './protocol.ts'
import { defaultSession, settlePermissions } from './session.ts'
import { settings } from './settings.ts'
import { nativeTheme } from './theme.ts'
import { receiveValues, sendValue } from './wire.ts'

const BINDING = '__standInShell'

/** One page of Chromium with the face of Electron's `webContents`. */
export class WebContents extends EventEmitter {
  readonly mainFrame: Electron.WebFrameMain
  readonly session = defaultSession
  #chromium: Chromium
  #session = ''
  #targetId = ''
  #preload: string | undefined
  #opened: Promise<void>
  #frames = new Map<string, Electron.WebFrameMain>()
  /** Which frame a script world belongs to: what the page sends names only its world. */
  #worlds = new Map<number, { frame: Electron.WebFrameMain; receive(piece: string): void }>()
  #mainWorld = 0
  #asked = new Set<string>()
  #openHandler: (details: Electron.HandlerDetails) => { action: 'allow' | 'deny' } = () => ({ action: 'deny' })
  #lastMessage = 0

  constructor(chromium: Chromium, options: { preload?: string; size: { width: number; height: number } }) {
    super()
    this.#chromium = chromium
    this.#preload = options.preload
    this.mainFrame = this.#frame('', null)
    this.#opened = this.#open(options.size)
    this.#opened.catch((error: Error) => console.error('[stand-in shell]', error.message))
  }

  async loadURL(url: string): Promise<void> {
    await this.#opened
    await settlePermissions(this.#chromium, toPageUrl(url), url)
    const { errorText } = await this.#send('Page.navigate', { url: toPageUrl(url) })
    if (errorText) throw new Error(`${errorText} loading '${url}'`)
  }

  getURL(): string { return this.mainFrame.url }

  send(channel: string, ...args: unknown[]): void {
    this.#tell(this.#mainWorld, { kind: 'event', channel, args })
  }

  setWindowOpenHandler(handler: (details: Electron.HandlerDetails) => { action: 'allow' | 'deny' }): void {
    this.#openHandler = handler
  }

  async executeJavaScript(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.#send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  openDevTools(): void {}

  async reload(): Promise<void> { await this.#send('Page.reload') }

  // Done to the page by the system's own parts, which aren't here; noted for a test.
  replaceMisspelling(word: string): void { this.emit('done-to-page', `replaceMisspelling ${word}`) }
  copyImageAt(x: number, y: number): void { this.emit('done-to-page', `copyImageAt ${x} ${y}`) }
  showDefinitionForSelection(): void { this.emit('done-to-page', 'showDefinitionForSelection') }

  /** Closes the page unless it has unfinished work and the host lets it stay. */
  async leave(): Promise<boolean> {
    await this.#opened
    const answer = new Promise<boolean>((resolve) => {
      this.once('gone', () => resolve(true))
      this.once('stays', () => resolve(false))
    })
    await this.#send('Page.close')
    return answer
  }

  /** A page without a screen takes any size; a real window has its own. */
  async resize(width: number, height: number): Promise<void> {
    await this.#opened
    if (settings.isHeadless) await this.#send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 0, mobile: false })
  }

  /** A page out of sight knows that it is. */
  async setInSight(isInSight: boolean): Promise<void> {
    await this.#opened
    const { windowId } = await this.#chromium.send('Browser.getWindowForTarget', { targetId: this.#targetId })
    await this.#chromium.send('Browser.setWindowBounds', { windowId, bounds: { windowState: isInSight ? 'normal' : 'minimized' } })
  }

  async #followTheme(): Promise<void> {
    const value = nativeTheme.shouldUseDarkColors ? 'dark' : 'light'
    await this.#send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  async #open({ width, height }: { width: number; height: number }): Promise<void> {
    const { targetId, sessionId } = await this.#chromium.openPage({ width, height })
    this.#targetId = targetId
    this.#session = sessionId
    this.#listen()
    await Promise.all([
      this.#send('Page.enable'),
      this.#send('Runtime.enable'),
      this.#send('Fetch.enable', { patterns: [{ urlPattern: 'https://*.invalid/*' }, { urlPattern: '*', resourceType: 'Document' }] }),
      settings.isHeadless && this.#send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 0, mobile: false }),
      this.#followTheme(),
      this.#preload && this.#send('Runtime.addBinding', { name: BINDING }),
      this.#preload && this.#send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(BINDING, this.#preload, settings.hasBridgeInSubFrames) }),
    ])
  }

  #listen(): void {
    const on = (method: string, listener: (params: Answer) => void) => this.#chromium.events(this.#session).on(method, listener)
    this.#chromium.events().on('Target.detachedFromTarget', ({ sessionId }) => { if (sessionId === this.#session) this.emit('gone') })
    on('Page.frameAttached', ({ frameId, parentFrameId }) => this.#frame(frameId, parentFrameId))
    on('Page.frameDetached', ({ frameId }) => this.#frames.delete(frameId))
    on('Page.frameNavigated', ({ frame }) => {
      this.#place(frame.id, frame.parentId ?? null, frame.url)
      if (!frame.parentId) this.emit('did-navigate', {}, this.getURL())
    })
    on('Page.navigatedWithinDocument', ({ frameId, url }) => this.#place(frameId, null, url))
    on('Page.loadEventFired', () => this.emit('did-finish-load'))
    on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (frameId === this.#targetId && disposition === 'currentTab') this.#asked.add(url)
    })
    on('Page.windowOpen', ({ url }) => this.#openHandler({ url: toHostUrl(url), disposition: 'foreground-tab' } as Electron.HandlerDetails))
    on('Runtime.executionContextCreated', ({ context }) => this.#addWorld(context))
    on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#worlds.delete(executionContextId))
    on('Runtime.executionContextsCleared', () => this.#worlds.clear())
    on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === BINDING) this.#worlds.get(executionContextId)?.receive(payload)
    })
    on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.#answerLeaving()
    })
    nativeTheme.on('updated', () => void this.#followTheme().catch(() => {}))
    on('Fetch.requestPaused', (paused) => void this.#answerRequest(paused).catch(() => {}))
  }

  #addWorld({ id, auxData }: Answer): void {
    if (!auxData?.isDefault) return
    const frame = this.#frame(auxData.frameId, null)
    if (frame === this.mainFrame) this.#mainWorld = id
    this.#worlds.set(id, { frame, receive: receiveValues((message: ToHost) => void this.#take(message, frame, id)) })
  }

  async #take({ kind, call, channel, args }: ToHost, senderFrame: Electron.WebFrameMain, world: number): Promise<void> {
    const event = { sender: this as unknown, senderFrame }
    if (kind === 'send') {
      takeMessage(channel, event as Electron.IpcMainEvent, args)
      return
    }
    try {
      this.#tell(world, { kind: 'reply', call, value: await answerInvoke(channel, event as Electron.IpcMainInvokeEvent, args) })
    } catch (error) {
      this.#tell(world, { kind: 'reply', call, error: `Error invoking remote method '${channel}': ${String(error)}` })
    }
  }

  #tell(world: number, message: ToPage): void {
    sendValue((piece) => {
      const expression = `${BINDING}(${JSON.stringify(piece)})`
      void this.#send('Runtime.evaluate', { expression, contextId: world }).catch(() => {})
    }, ++this.#lastMessage, message)
  }

  async #answerRequest({ requestId, request, resourceType, frameId }: Answer): Promise<void> {
    const isPageChange = resourceType === 'Document' && frameId === this.#targetId
    if (isPageChange && this.#asked.delete(request.url) && this.#isRefused(request.url)) {
      await this.#send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    const response = await answerPrivate(request.url, request.method)
    if (!response) {
      await this.#send('Fetch.continueRequest', { requestId })
      return
    }
    await this.#send('Fetch.fulfillRequest', {
      requestId,
      responseCode: response.status,
      responseHeaders: [...response.headers].map(([name, value]) => ({ name, value })),
      body: Buffer.from(await response.arrayBuffer()).toString('base64'),
    })
  }

  /** The page asks to stay; the host lets it go by preventing that. */
  async #answerLeaving(): Promise<void> {
    let mayLeave = false
    this.emit('will-prevent-unload', { preventDefault() { mayLeave = true } })
    await this.#send('Page.handleJavaScriptDialog', { accept: mayLeave }).catch(() => {})
    if (!mayLeave) this.emit('stays')
  }

  #isRefused(url: string): boolean {
    let isPrevented = false
    const details = { url: toHostUrl(url), isMainFrame: true, preventDefault() { isPrevented = true } }
    this.emit('will-navigate', details, details.url)
    return isPrevented
  }

  #frame(id: string, parentId: string | null): Electron.WebFrameMain {
    if (id === this.#targetId && this.mainFrame) return this.mainFrame
    const known = this.#frames.get(id)
    if (known) return known
    const frame = partOf<Electron.WebFrameMain>('webFrameMain', { url: '', parent: parentId === null ? null : this.#frame(parentId, null) })
    this.#frames.set(id, frame)
    return frame
  }

  #place(id: string, parentId: string | null, url: string): void {
    Object.assign(this.#frame(id, parentId), { url: toHostUrl(url) })
  }

  #send(method: string, params: Params = {}): Promise<Answer> {
    return this.#chromium.send(method, params, this.#session)
  }
}
