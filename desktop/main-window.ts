import { join } from 'node:path'
import { app, BrowserWindow, dialog, nativeTheme, screen } from 'electron'
import type { WebFrameMain } from 'electron'
import { APP_URL, DEV_SERVER, internalPath, isAppOrigin } from './app-origin.ts'
import { command } from './commands.ts'
import { attachContextMenu } from './context-menu.ts'
import { openExternalUrl } from './external-links.ts'
import { APP_NAME } from './identity.ts'
import { placeOnScreen, readWindowState, writeWindowState } from './window-state.ts'
import type { WindowState } from './window-state.ts'

const BACKGROUND = { light: '#faf9f5', dark: '#171717' }
const REVEAL_FALLBACK_MS = 4000
const SAVE_DELAY_MS = 500
const CRASH_PAUSE_MS = 60_000

let mainWindow: BrowserWindow | null = null
let mainOptions: MainWindowOptions
let isRevealPending = false
let isQuitting = false
let isMaximizedOnShow = false

export interface MainWindowOptions {
  /** Starts in the tray; nothing but the user brings the window up. */
  hidden: boolean
  /** A link of the page that would have opened a new window on an address of the app. */
  onNavigate: (path: string) => void
  onCopyLink: (path: string) => void
  /** The app quits without anybody having asked for it: a page with unfinished work just stays. */
  mustNotAsk: () => boolean
  /** The page had unfinished work, and the app does not quit. */
  onStay: () => void
}

export function createMainWindow(options: MainWindowOptions): void {
  const { hidden, onNavigate, onCopyLink } = options
  mainOptions = options
  const state = savedState()
  const window = new BrowserWindow({
    show: false,
    // A page in the tray must know that nobody sees it; one that waits for its first picture has to paint.
    paintWhenInitiallyHidden: !hidden,
    title: APP_NAME,
    width: 1280,
    height: 820,
    ...state?.bounds,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: nativeTheme.shouldUseDarkColors ? BACKGROUND.dark : BACKGROUND.light,
    ...(process.platform === 'linux' && { autoHideMenuBar: true, icon: join(app.getAppPath(), 'assets', 'icon.png') }),
    webPreferences: {
      preload: join(app.getAppPath(), 'desktop', 'preload.cjs'),
      contextIsolation: true, sandbox: true, nodeIntegration: false, spellcheck: true,
    },
  })
  mainWindow = window
  window.on('closed', () => {
    mainWindow = null
    // The page can close itself, and the `close` event never hears of it.
    if (!isQuitting) stayOpen(true)
  })

  // Not now: that would also show the window, before it has painted.
  isMaximizedOnShow = state?.maximized === true
  rememberState(window)
  hideInsteadOfClosing(window)
  keepToTheApp(window, onNavigate)
  askBeforeLeaving(window, options)
  reloadAfterCrash(window)
  attachContextMenu(window, { internalPath, onCopyLink })

  window.loadURL(DEV_SERVER || APP_URL).catch((error: unknown) => console.error('[vesk] страница не открылась', error))
  if (DEV_SERVER) window.webContents.openDevTools({ mode: 'detach' })

  isRevealPending = !hidden
  if (!hidden) setTimeout(onAppReady, REVEAL_FALLBACK_MS)
}

export function getMainWindow(): BrowserWindow | null {
  return mainWindow && !mainWindow.isDestroyed() ? mainWindow : null
}

export function showMainWindow(): void {
  reveal()
  // The user often asks from another program: the browser of a sign-in, or the one under the quick-ask panel.
  if (process.platform === 'darwin') app.focus({ steal: true })
}

/** The page has painted. A window that started hidden stays hidden. */
export function onAppReady(): void {
  if (isRevealPending) reveal()
}

function reveal(): void {
  isRevealPending = false
  const window = getMainWindow()
  if (!window) return
  if (window.isMinimized()) window.restore()
  if (isMaximizedOnShow) window.maximize()
  isMaximizedOnShow = false
  window.show()
  window.focus()
}

export function markQuitting(): void { isQuitting = true }
export function isQuittingNow(): boolean { return isQuitting }

/** The app lives on, and so it has a window, if only in the tray. */
export function stayOpen(hidden: boolean): void {
  isQuitting = false
  if (!getMainWindow()) createMainWindow({ ...mainOptions, hidden })
}

/** Only the main window's own page may give commands: no frame inside it and no other window. */
export function isAppFrame(frame: WebFrameMain | null): boolean {
  return frame !== null && frame === getMainWindow()?.webContents.mainFrame && isAppOrigin(frame.url)
}

command('app_ready', onAppReady)
command('app_focus', showMainWindow)
command('set_window_theme', ({ theme }) => {
  nativeTheme.themeSource = theme === 'dark' || theme === 'light' ? theme : 'system'
})

function stateFile(): string {
  return join(app.getPath('userData'), 'window-state.json')
}

function savedState(): WindowState | undefined {
  const state = readWindowState(stateFile())
  return state && { ...state, bounds: placeOnScreen(state.bounds, screen.getDisplayMatching(state.bounds).workArea) }
}

function rememberState(window: BrowserWindow): void {
  const save = () => writeWindowState(stateFile(), {
    bounds: window.getNormalBounds(),
    // A window that waits for its first show is not maximised yet, but will be.
    maximized: window.isMaximized() || isMaximizedOnShow,
  })
  let timer: NodeJS.Timeout | undefined
  const saveSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(save, SAVE_DELAY_MS)
  }
  window.on('resize', saveSoon)
  window.on('move', saveSoon)
  window.on('close', save)
  window.on('closed', () => clearTimeout(timer))
}

function hideInsteadOfClosing(window: BrowserWindow): void {
  window.on('close', (event) => {
    if (isQuitting) return
    event.preventDefault()
    if (!window.isFullScreen()) return window.hide()
    // A window hidden while full screen leaves an empty black space on macOS.
    window.once('leave-full-screen', () => window.hide())
    window.setFullScreen(false)
  })
}

/** The window only ever shows the app; every other address belongs to the user's browser. */
function keepToTheApp(window: BrowserWindow, onNavigate: (path: string) => void): void {
  window.webContents.setWindowOpenHandler(({ url }) => {
    const path = internalPath(url)
    if (path === null) openExternalUrl(url).catch(() => {})
    else onNavigate(path)
    return { action: 'deny' }
  })
  window.webContents.on('will-navigate', (event) => {
    if (isAppOrigin(event.url)) return
    event.preventDefault()
    openExternalUrl(event.url).catch(() => {})
  })
}

/**
 * A page that has unfinished work would otherwise refuse a reload or quit without a word. Whether it may go has to be
 * said at once, and a person takes longer: so it stays, and what was wanted happens again after a yes.
 */
function askBeforeLeaving(window: BrowserWindow, { mustNotAsk, onStay }: MainWindowOptions): void {
  let mayLeave = false
  let isAsking = false
  const stay = () => {
    stayOpen(true)
    onStay()
  }
  const ask = async () => {
    isAsking = true
    // The question hangs on the window, which may wait in the tray.
    showMainWindow()
    const { response } = await dialog.showMessageBox(window, {
      type: 'question',
      message: 'Прервать начатое?',
      detail: 'В окне ещё идёт работа, например скачивание файлов. Если продолжить, она прервётся.',
      buttons: ['Прервать', 'Остаться'],
      defaultId: 1,
      cancelId: 1,
    }).finally(() => { isAsking = false })
    if (response !== 0) return stay()
    mayLeave = true
    if (isQuitting) app.quit()
    else getMainWindow()?.webContents.reload()
  }
  window.webContents.on('did-finish-load', () => { mayLeave = false })
  window.webContents.on('will-prevent-unload', (event) => {
    // To prevent this event is to let the page go.
    if (mayLeave) event.preventDefault()
    else if (mustNotAsk()) stay()
    else if (!isAsking) void ask()
  })
}

/** A crashed page leaves an empty window, and closing that would only hide it. */
function reloadAfterCrash(window: BrowserWindow): void {
  let crashedAt = -Infinity
  window.webContents.on('render-process-gone', (_, { reason }) => {
    console.error('[vesk] страница упала:', reason)
    // One that falls again at once would otherwise do nothing else.
    setTimeout(() => getMainWindow()?.webContents.reload(), Date.now() - crashedAt < CRASH_PAUSE_MS ? CRASH_PAUSE_MS : 0)
    crashedAt = Date.now()
  })
}
