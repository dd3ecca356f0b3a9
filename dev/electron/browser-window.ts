import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { openWindows, windowBrowser } from './app.ts'
import { WebContents } from './web-contents.ts'

type Options = Electron.BrowserWindowConstructorOptions

/** A Chromium page with a window's state. The state is kept here: a page without a screen always says it is in front. */
export class BrowserWindow extends EventEmitter {
  static #all = new Set<BrowserWindow>()
  static getAllWindows(): BrowserWindow[] { return [...BrowserWindow.#all] }
  static getFocusedWindow(): BrowserWindow | null { return BrowserWindow.getAllWindows().find((window) => window.isFocused()) ?? null }

  readonly webContents: WebContents
  readonly options: Options
  #isVisible: boolean
  #isMinimized = false
  #isFocused = false
  #isDestroyed = false

  constructor(options: Options = {}) {
    super()
    this.options = options
    this.#isVisible = options.show ?? true
    const size = { width: options.width ?? 800, height: options.height ?? 600 }
    this.webContents = new WebContents(windowBrowser(), { preload: options.webPreferences?.preload, size })
    BrowserWindow.#all.add(this)
    openWindows.add(this)
  }

  loadURL(url: string): Promise<void> { return this.webContents.loadURL(url) }

  isDestroyed(): boolean { return this.#isDestroyed }
  isVisible(): boolean { return this.#isVisible && !this.#isDestroyed }
  isMinimized(): boolean { return this.#isMinimized }
  isFocused(): boolean { return this.#isFocused && this.isVisible() }

  show(): void {
    this.#isVisible = true
    this.emit('show')
    this.focus()
  }

  hide(): void {
    this.#isVisible = false
    this.#isFocused = false
    this.emit('hide')
  }

  focus(): void {
    for (const window of BrowserWindow.#all) window.#isFocused = false
    this.#isFocused = true
    this.emit('focus')
  }

  minimize(): void {
    this.#isMinimized = true
    this.#isFocused = false
    this.emit('minimize')
  }

  restore(): void {
    this.#isMinimized = false
    this.emit('restore')
  }

  close(): void {
    let isPrevented = false
    this.emit('close', { preventDefault() { isPrevented = true } })
    if (!isPrevented) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    BrowserWindow.#all.delete(this)
    openWindows.delete(this)
    void this.webContents.close()
    this.emit('closed')
  }
}
