/*
 * Plays the parts of the operating system that the host reaches through Electron, and keeps what
 * was asked of it where it can be looked up. Links, paths and copied text end up in `handedOver`,
 * accepted shortcuts in `shortcuts`, and outside headless mode links and paths are really opened
 * as well. Displays are built from the settings on each call. Sealed text depends on a key file in
 * the app's user data folder, so it can be opened only while that file stays the same.
 */
import { spawn } from 'node:child_process'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type * as Electron from 'electron'
import { app } from './app.ts'
import { partOf } from './part.ts'
import { settings } from './settings.ts'

/** What the host handed to the system, in order: `openExternal https://…`, `copy …`. */
export const handedOver: string[] = []
/**
 * Keyed by accelerator; whoever holds the map can call the callback as if the keys had been
 * pressed.
 */
export const shortcuts = new Map<string, () => void>()

export const shell = partOf<Electron.Shell>('shell', {
  async openExternal(url) { open('openExternal', url) },
  showItemInFolder(path) { handedOver.push(`showItemInFolder ${path}`) },
  async openPath(path) {
    open('openPath', path)
    return ''
  },
  beep() {},
})

export const clipboard = partOf<Electron.Clipboard>('clipboard', {
  async writeText(text) { handedOver.push(`copy ${text}`) },
})

export const globalShortcut = partOf<Electron.GlobalShortcut>('globalShortcut', {
  register(accelerator, callback) {
    // A taken shortcut is reported by returning false, not by throwing, and leaves no entry in the
    // map.
    if (settings.busyShortcuts.includes(String(accelerator))) return false
    shortcuts.set(String(accelerator), callback)
    return true
  },
  unregisterAll() { shortcuts.clear() },
})

export const systemPreferences = partOf<Electron.SystemPreferences>('systemPreferences', {
  askForMediaAccess: async () => true,
})

export const screen = partOf<Electron.Screen>('screen', {
  getAllDisplays: () => displays(),
  getPrimaryDisplay: () => displays()[0]!,
  getCursorScreenPoint: () => ({ x: 0, y: 0 }),
  getDisplayNearestPoint: () => displays()[0]!,
  // The one that shares most with the rectangle, else the first.
  getDisplayMatching: (bounds) => displays().toSorted((one, other) => shared(other.workArea, bounds) - shared(one.workArea, bounds))[0]!,
})

/** Seals with a key that lies beside the data: a system's key store it is not, but nothing of the user's is sealed here. */
export const safeStorage = partOf<Electron.SafeStorage>('safeStorage', {
  isAsyncEncryptionAvailable: async () => settings.hasKeyStore,
  async encryptStringAsync(text) {
    // GCM must not use a nonce twice with one key, so each text gets its own.
    const nonce = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', sealKey(), nonce)
    // `final` has to run before `getAuthTag` below, which has no tag to give until then.
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed])
  },
  async decryptStringAsync(sealed) {
    // Undoes the layout written above: bytes 0 to 11 are the nonce, 12 to 27 the tag, and the rest
    // is the sealed text.
    const opening = createDecipheriv('aes-256-gcm', sealKey(), sealed.subarray(0, 12)).setAuthTag(sealed.subarray(12, 28))
    // `final` throws when the tag doesn't fit, so a changed text or another key rejects the
    // promise.
    const result = Buffer.concat([opening.update(sealed.subarray(28)), opening.final()]).toString('utf8')
    return { result, shouldReEncrypt: false }
  },
})

function open(how: string, target: string): void {
  handedOver.push(`${how} ${target}`)
  if (settings.isHeadless) return
  const opener = process.platform === 'darwin' ? 'open' : 'xdg-open'
  // Without an `error` listener a missing opener would bring down the process; `unref` lets the
  // host exit while the opener still runs.
  spawn(opener, [target], { stdio: 'ignore', detached: true }).on('error', () => {}).unref()
}

function displays(): Electron.Display[] {
  return settings.displays.map((bounds, id) => partOf<Electron.Display>('display', { id, bounds, workArea: bounds, scaleFactor: 1 }))
}

function shared(one: Electron.Rectangle, other: Electron.Rectangle): number {
  // Length shared along one axis. For 0 to 1920 and 1800 to 2600 it is 1920 - 1800 = 120; ranges
  // that don't meet would give a negative number, which becomes 0.
  const overlap = (start: 'x' | 'y', length: 'width' | 'height') =>
    Math.max(0, Math.min(one[start] + one[length], other[start] + other[length]) - Math.max(one[start], other[start]))
  return overlap('x', 'width') * overlap('y', 'height')
}

function sealKey(): Buffer {
  const file = join(app.getPath('userData'), 'stand-in-key')
  // Written once, at first use, and readable by its owner alone; a new key would make all earlier
  // sealed texts unreadable.
  if (!existsSync(file)) writeFileSync(file, randomBytes(32), { mode: 0o600 })
  return readFileSync(file)
}
