import { join } from 'node:path'
import { app, BrowserWindow, nativeTheme } from 'electron'
import type { WebFrameMain } from 'electron'
import { APP_URL, DEV_SERVER, isAppOrigin } from './app-origin.ts'
import { command } from './commands.ts'
import { APP_NAME } from './identity.ts'

const BACKGROUND = { light: '#faf9f5', dark: '#171717' }
const REVEAL_FALLBACK_MS = 4000

let mainWindow: BrowserWindow | null = null
let isRevealPending = false
let isQuitting = false

export function createMainWindow({ hidden }: { hidden: boolean }): void {
  const window = new BrowserWindow({
    show: false,
    title: APP_NAME,
    width: 1280,
    height: 820,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: nativeTheme.shouldUseDarkColors ? BACKGROUND.dark : BACKGROUND.light,
    webPreferences: {
      preload: join(app.getAppPath(), 'desktop', 'preload.cjs'),
      contextIsolation: true, sandbox: true, nodeIntegration: false, spellcheck: true,
    },
  })
  mainWindow = window
  window.on('close', (event) => {
    if (isQuitting) return
    event.preventDefault()
    window.hide()
  })
  window.on('closed', () => { mainWindow = null })
  void window.loadURL(DEV_SERVER || APP_URL)

  if (hidden) return
  isRevealPending = true
  setTimeout(onAppReady, REVEAL_FALLBACK_MS)
}

export function getMainWindow(): BrowserWindow | null {
  return mainWindow && !mainWindow.isDestroyed() ? mainWindow : null
}

export function showMainWindow(): void {
  isRevealPending = false
  const window = getMainWindow()
  if (!window) return
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/** The page has painted. A window that started hidden stays hidden. */
export function onAppReady(): void {
  if (isRevealPending) showMainWindow()
}

export function markQuitting(): void { isQuitting = true }
export function unmarkQuitting(): void { isQuitting = false }

/** Only the main window's own page may give commands: no frame inside it and no other window. */
export function isAppFrame(frame: WebFrameMain | null): boolean {
  return frame !== null && frame === getMainWindow()?.webContents.mainFrame && isAppOrigin(frame.url)
}

command('app_ready', onAppReady)
command('app_focus', showMainWindow)
