/*
 * Turns starting at login on and off and tells whether it is on. macOS keeps this as a login item;
 * elsewhere the presence of a `.desktop` file is the whole state. The flag written into that file
 * is also how the process later knows that it was started at login.
 */
import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { app } from 'electron'
import { APP_IMAGE } from './app-image.ts'
import { desktopEntry, HIDDEN_FLAG } from './autostart-entry.ts'
import { command } from './commands.ts'
import { APP_ID, APP_NAME } from './identity.ts'

/**
 * In development `process.execPath` is the bare Electron program, which would start without this
 * app, so only a packaged app may register itself.
 */
export async function setAutostart(enabled: boolean): Promise<void> {
  if (!app.isPackaged) throw new Error('Автозапуск доступен только в установленном приложении')
  if (process.platform === 'darwin') {
    app.setLoginItemSettings({ openAtLogin: enabled, type: 'mainAppService' })
    return
  }
  const file = entryFile()
  // `force` makes a missing file no error, so turning autostart off twice is fine.
  if (!enabled) return rm(file, { force: true })
  await mkdir(dirname(file), { recursive: true })
  // Inside an AppImage `execPath` points into a folder that won't exist at the next login, so the
  // image file itself is named.
  await writeFile(file, desktopEntry(APP_NAME, APP_IMAGE ?? process.execPath))
}

export function autostartEnabled(): boolean {
  if (process.platform === 'darwin') return app.getLoginItemSettings({ type: 'mainAppService' }).openAtLogin
  // Only the file's presence counts; its content isn't read.
  return existsSync(entryFile())
}

/** Whether the system started this process as the user signed in. */
export function openedAtLogin(): boolean {
  if (process.platform === 'darwin') return app.getLoginItemSettings({ type: 'mainAppService' }).wasOpenedAtLogin
  return process.argv.includes(HIDDEN_FLAG)
}

command('autostart_enabled', autostartEnabled)
command('autostart_set', ({ enabled }) => setAutostart(enabled === true))

function entryFile(): string {
  return join(app.getPath('appData'), 'autostart', `${APP_ID}.desktop`)
}
