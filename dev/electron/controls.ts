import { app, noted, windowBrowser } from './app.ts'
import { BrowserWindow } from './browser-window.ts'
import { answers, asked } from './dialogs.ts'
import { Menu } from './menus.ts'
import { Notification } from './notifications.ts'
import { requestService } from './services-add-on.ts'
import { askPermission, spellChecker } from './session.ts'
import { handedOver, shortcuts } from './system.ts'
import { Tray } from './tray.ts'

/** What a test may see and do where a user would use the desktop around the page. */
export const controls = {
  /** The address for the test's own driver. */
  async debuggerUrl() {
    await app.whenReady()
    return windowBrowser().debuggerUrl()
  },

  windows: () => BrowserWindow.getAllWindows().map((window) => ({
    url: window.webContents.getURL(),
    bounds: window.getBounds(),
    isVisible: window.isVisible(),
    isFocused: window.isFocused(),
    isMinimized: window.isMinimized(),
    isMaximized: window.isMaximized(),
    options: window.options,
  })),
  closeWindow: () => void mainWindow().close(),
  minimizeWindow: () => mainWindow().minimize(),
  maximizeWindow: () => mainWindow().maximize(),
  blurWindow: () => mainWindow().blur(),
  moveWindow: (bounds: { x: number; y: number; width: number; height: number }) => mainWindow().setBounds(bounds),
  setFullScreen: (isFullScreen: boolean) => mainWindow().setFullScreen(isFullScreen),

  menu: () => Menu.application?.shown() ?? [],
  clickMenu: (...labels: string[]) => Menu.application?.click(...labels),
  /** Clicks the page with the other mouse button; what lies there is told by `facts`. */
  openContextMenu(facts: object) {
    Menu.opened = null
    mainWindow().webContents.emit('context-menu', {}, { ...NOTHING_THERE, ...facts })
    return (Menu.opened as Menu | null)?.shown() ?? null
  },
  clickContextMenu: (label: string) => Menu.opened?.click(label),

  tray: () => ({ tooltip: Tray.current?.tooltip, image: Tray.current?.image, menu: Tray.current?.menu?.shown() ?? [] }),
  clickTray: (label: string) => Tray.current?.menu?.click(label),

  notifications: () => Notification.shown.map(({ title, body }) => ({ title, body })),
  clickNotification: (index = 0) => Notification.shown[index]?.click(),

  /** Answers the next dialog: the chosen paths, or the number of a button. */
  answerDialog: (answer: string[] | number | null) => { answers.push(answer) },
  dialogs: () => asked,

  /** What a page of this address hears when it looks whether it may, and when it asks. */
  askPermission,

  /** The system opens a file with the app. */
  openFile: (path: string) => { app.emit('open-file', { preventDefault() {} }, path) },
  pressShortcut: (accelerator: string) => shortcuts.get(accelerator)?.(),
  shortcuts: () => [...shortcuts.keys()],
  /** The user picks the app in the services menu of macOS. */
  requestService,
  /** What the host handed to the system: `openExternal https://…`, `copy …`. */
  handedOver: () => handedOver,
  noted: () => ({ ...noted, spellChecker }),
  /** Something breaks in the host, and nobody takes care of it. */
  breakSomething() {
    setImmediate(() => { throw new Error('broken on purpose') })
    void Promise.reject(new Error('broken on purpose'))
  },
  quit: () => app.quit(),
}

export type Controls = typeof controls
export interface ControlCall { id: number; name: keyof Controls; args: unknown[] }
export interface ControlAnswer { id: number; value?: unknown; error?: string }

const NOTHING_THERE = {
  x: 0, y: 0, linkURL: '', mediaType: 'none', hasImageContents: false, isEditable: false, selectionText: '', misspelledWord: '',
  dictionarySuggestions: [], editFlags: { canCut: false, canCopy: false, canPaste: false, canSelectAll: false },
}

/** The first window is the app's own; others are helpers around it. */
function mainWindow(): BrowserWindow {
  const [window] = BrowserWindow.getAllWindows()
  if (!window) throw new Error('There is no window')
  return window
}

process.on('message', async ({ id, name, args }: ControlCall) => {
  const answer = (rest: Omit<ControlAnswer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await (controls[name] as (...args: unknown[]) => unknown)(...args) })
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) })
  }
})
// Whoever started us is gone, however it ended; Chromium follows when our pipe to it closes.
process.on('disconnect', () => process.exit())
