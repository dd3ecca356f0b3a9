/**
 * Stands in for the `electron` module where its program can't be had. The host's own code runs unchanged: windows are
 * pages of the system's Chromium, and what only a desktop shows is kept as data that `controls.ts` lets a test use.
 */
import type * as Electron from 'electron'
import { app } from './app.ts'
import { BrowserWindow as StandInWindow } from './browser-window.ts'
import './controls.ts'
import { ipcMain } from './ipc.ts'
import { partOf } from './part.ts'
import { net, protocol } from './protocol.ts'
import { settings } from './settings.ts'

const nativeTheme = partOf<Electron.NativeTheme>('nativeTheme', { shouldUseDarkColors: settings.isDark, themeSource: 'system' })
const shell = partOf<Electron.Shell>('shell', { async openExternal() {} })
const BrowserWindow = StandInWindow as unknown as typeof Electron.BrowserWindow

const electron = { app, BrowserWindow, ipcMain, nativeTheme, net, protocol, shell } satisfies Partial<typeof Electron>

export { app, BrowserWindow, ipcMain, nativeTheme, net, protocol, shell }
export default electron
