import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { app, BrowserWindow, globalShortcut, ipcMain, protocol, screen } from 'electron'
import { emit } from './commands.ts'
import { ownInlineOnly } from './content-policy.ts'
import { getMainWindow, showMainWindow } from './main-window.ts'
import { QUICK_SCHEME } from './scheme.ts'

const QUICK_SHORTCUT = 'Alt+Space'
export const QUICK_SHORTCUT_LABEL = '⌥Space'

const WIDTH = 680
const MIN_HEIGHT = 84
const MAX_HEIGHT = 300
/** How far below the top of the screen the panel hangs, as a share of its height. */
const TOP_SHARE = 0.22
const MAX_QUOTE_LENGTH = 20_000
const MAX_QUESTION_LENGTH = 100_000
const BLUR_LIMIT_MS = 150

let panel: BrowserWindow | null = null
let panelLoaded: Promise<void> | undefined

/** A small panel over all other programs that takes one question for a new chat. Only macOS has it. */
export function setupQuick(): void {
  protocol.handle(QUICK_SCHEME, quickPage)
  ipcMain.on('vesk:quick', (event, action: unknown, value: unknown) => {
    if (panel && event.senderFrame === panel.webContents.mainFrame) takeMessage(panel, action, value)
  })
  // Made at once, so that the first show is instant.
  panel = createPanel()
  if (!globalShortcut.register(QUICK_SHORTCUT, toggleQuick)) {
    console.warn('[quick] Alt+Space занято другим приложением — быстрое окно только из строки меню')
  }
  app.on('will-quit', () => globalShortcut.unregisterAll())
}

export function showQuick(quote?: string): void {
  panel ??= createPanel()
  const { workArea } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint())
  const [width = WIDTH, height = MIN_HEIGHT] = panel.getSize()
  panel.setBounds({
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + workArea.height * TOP_SHARE),
    width,
    height,
  })
  panel.show()
  panel.focus()
  // The services menu may have started the app with its text, before the page can hear of it.
  void panelLoaded?.then(() => panel?.webContents.send('vesk:quick-show', quote?.trim().slice(0, MAX_QUOTE_LENGTH) || null))
}

export function toggleQuick(): void {
  if (panel?.isVisible()) panel.hide()
  else showQuick()
}

function createPanel(): BrowserWindow {
  const window = new BrowserWindow({
    width: WIDTH,
    height: MIN_HEIGHT,
    show: false,
    type: 'panel',
    frame: false,
    transparent: true,
    vibrancy: 'popover',
    visualEffectState: 'active',
    hasShadow: true,
    roundedCorners: true,
    resizable: false,
    movable: true,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
    webPreferences: {
      preload: join(app.getAppPath(), 'desktop', 'quick-preload.cjs'),
      contextIsolation: true, sandbox: true, nodeIntegration: false, spellcheck: true,
    },
  })
  // A panel needs no other kind of process for that, and the change would take the app's icon out of the Dock.
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true })
  window.on('blur', () => window.hide())
  window.on('closed', () => { panel = null })
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  window.webContents.on('will-navigate', (event) => event.preventDefault())
  panelLoaded = window.loadURL(`${QUICK_SCHEME}://ask/`).catch((error: unknown) => console.error('[quick]', error))
  return window
}

async function quickPage(): Promise<Response> {
  const html = await readFile(join(app.getAppPath(), 'assets', 'quick-ask.html'), 'utf8')
  return new Response(html, { headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': ownInlineOnly(html) } })
}

function takeMessage(window: BrowserWindow, action: unknown, value: unknown): void {
  if (action === 'hide') window.hide()
  if (action === 'resize' && Number.isFinite(value)) resize(window, value as number)
  if (action === 'submit' && typeof value === 'string' && value.trim()) void submit(window, value.trim())
}

function resize(window: BrowserWindow, wanted: number): void {
  const height = Math.min(Math.max(Math.ceil(wanted), MIN_HEIGHT), MAX_HEIGHT)
  const [width = WIDTH, current] = window.getSize()
  if (height !== current) window.setSize(width, height)
}

async function submit(window: BrowserWindow, question: string): Promise<void> {
  window.hide()
  emit('app://quick-ask', question.slice(0, MAX_QUESTION_LENGTH))
  await leaveField()
  showMainWindow()
}

/** A field that has the focus in the main window would keep it, and the new chat's own would not get it. */
async function leaveField(): Promise<void> {
  const blurred = getMainWindow()?.webContents.executeJavaScript('document.activeElement?.blur()').catch(() => {})
  await Promise.race([blurred, new Promise((resolve) => setTimeout(resolve, BLUR_LIMIT_MS))])
}
