import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { app, autoUpdater, ipcMain, session } from 'electron'
import { buildAppMenu } from './app-menu.ts'
import { isAppOrigin } from './app-origin.ts'
import { isQuietUpdate, putOffUpdate, relaunchMode, startUpdates } from './app-updates.ts'
import { openedAtLogin } from './autostart.ts'
import { emit, setupIpc } from './commands.ts'
import { startDevice, stopDevice } from './device.ts'
import { APP_ID, APP_NAME, APP_VERSION, CONTOUR, OWN_DATA_FOLDER } from './identity.ts'
import { createMainWindow, getMainWindow, isAppFrame, markQuitting, showMainWindow } from './main-window.ts'
import './notifications.ts'
import './oauth.ts'
import { hasPendingFiles, listenOpenFiles } from './opened-files.ts'
import { setupPermissions } from './permissions.ts'
import { setupQuick, showQuick } from './quick-ask.ts'
import './saved-files.ts'
import { registerAppScheme, serveApp } from './scheme.ts'
import { setupServices } from './services.ts'
import { isOnlyInstance } from './single-instance.ts'
import { surviveFailures } from './survive-failures.ts'
import './system.ts'
import { createTray, setTrayStatus } from './tray.ts'

app.setName(APP_NAME)
const dataFolder = OWN_DATA_FOLDER ?? join(app.getPath('appData'), APP_ID)
// The shell doesn't make it, and the first start of all could not take its lock there.
mkdirSync(dataFolder, { recursive: true, mode: 0o700 })
app.setPath('userData', dataFolder)
registerAppScheme()
listenOpenFiles()

if (await isOnlyInstance()) {
  app.whenReady().then(start).catch((error: unknown) => {
    console.error('[vesk] старт не удался', error)
    quit()
  })
} else {
  app.quit()
}

/** Each command was registered as its module loaded, so the page never calls one that isn't there yet. */
function start(): void {
  surviveFailures()
  serveApp(join(app.getAppPath(), '.output', 'public'))
  setupPermissions(isAppOrigin)
  setupIpc(ipcMain, isAppFrame, (event, payload) => getMainWindow()?.webContents.send('vesk:event', event, payload))
  startUpdates()

  app.setAboutPanelOptions({ applicationName: APP_NAME, applicationVersion: APP_VERSION, version: CONTOUR === 'prod' ? '' : CONTOUR })
  buildAppMenu({ openSettings, showWindow: showMainWindow })
  createTray({ showWindow: showMainWindow, quickAsk: () => showQuick(), quit })

  createMainWindow({
    hidden: startsHidden(),
    onNavigate: (path) => emit('app://navigate', path),
    onCopyLink: (path) => emit('app://copy-link', path),
    mustNotAsk: isQuietUpdate,
    onStay: putOffUpdate,
  })
  if (process.platform === 'darwin') setupQuick()
  setupServices()
  if (process.platform === 'linux') session.defaultSession.setSpellCheckerLanguages(['ru', 'en-US'])

  app.on('activate', showMainWindow)
  // Unheard, it would end the app, which goes on in the tray.
  app.on('window-all-closed', () => {})
  app.on('before-quit', markQuitting)
  // An update of a Mac closes the windows first.
  autoUpdater.on('before-quit-for-update', markQuitting)
  // Not before every window has closed: a user who then stays keeps the link.
  app.on('will-quit', stopDevice)
  startDevice(({ statusText }) => setTrayStatus(statusText))
}

function startsHidden(): boolean {
  const mode = relaunchMode()
  if (hasPendingFiles()) return false
  return mode ? mode === 'tray' : app.isPackaged && openedAtLogin()
}

function openSettings(): void {
  showMainWindow()
  emit('app://open-settings')
}

function quit(): void {
  markQuitting()
  app.quit()
}
