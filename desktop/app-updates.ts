/*
 * Connects the update logic to the running app: one shared `Updates` object gets its view of the
 * window, the device and quitting, and its actions are registered as commands. `startUpdates`
 * creates that object. Before that the commands throw, while the quiet check answers false and
 * putting off does nothing. The relaunch mark is looked up through the user data folder, so those
 * functions don't depend on the object.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from 'electron'
import { APP_IMAGE } from './app-image.ts'
import { command, emit } from './commands.ts'
import { deviceBusy } from './device.ts'
import { feedUpdater } from './feed-updater.ts'
import { APP_VERSION, VESK_ENDPOINTS } from './identity.ts'
import { getMainWindow, stayOpen } from './main-window.ts'
import { readRelaunchMark, takeRelaunchMark } from './relaunch-mark.ts'
import type { RelaunchMode } from './relaunch-mark.ts'
import { relaunchFile, Updates } from './updates.ts'
import type { PackageKind } from './updates.ts'

/**
 * Found once, as the module loads; `startUpdates` uses it both to decide on support and to set up
 * the feed.
 */
const packageKind = findPackageKind()
let updates: Updates | undefined

/**
 * Call it once: a second call would replace the object and add another `will-quit` listener. A
 * null package kind rules updates out on Linux only; on other platforms it is the normal value.
 */
export function startUpdates(): void {
  updates = new Updates({
    isSupported: app.isPackaged && VESK_ENDPOINTS.updatesUrl !== '' && (process.platform !== 'linux' || packageKind !== null),
    packageKind,
    version: APP_VERSION,
    dataFolder: app.getPath('userData'),
    packages: feedUpdater(join(app.getAppPath(), 'app-update.yml'), packageKind),
    // No window counts as a hidden one.
    isWindowVisible: () => getMainWindow()?.isVisible() ?? false,
    isDeviceBusy: deviceBusy,
    quit: () => app.quit(),
    stayOpen: (mode) => stayOpen(mode === 'tray'),
    onChange: (state) => emit('updates://state', state),
  })
  // `will-quit` comes after the windows have closed, so a quit that was stopped before that
  // doesn't reach `finish`.
  app.on('will-quit', () => updates?.finish())
}

/** The app quits for an update that nobody asked for. */
export function isQuietUpdate(): boolean {
  return updates?.isQuiet ?? false
}

/** An install wanted to quit, but the page has unfinished work. */
export function putOffUpdate(): void {
  updates?.stay()
}

/** Whether an update is putting this process in the place of one that still closes. */
export function isReplacingOldVersion(): boolean {
  return readRelaunchMark(relaunchFile(app.getPath('userData'))) !== undefined
}

/** How an update that just ran wants the app to come back. */
export function relaunchMode(): RelaunchMode | undefined {
  return takeRelaunchMark(relaunchFile(app.getPath('userData')))
}

command('updates_state', () => started().state)
// Anything but a literal `true` turns automatic updates off.
command('updates_set_auto', ({ enabled }) => started().setAuto(enabled === true))
command('updates_check', () => started().check())
command('updates_install', () => started().install('window'))
command('updates_install_idle', () => started().installIdle())

function started(): Updates {
  if (!updates) throw new Error('Обновления ещё не запущены')
  return updates
}

/**
 * A running AppImage is recognised before the `package-type` file is looked at. That file has to
 * read `deb` once trimmed; with another text, or without the file, the kind stays unknown.
 */
function findPackageKind(): PackageKind {
  if (process.platform !== 'linux') return null
  if (APP_IMAGE) return 'appimage'
  const file = join(process.resourcesPath, 'package-type')
  return existsSync(file) && readFileSync(file, 'utf8').trim() === 'deb' ? 'deb' : null
}
