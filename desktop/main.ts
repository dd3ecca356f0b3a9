import { join } from 'node:path'
import { app, ipcMain } from 'electron'
import { setupIpc } from './commands.ts'
import { APP_ID, APP_NAME } from './identity.ts'
import { createMainWindow, getMainWindow, isAppFrame, markQuitting, showMainWindow } from './main-window.ts'
import { registerAppScheme, serveApp } from './scheme.ts'
import './system.ts'

app.setName(APP_NAME)
app.setPath('userData', join(app.getPath('appData'), APP_ID))
registerAppScheme()

if (app.requestSingleInstanceLock()) {
  app.on('second-instance', showMainWindow)
  app.whenReady().then(start).catch((error: unknown) => {
    console.error('[vesk] старт не удался', error)
    app.quit()
  })
} else {
  app.quit()
}

function start(): void {
  serveApp(join(app.getAppPath(), '.output', 'public'))
  setupIpc(ipcMain, isAppFrame, (event, payload) => getMainWindow()?.webContents.send('vesk:event', event, payload))
  createMainWindow({ hidden: false })
  app.on('activate', showMainWindow)
  app.on('before-quit', markQuitting)
}
