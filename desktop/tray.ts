import { join } from 'node:path'
import { app, Menu, nativeImage, Tray } from 'electron'
import type { MenuItemConstructorOptions, NativeImage } from 'electron'
import { APP_NAME } from './identity.ts'
import { QUICK_SHORTCUT_LABEL } from './quick-ask.ts'

export interface TrayActions { showWindow: () => void; quickAsk: () => void; quit: () => void }

const LINUX_ICON_SIZE = 32

let tray: Tray | undefined
let trayActions: TrayActions
let status = ''

export function createTray(actions: TrayActions): void {
  trayActions = actions
  tray = new Tray(trayImage())
  tray.setToolTip(APP_NAME)
  tray.setContextMenu(trayMenu())
  // Some Linux desktops keep the menu for the other mouse button.
  if (process.platform === 'linux') tray.on('click', actions.showWindow)
}

/** What the device link says of this computer. */
export function setTrayStatus(text: string): void {
  if (text === status) return
  status = text
  tray?.setContextMenu(trayMenu())
}

function trayImage(): NativeImage {
  const assets = join(app.getAppPath(), 'assets')
  if (process.platform !== 'darwin') {
    return nativeImage.createFromPath(join(assets, 'icon.png')).resize({ width: LINUX_ICON_SIZE, height: LINUX_ICON_SIZE, quality: 'best' })
  }
  const image = nativeImage.createFromPath(join(assets, 'trayTemplate.png'))
  // The system then colours it for a light or dark menu bar.
  image.setTemplateImage(true)
  return image
}

function trayMenu(): Menu {
  const { showWindow, quickAsk, quit } = trayActions
  const statusLine: MenuItemConstructorOptions[] = [{ label: `Этот компьютер: ${status}`, enabled: false }, { type: 'separator' }]
  return Menu.buildFromTemplate([
    ...(status ? statusLine : []),
    { label: `Открыть ${APP_NAME}`, click: showWindow },
    // The shortcut stands in the label, because it works everywhere and not only in this menu.
    ...(process.platform === 'darwin' ? [{ label: `Быстрый вопрос    ${QUICK_SHORTCUT_LABEL}`, click: quickAsk }] : []),
    { type: 'separator' },
    { label: 'Выйти', click: quit },
  ])
}
