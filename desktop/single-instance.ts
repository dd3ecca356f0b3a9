import { setTimeout as wait } from 'node:timers/promises'
import { app } from 'electron'
import { isReplacingOldVersion } from './app-updates.ts'
import { isQuittingNow, showMainWindow } from './main-window.ts'

const TRY_EVERY_MS = 250
const OLD_VERSION_LIMIT_MS = 15_000

/** True for the one process that may run; a later one has the first show its window. */
export async function isOnlyInstance(): Promise<boolean> {
  let isOnly = app.requestSingleInstanceLock()
  // The new version is started before the old one has quite closed, and must not give way to it.
  const end = Date.now() + OLD_VERSION_LIMIT_MS
  while (!isOnly && isReplacingOldVersion() && Date.now() < end) {
    await wait(TRY_EVERY_MS)
    isOnly = app.requestSingleInstanceLock()
  }
  if (isOnly) app.on('second-instance', () => { if (!isQuittingNow()) showMainWindow() })
  return isOnly
}
