import type { AppUpdater } from 'electron-updater'
import type { PackageUpdater } from './updates.ts'

const log = (message: unknown) => console.warn('[updates]', message)

/** Reads the release feed, checks and installs packages. Loaded with the first check: most starts need none of it. */
export function feedUpdater(configFile: string, installsOnQuit: boolean): PackageUpdater {
  let loaded: AppUpdater | undefined
  const load = async () => {
    if (loaded) return loaded
    const { default: { autoUpdater } } = await import('electron-updater')
    autoUpdater.updateConfigPath = configFile
    autoUpdater.autoDownload = false
    autoUpdater.autoInstallOnAppQuit = installsOnQuit
    autoUpdater.allowDowngrade = false
    autoUpdater.logger = { info() {}, warn: log, error: log }
    // Each failure also rejects the call that met it; unheard, the event would end the app.
    autoUpdater.on('error', () => {})
    return loaded = autoUpdater
  }

  return {
    async check() {
      const found = await (await load()).checkForUpdates()
      return found?.isUpdateAvailable ? found.updateInfo.version : null
    },
    async download(onProgress) {
      const updater = await load()
      const listener = ({ percent }: { percent: number }) => onProgress(percent / 100)
      updater.on('download-progress', listener)
      try {
        await updater.downloadUpdate()
      } finally {
        updater.off('download-progress', listener)
      }
    },
    install() {
      if (!loaded) return new Error('Обновление ещё не скачано')
      let failure: Error | undefined
      const listener = (error: Error) => { failure = error }
      loaded.on('error', listener)
      loaded.quitAndInstall(true, true)
      loaded.off('error', listener)
      return failure
    },
  }
}
