/*
 * Gives the host a window whose bounds, focus and state are plain fields, while the page itself
 * lives in `WebContents`. Calls that move, show or hide a window change the fields, pass the
 * change to the page and emit their events without waiting for it. The open windows share one set,
 * which `focus` goes through to take the focus from the others and which `destroy` takes a window
 * out of.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { addWindow, removeWindow, windowBrowser } from './app.ts'
import { settings } from './settings.ts'
import { WebContents } from './web-contents.ts'

type Options = Electron.BrowserWindowConstructorOptions
type State = 'normal' | 'minimized' | 'maximized' | 'full-screen'

/** A Chromium page with a window's state. The state is kept here: a page without a screen always says it is in front. */
export class BrowserWindow extends EventEmitter {
  static #all = new Set<BrowserWindow>()
  static getAllWindows(): BrowserWindow[] { return [...BrowserWindow.#all] }
  static getFocusedWindow(): BrowserWindow | null { return BrowserWindow.getAllWindows().find((window) => window.isFocused()) ?? null }

  readonly webContents: WebContents
  readonly options: Options
  #bounds: Electron.Rectangle
  #state: State = 'normal'
  /**
   * Kept apart from the state: a minimized window still counts as visible, and only `hide` or
   * `destroy` makes `isVisible` answer false.
   */
  #isVisible: boolean
  #isFocused = false
  #isDestroyed = false

  constructor(options: Options = {}) {
    super()
    const { x = 0, y = 0, width = 800, height = 600, show = true, webPreferences } = options
    this.options = options
    this.#bounds = { x, y, width, height }
    this.#isVisible = show
    this.webContents = new WebContents(windowBrowser(), { preload: webPreferences?.preload, size: { width, height } })
    BrowserWindow.#all.add(this)
    addWindow(this)
    // On a real screen the user closes the browser's window, and the app ends with the browser.
    if (settings.isHeadless) this.webContents.once('gone', () => this.destroy())
    // The new window gets the default options, so it is 800 by 600 and has no preload script.
    this.webContents.on('opens-window', (url: string) => void new BrowserWindow().loadURL(url))
  }

  loadURL(url: string): Promise<void> { return this.webContents.loadURL(url) }

  isDestroyed(): boolean { return this.#isDestroyed }
  isVisible(): boolean { return this.#isVisible && !this.#isDestroyed }
  isFocused(): boolean { return this.#isFocused && this.isVisible() }
  isMinimized(): boolean { return this.#state === 'minimized' }
  isMaximized(): boolean { return this.#state === 'maximized' }
  isFullScreen(): boolean { return this.#state === 'full-screen' }

  getBounds(): Electron.Rectangle { return this.#bounds }
  /**
   * The same as `getBounds`, because maximizing and full screen never touch the stored bounds.
   */
  getNormalBounds(): Electron.Rectangle { return this.#bounds }
  getSize(): number[] { return [this.#bounds.width, this.#bounds.height] }
  setSize(width: number, height: number): void { this.setBounds({ width, height }) }

  setBounds(bounds: Partial<Electron.Rectangle>): void {
    // Sides left out keep their value: from 800 by 600 at 0, 0, `{ width: 1000 }` gives 1000 by
    // 600 at 0, 0. Both events follow, whichever side changed.
    this.#bounds = { ...this.#bounds, ...bounds }
    void this.webContents.resize(this.#bounds).catch(() => {})
    this.emit('move')
    this.emit('resize')
  }

  show(): void {
    this.#isVisible = true
    this.#bringIntoSight(true)
    this.emit('show')
    this.focus()
  }

  hide(): void {
    this.#isVisible = false
    this.blur()
    this.#bringIntoSight(false)
    this.emit('hide')
  }

  focus(): void {
    for (const window of BrowserWindow.#all) if (window !== this) window.blur()
    this.#isFocused = true
    this.emit('focus')
  }

  blur(): void {
    // Looks at the bare field, not at `isFocused()`: `hide` has already cleared the visibility
    // when it calls this, and `blur` must still go out.
    if (!this.#isFocused) return
    this.#isFocused = false
    this.emit('blur')
  }

  /** Also shows a hidden window. */
  maximize(): void {
    this.#state = 'maximized'
    this.#isVisible = true
    this.#bringIntoSight(true)
  }

  minimize(): void {
    this.#state = 'minimized'
    this.blur()
    this.#bringIntoSight(false)
  }

  restore(): void {
    this.#state = 'normal'
    this.#bringIntoSight(true)
  }

  setFullScreen(isFullScreen: boolean): void {
    // Leaving full screen always ends in `normal`, even when the window was maximized before.
    this.#state = isFullScreen ? 'full-screen' : 'normal'
    // The way there and back is shown, so its end comes later.
    setImmediate(() => this.emit(isFullScreen ? 'enter-full-screen' : 'leave-full-screen'))
  }

  setVisibleOnAllWorkspaces(): void {}

  /** Resolves with false when the host or the page wants to stay. */
  async close(): Promise<boolean> {
    let isPrevented = false
    this.emit('close', { preventDefault() { isPrevented = true } })
    // Listeners run inside `emit`, so their verdict is known here, and the page is asked only if
    // the host did not object.
    if (isPrevented || !await this.webContents.leave()) return false
    this.destroy()
    return true
  }

  destroy(): void {
    // `close` and the page's `gone` can both lead here; the second call must not emit `closed` or
    // remove the window again.
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    // Taken out first, so that a `closed` listener no longer finds this window among the open
    // ones.
    BrowserWindow.#all.delete(this)
    this.emit('closed')
    removeWindow(this)
  }

  #bringIntoSight(isInSight: boolean): void {
    void this.webContents.setInSight(isInSight).catch(() => {})
  }
}
