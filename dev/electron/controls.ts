import { app, windowBrowser } from './app.ts'
import { BrowserWindow } from './browser-window.ts'

/** What a test may ask and do where a user would use the desktop around the page. */
export const controls = {
  /** The address for the test's own driver. */
  async debuggerUrl() {
    await app.whenReady()
    return windowBrowser().debuggerUrl()
  },
  windows: () => BrowserWindow.getAllWindows().map((window) => ({
    title: window.options.title ?? '',
    url: window.webContents.getURL(),
    isVisible: window.isVisible(),
    isFocused: window.isFocused(),
    isMinimized: window.isMinimized(),
  })),
  closeWindow() { BrowserWindow.getAllWindows()[0]?.close() },
  minimizeWindow() { BrowserWindow.getAllWindows()[0]?.minimize() },
  quit() { app.quit() },
}

export type Controls = typeof controls
export interface ControlCall { id: number; name: keyof Controls; args: unknown[] }
export interface ControlAnswer { id: number; value?: unknown; error?: string }

process.on('message', async ({ id, name, args }: ControlCall) => {
  const answer = (rest: Omit<ControlAnswer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await (controls[name] as (...args: unknown[]) => unknown)(...args) })
  } catch (error) {
    answer({ error: String(error) })
  }
})
// Whoever started us is gone, however it ended; Chromium follows when our pipe to it closes.
process.on('disconnect', () => process.exit())
