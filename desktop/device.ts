/*
 * Ties the device service to Electron: it supplies folders, encryption, dialogs, notifications and
 * network access, and offers the service's actions to the interface as commands. The commands
 * register as the module loads, but the service exists only after startDevice, so each command
 * first goes through ready, which fails before that call and otherwise waits for the start to
 * finish. Changes flow the other way, from the service to the interface and then to the caller of
 * startDevice.
 */
import { join } from 'node:path'
import { getCACertificates, setDefaultCACertificates } from 'node:tls'
import { app, dialog, net, Notification, safeStorage, shell } from 'electron'
import type { OpenDialogOptions } from 'electron'
import type { DeviceSnapshot } from '../code-protocol/device-state.ts'
import { localTools } from './bridge/local-tools.ts'
import { IS_LINUX } from './bridge/platform.ts'
import { DeviceService } from './bridge/service.ts'
import type { Seal } from './bridge/store.ts'
import { command, emit, stringArg } from './commands.ts'
import { APP_ID, APP_NAME, APP_VERSION, VESK_ENDPOINTS } from './identity.ts'
import { getMainWindow, showMainWindow } from './main-window.ts'

const CLIENT_NAME = IS_LINUX ? '@vesk-ai/code-linux' : '@vesk-ai/code-mac'

let service: DeviceService | undefined
/** Kept, or a later click on it would be lost. */
let notice: Notification | undefined

/** Starts this computer's link to the account. The interface hears of every change, and then `onUpdate`. */
export function startDevice(onUpdate: (snapshot: DeviceSnapshot) => void): void {
  // Comes first, as a new default list counts only for TLS connections that Node opens afterwards.
  trustSystemCertificates()
  service = new DeviceService({
    dataDir: join(app.getPath('userData'), 'bridge'),
    runtimeDir: join(app.getPath('appData'), `${APP_ID}.runtime`),
    box,
    target: VESK_ENDPOINTS,
    client: { name: CLIENT_NAME, version: APP_VERSION, platform: `${process.platform}-${process.arch}` },
    tools: localTools,
    // Goes through Chromium's network stack, which follows the system's proxy settings, unlike
    // Node's own fetch.
    fetch: (url, init) => net.fetch(url, init),
    onUpdate: (snapshot) => {
      emit('bridge://snapshot', snapshot)
      onUpdate(snapshot)
    },
    pickFolder,
    notify,
  })
  // Not awaited, so the app goes on meanwhile; without the catch a failed start would be an
  // unhandled rejection.
  service.start().catch((error: unknown) => console.error('[device] старт не удался', error))
}

export function stopDevice(): void {
  service?.shutdown()
}

/** A tool call or a background job runs: no time for an update. */
export function deviceBusy(): boolean {
  return service?.busy ?? false
}

command('bridge_snapshot', async () => (await ready()).snapshot())
command('bridge_link', async (args) => (await ready()).link(stringArg(args, 'userToken')))
command('bridge_unlink', async () => (await ready()).unlink())
command('bridge_pick_folder', async () => (await ready()).pickFolder())
command('bridge_remove_folder', async (args) => (await ready()).removeFolder(stringArg(args, 'id')))
// Only a real true pauses; a missing value or the text "true" resumes.
command('bridge_set_paused', async ({ paused }) => (await ready()).setPaused(paused === true))
command('bridge_open_folder', async (args) => {
  const device = await ready()
  const root = stringArg(args, 'root')
  // The path comes from the interface, and openPath would open a file or program just as readily,
  // so only a connected folder gets through.
  if (!device.hasFolder(root)) throw new Error('Папка не подключена')
  const failure = await shell.openPath(root)
  // openPath doesn't reject when it fails: it resolves with the error's text, which is empty on
  // success.
  if (failure) throw new Error(failure)
})

async function ready(): Promise<DeviceService> {
  if (!service) throw new Error('Устройство ещё не запущено')
  await service.whenStarted()
  return service
}

/** A locked key store asks for its password: nothing here may wait for that but the device link. */
const box: Seal = {
  async encrypt(text) {
    if (!await safeStorage.isAsyncEncryptionAvailable()) throw new Error('Связка ключей недоступна — токен устройства негде сохранить')
    return (await safeStorage.encryptStringAsync(text)).toString('base64')
  },
  async decrypt(sealed) {
    const { result } = await safeStorage.decryptStringAsync(Buffer.from(sealed, 'base64'))
    return result
  },
}

/** Companies have certificates of their own, which the user's system knows and our runtime does not. */
function trustSystemCertificates(): void {
  try {
    // This replaces the whole list, so the bundled roots must be passed along with the system's;
    // the Set drops those found in both.
    setDefaultCACertificates([...new Set([...getCACertificates('bundled'), ...getCACertificates('system')])])
  } catch (error) {
    // A failure here is only logged, and the device starts with the list it had.
    console.error('[device] системные корни доверия не подключены', error)
  }
}

async function pickFolder(message: string): Promise<string | undefined> {
  showMainWindow()
  const options: OpenDialogOptions = { title: 'Папка для ассистента', message, buttonLabel: 'Подключить', properties: ['openDirectory', 'createDirectory'] }
  // Looked up after showMainWindow, so that the dialog can attach to the window just shown;
  // without one it stands alone.
  const window = getMainWindow()
  const { canceled, filePaths } = await (window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options))
  return canceled ? undefined : filePaths[0]
}

function notify(body: string): void {
  // A user who has the window in focus needs no notification.
  if (getMainWindow()?.isFocused() || !Notification.isSupported()) return
  notice = new Notification({ title: APP_NAME, body })
  notice.on('click', showMainWindow)
  notice.show()
}
