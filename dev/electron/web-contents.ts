/*
 * Drives one Chromium page through DevTools protocol commands and turns its events into those of
 * Electron's `webContents`. The constructor starts opening the page without waiting, and methods
 * that command it first await `#opened`. `#listen` keeps the frames up to date and passes events
 * on. A navigation that the page itself asks for is noted in `#wanted`, met again as a paused
 * request and put to the host, then aborted, answered from a private scheme or let through.
 * Closing ends in one of two events, `gone` or `stays`.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import type { Answer, Chromium, PageSession } from './chromium.ts'
import { Frames } from './frames.ts'
import { PageMessages } from './page-messages.ts'
import { answerPrivate, toHostUrl, toPageUrl } from './protocol.ts'
import { defaultSession, settlePermissions } from './session.ts'
import { settings } from './settings.ts'
import { nativeTheme } from './theme.ts'

type Size = { width: number; height: number }
type OpenHandler = (details: Electron.HandlerDetails) => Electron.WindowOpenHandlerResponse

/** One page of Chromium with the face of Electron's `webContents`. */
export class WebContents extends EventEmitter {
  readonly session = defaultSession
  #chromium: Chromium
  #frames = new Frames()
  #messages: PageMessages | undefined
  #opened: Promise<PageSession>
  /** Addresses that the page itself wants to go to; the host decides on those alone. */
  #wanted = new Set<string>()
  #onOpen: OpenHandler = () => ({ action: 'allow' })

  constructor(chromium: Chromium, { preload, size }: { preload?: string; size: Size }) {
    super()
    this.#chromium = chromium
    this.#opened = this.#open(size, preload)
    // Keeps a failed start from being an unhandled rejection; methods that await `#opened` still
    // get the error.
    this.#opened.catch((error: Error) => console.error('[stand-in shell]', error.message))
  }

  get mainFrame(): Electron.WebFrameMain { return this.#frames.main }
  getURL(): string { return this.mainFrame.url }

  /** Resolves when the page has finished loading. */
  async loadURL(url: string): Promise<void> {
    const page = await this.#opened
    // Set up before navigating so that no event is missed. The load event counts only after a
    // navigation, so a late one from the previous document doesn't end the wait.
    const loaded = new Promise((resolve) => {
      page.once('Page.frameNavigated', () => page.once('Page.loadEventFired', resolve))
    })
    // Has to come before the navigation, as the new page's scripts may ask for permissions at
    // once.
    await settlePermissions(this.#chromium, toPageUrl(url), url)
    const { errorText } = await page.send('Page.navigate', { url: toPageUrl(url) })
    if (errorText) throw new Error(`${errorText} loading '${url}'`)
    await loaded
  }

  async reload(): Promise<void> { await (await this.#opened).send('Page.reload') }

  /**
   * Until `#open` has created `#messages`, a message is dropped without an error.
   */
  send(channel: string, ...args: unknown[]): void { this.#messages?.send(channel, args) }

  setWindowOpenHandler(handler: OpenHandler): void { this.#onOpen = handler }

  async executeJavaScript(expression: string): Promise<unknown> {
    const page = await this.#opened
    // A promise is waited for and its result comes back as a plain value; what the script throws
    // arrives in `exceptionDetails`, not as a failed command.
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  openDevTools(): void {}

  // Done by parts of the system that aren't here.
  replaceMisspelling(): void {}
  copyImageAt(): void {}
  showDefinitionForSelection(): void {}

  /** Closes the page; false when it has unfinished work and the host lets it stay. */
  async leave(): Promise<boolean> {
    const page = await this.#opened
    // The listeners are in place before the close command goes out. `gone` comes from the page
    // session or a failed command, `stays` from `#answerLeaving`.
    const answer = new Promise<boolean>((resolve) => {
      this.once('gone', () => resolve(true))
      this.once('stays', () => resolve(false))
    })
    // A page that went by itself meanwhile can't be asked any more.
    page.send('Page.close').catch(() => this.emit('gone'))
    return answer
  }

  async resize(size: Size): Promise<void> { await resizePage(await this.#opened, size) }

  /** A page out of sight knows that it is. */
  async setInSight(isInSight: boolean): Promise<void> {
    await (await this.#opened).setWindow({ windowState: isInSight ? 'normal' : 'minimized' })
  }

  /**
   * Works with `page` directly: awaiting `#opened` in here would wait for itself.
   */
  async #open(size: Size, preload?: string): Promise<PageSession> {
    const page = await this.#chromium.openPage(size)
    this.#frames.setMain(page.targetId)
    this.#messages = new PageMessages(page, this.#frames, this)
    // Listening starts before the commands below switch the events on. `#opened` resolves only
    // when all of them are done, so no `loadURL` navigates before requests are caught and the
    // preload script is loaded.
    this.#listen(page)
    await Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Inspector.enable'),
      page.send('Fetch.enable', { patterns: [{ urlPattern: 'https://*.invalid/*' }, { urlPattern: '*', resourceType: 'Document' }] }),
      resizePage(page, size),
      this.#followTheme(page),
      preload && this.#messages.load(preload),
    ])
    return page
  }

  #listen(page: PageSession): void {
    page.once('gone', () => this.emit('gone'))
    page.on('Page.frameAttached', ({ frameId, parentFrameId }) => this.#frames.at(frameId, parentFrameId))
    page.on('Page.frameDetached', ({ frameId }) => this.#frames.remove(frameId))
    page.on('Page.frameNavigated', ({ frame }) => this.#frames.place(frame.id, frame.url, frame.parentId))
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => this.#frames.place(frameId, url))
    page.on('Inspector.targetCrashed', () => this.emit('render-process-gone', {}, { reason: 'crashed' }))
    page.on('Page.loadEventFired', () => this.emit('did-finish-load'))
    page.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      // Navigations in inner frames or meant for another tab aren't noted, so they never lead to
      // `will-navigate`.
      if (frameId === page.targetId && disposition === 'currentTab') this.#wanted.add(url)
    })
    page.on('Page.windowOpen', ({ url }) => {
      const { action } = this.#onOpen({ url: toHostUrl(url), disposition: 'foreground-tab' } as Electron.HandlerDetails)
      if (action === 'allow') this.emit('opens-window', toHostUrl(url))
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.#answerLeaving(page)
    })
    // The page may close while its request is being answered; the failed command then must not
    // become an unhandled rejection.
    page.on('Fetch.requestPaused', (paused) => void this.#answerRequest(page, paused).catch(() => {}))
    nativeTheme.on('updated', () => void this.#followTheme(page).catch(() => {}))
  }

  async #answerRequest(page: PageSession, { requestId, request, resourceType, frameId }: Answer): Promise<void> {
    const isPageChange = resourceType === 'Document' && frameId === page.targetId
    // The order matters: `delete` is true only for an address that the page asked for, and uses up
    // the note. A later `loadURL` of the same address therefore doesn't ask the host.
    if (isPageChange && this.#wanted.delete(request.url) && this.#isRefused(request.url)) {
      await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    const response = await answerPrivate(request.url, request.method)
    // Every paused request needs an answer, or it hangs. The patterns also catch ordinary
    // documents, which go on to the network here.
    if (!response) {
      await page.send('Fetch.continueRequest', { requestId })
      return
    }
    // The protocol takes the body as one Base64 text, so the whole response is read first.
    await page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: response.status,
      responseHeaders: [...response.headers].map(([name, value]) => ({ name, value })),
      body: Buffer.from(await response.arrayBuffer()).toString('base64'),
    })
  }

  #isRefused(url: string): boolean {
    let isPrevented = false
    const details = { url: toHostUrl(url), isMainFrame: true, preventDefault() { isPrevented = true } }
    // `emit` runs the listeners before it returns, so `preventDefault` counts only when called
    // synchronously, not after an `await`.
    this.emit('will-navigate', details, details.url)
    return isPrevented
  }

  /** The page asks to stay; the host lets it go by preventing that. */
  async #answerLeaving(page: PageSession): Promise<void> {
    let mayLeave = false
    // With no listener, or none that prevents it, `mayLeave` stays false and the page remains
    // open.
    this.emit('will-prevent-unload', { preventDefault() { mayLeave = true } })
    await page.send('Page.handleJavaScriptDialog', { accept: mayLeave }).catch(() => {})
    if (mayLeave) return
    // Only a page that has gone on can be asked to leave again.
    await page.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
    // Ends a waiting `leave` with false. When the page may go, `gone` settles it instead.
    this.emit('stays')
  }

  async #followTheme(page: PageSession): Promise<void> {
    const value = nativeTheme.shouldUseDarkColors ? 'dark' : 'light'
    await page.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }
}

/** A page without a screen takes any size; a real window has its own. */
async function resizePage(page: PageSession, { width, height }: Size): Promise<void> {
  // A scale factor of 0 leaves the device's own in force.
  if (settings.isHeadless) await page.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 0, mobile: false })
}
