/**
 * Stands in for the `electron` module where its program can't be had. The host's own code runs unchanged: windows are
 * pages of the system's Chromium, and what only a desktop shows is kept as data that `controls.ts` lets a test use.
 */
import type * as Electron from 'electron'
import { app } from './app.ts'
import { autoUpdater } from './auto-updater.ts'
import { BrowserWindow as WindowStandIn } from './browser-window.ts'
import { dialog } from './dialogs.ts'
import { ipcMain } from './ipc.ts'
import { Menu as MenuStandIn } from './menus.ts'
import { Notification as NotificationStandIn } from './notifications.ts'
import { net, protocol } from './protocol.ts'
import { session } from './session.ts'
import { clipboard, globalShortcut, safeStorage, screen, shell, systemPreferences } from './system.ts'
import { nativeTheme } from './theme.ts'
import { nativeImage, Tray as TrayStandIn } from './tray.ts'

// Classes with the members that the host uses, under the types of the whole ones.
const BrowserWindow = WindowStandIn as unknown as typeof Electron.BrowserWindow
const Menu = MenuStandIn as unknown as typeof Electron.Menu
const Notification = NotificationStandIn as unknown as typeof Electron.Notification
const Tray = TrayStandIn as unknown as typeof Electron.Tray

const electron = {
  app, autoUpdater, BrowserWindow, clipboard, dialog, globalShortcut, ipcMain, Menu, nativeImage, nativeTheme, net, Notification, protocol,
  safeStorage, screen, session, shell, systemPreferences, Tray,
} satisfies Partial<typeof Electron>

export {
  app, autoUpdater, BrowserWindow, clipboard, dialog, globalShortcut, ipcMain, Menu, nativeImage, nativeTheme, net, Notification, protocol,
  safeStorage, screen, session, shell, systemPreferences, Tray,
}
export default electron
