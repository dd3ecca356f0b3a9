import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { app, autoUpdater as systemUpdater } from 'electron'
import type { AppUpdater, BaseUpdater } from 'electron-updater'
import { replaceProgram } from './replace-program.ts'
import type { PackageKind, PackageUpdater } from './updates.ts'

const log = (message: unknown) => console.warn('[updates]', message)

/** Reads the release feed, checks and installs packages. Loaded with the first check: most starts need none of it. */
export function feedUpdater(configFile: string, packageKind: PackageKind): PackageUpdater {
  const isMac = process.platform === 'darwin'
  let loaded: AppUpdater | undefined
  /** The version that waits to take this one's place. */
  let fetched: string | undefined
  let onFailure: ((failure: Error) => void) | undefined

  const load = async () => {
    if (loaded) return loaded
    const { default: { autoUpdater } } = await import('electron-updater')
    autoUpdater.updateConfigPath = configFile
    autoUpdater.autoDownload = false
    autoUpdater.autoInstallOnAppQuit = isMac
    autoUpdater.allowDowngrade = false
    autoUpdater.logger = { info() {}, warn: log, error: log }
    autoUpdater.on('error', (failure) => onFailure?.(failure))
    return loaded = autoUpdater
  }

  /** Once for each version, as the app may stay open afterwards. False when it failed, and that was told. */
  const putInPlace = (): boolean => {
    if (!loaded || !fetched) return true
    if (packageKind === 'deb') {
      // The library takes one order in its life, and a newer version may have come since.
      Object.assign(loaded, { quitAndInstallCalled: false })
      if (!(loaded as BaseUpdater).install(true, false)) return false
    } else {
      try {
        replaceProgram(process.env.APPIMAGE!, fetched)
      } catch (error) {
        loaded.emit('error', error as Error)
        return false
      }
    }
    fetched = undefined
    return true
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
      const over = new AbortController()
      try {
        // A Mac looks at the signature afterwards, and may refuse it.
        const [[file]] = await Promise.all([
          updater.downloadUpdate(),
          isMac && once(systemUpdater, 'update-downloaded', { signal: over.signal }),
        ])
        fetched = file
      } finally {
        over.abort()
        updater.off('download-progress', listener)
      }
    },
    install(listener) {
      onFailure = listener
      if (isMac) loaded?.quitAndInstall()
      else if (putInPlace()) app.quit()
    },
    finish(startsAnew) {
      if (packageKind === 'appimage') putInPlace()
      if (!startsAnew || isMac) return
      if (packageKind === 'deb') app.relaunch()
      // This program's own path is in a folder that is gone once it ends.
      else spawn(process.env.APPIMAGE!, { detached: true, stdio: 'ignore' }).on('error', log).unref()
    },
  }
}
