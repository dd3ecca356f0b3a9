import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { app, autoUpdater as systemUpdater } from 'electron'
import type { AppUpdater } from 'electron-updater'
import { APP_IMAGE } from './app-image.ts'
import { installDeb } from './install-deb.ts'
import { replaceProgram } from './replace-program.ts'
import type { PackageKind, PackageUpdater } from './updates.ts'

const log = (message: unknown) => console.warn('[updates]', message)

/** Reads the release feed, checks and installs packages. Loaded with the first check: most starts need none of it. */
export function feedUpdater(configFile: string, packageKind: PackageKind): PackageUpdater {
  const isMac = process.platform === 'darwin'
  let loaded: AppUpdater | undefined
  /** The package that waits to take this version's place: once, as the app may stay open afterwards. */
  let fetched: string | undefined

  const load = async () => {
    if (loaded) return loaded
    const { default: { autoUpdater } } = await import('electron-updater')
    autoUpdater.updateConfigPath = configFile
    autoUpdater.autoDownload = false
    autoUpdater.autoInstallOnAppQuit = isMac
    autoUpdater.allowDowngrade = false
    autoUpdater.logger = { info() {}, warn: log, error: log }
    return loaded = autoUpdater
  }

  const replaceAppImage = () => {
    if (fetched) replaceProgram(APP_IMAGE!, fetched)
    fetched = undefined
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
      // It makes room for the new package first.
      fetched = undefined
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
    async install() {
      if (isMac) {
        // It quits by itself, or says sooner or later why not.
        const refusal = once(systemUpdater, 'error')
        loaded!.quitAndInstall()
        throw (await refusal)[0]
      }
      if (packageKind === 'appimage') replaceAppImage()
      else if (fetched) await installDeb(fetched)
      fetched = undefined
    },
    finish(startsAnew) {
      try {
        if (packageKind === 'appimage') replaceAppImage()
      } catch (error) {
        log(error)
      }
      // A package that still waits has changed nothing.
      if (!startsAnew || isMac || fetched) return
      if (packageKind === 'deb') app.relaunch()
      else spawn(APP_IMAGE!, { detached: true, stdio: 'ignore' }).on('error', log).unref()
    },
  }
}
