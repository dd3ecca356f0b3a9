/*
 * Plays an update through without installing anything: the host sets a feed, a check downloads
 * what that feed names and drops the bytes, and the outcome goes out as events on one shared
 * emitter. Both download and install end in `answer`, where the settings can make either step fail
 * instead.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { app, closeWindows } from './app.ts'
import { partOf } from './part.ts'
import { settings } from './settings.ts'

const events = new EventEmitter()
let feed: Electron.FeedURLOptions

/** In place of the part of macOS that fetches an update once more, looks at its signature and puts it in place. */
export const autoUpdater = partOf<Electron.AutoUpdater>('autoUpdater', Object.assign(events, {
  setFeedURL(options: Electron.FeedURLOptions) { feed = options },
  checkForUpdates: () => void fetchUpdate().then(() => answer('download', () => events.emit('update-downloaded')), (error) => events.emit('error', error)),
  quitAndInstall() {
    events.emit('before-quit-for-update')
    // A false from `closeWindows` ends it here, with `before-quit-for-update` already sent.
    void closeWindows().then((areClosed) => { if (areClosed) answer('install', () => app.quit()) })
  },
}) as unknown as Partial<Electron.AutoUpdater>)

async function fetchUpdate(): Promise<void> {
  const { url } = await (await fetch(feed.url, { headers: feed.headers })).json() as { url: string }
  await (await fetch(url)).arrayBuffer()
}

function answer(step: 'download' | 'install', goOn: () => void): void {
  if (settings.updateFailsAt === step) events.emit('error', new Error('Code signature did not pass validation'))
  else goOn()
}
