import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type * as Electron from 'electron'
import { Chromium, forgetOldPort } from './chromium.ts'
import { partOf } from './part.ts'
import { settings } from './settings.ts'
import { takeInstanceLock } from './single-instance.ts'

const events = new EventEmitter()
const paths = new Map<string, string>([
  ['home', homedir()],
  ['temp', tmpdir()],
  ['appData', process.env.XDG_CONFIG_HOME || join(homedir(), process.platform === 'darwin' ? 'Library/Application Support' : '.config')],
  ['downloads', join(homedir(), 'Downloads')],
])
/** What the host told the system about itself. */
export const noted: { about?: Electron.AboutPanelOptionsOptions; loginItem?: Electron.Settings; relaunches?: number } = {}
let name = 'Electron'
let chromium: Chromium | undefined
let ready: Promise<void> | undefined
let isQuitting = false
let isQuitWanted = false

/** Windows that a quit has to close first; one that stays open stops it. */
const openWindows = new Set<{ close(): Promise<boolean> }>()

export function addWindow(window: { close(): Promise<boolean> }): void { openWindows.add(window) }

export function removeWindow(window: { close(): Promise<boolean> }): void {
  openWindows.delete(window)
  if (openWindows.size || isQuitting) return
  // A host that doesn't listen wants to end with its last window.
  if (!events.emit('window-all-closed')) void quit()
}

/** False when one stays open. */
export async function closeWindows(): Promise<boolean> {
  const stays = Promise.withResolvers<false>()
  const closing = [...openWindows].map(async (window) => {
    if (!await window.close()) stays.resolve(false)
  })
  return Promise.race([stays.promise, Promise.all(closing).then(() => true)])
}

export const app = partOf<Electron.App>('app', Object.assign(events, {
  isPackaged: settings.isPackaged,
  getName: () => name,
  setName(text: string) { name = text },
  getVersion: () => process.env.npm_package_version ?? '0.0.0',
  getAppPath: () => settings.appFolder,
  getPath(key: string) {
    const path = paths.get(key)
    if (!path) throw new Error(`The stand-in shell knows no folder "${key}"`)
    return path
  },
  setPath(key: string, path: string) {
    if (!existsSync(path)) throw new Error('Failed to set path')
    paths.set(key, path)
  },
  getPreferredSystemLanguages: () => settings.languages,
  getLocale: () => settings.languages[0],
  isReady: () => chromium !== undefined,
  whenReady: () => ready ??= start(),
  requestSingleInstanceLock: () => takeInstanceLock(app.getPath('userData'), () => events.emit('second-instance', {}, [], process.cwd(), null)),
  focus() {},
  quit: () => void quit(),
  relaunch() { noted.relaunches = (noted.relaunches ?? 0) + 1 },
  exit: (code = 0) => void end(code),
  setAboutPanelOptions(options: Electron.AboutPanelOptionsOptions) { noted.about = options },
  setLoginItemSettings(options: Electron.Settings) { noted.loginItem = options },
  getLoginItemSettings: () => ({ openAtLogin: noted.loginItem?.openAtLogin ?? false, wasOpenedAtLogin: settings.isOpenedAtLogin }),
}) as unknown as Partial<Electron.App>)

/** The browser that shows the host's windows; there is one from `whenReady` on. */
export function windowBrowser(): Chromium {
  if (!chromium) throw new Error('A window was asked for before the app is ready')
  return chromium
}

async function start(): Promise<void> {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit())
  // As in Electron, all of the main module runs first.
  await new Promise((resolve) => setImmediate(resolve))
  if (isQuitting) return new Promise(() => {})
  for (const path of settings.openedFiles) events.emit('open-file', { preventDefault() {} }, path)
  const profile = newProfile()
  await forgetOldPort(profile)
  const flags = [
    `--accept-lang=${settings.languages.join()}`,
    // A machine without a screen has no microphone either; this one hums. Permission is asked all the same.
    ...(settings.isHeadless ? ['--use-fake-device-for-media-stream'] : []),
    ...(settings.hasDebuggingPort ? ['--remote-debugging-port=0'] : []),
  ]
  const started = new Chromium({ profile, isHeadless: settings.isHeadless, flags })
  await started.started()
  void started.exited.then(() => { if (!isQuitting) void end(0) })
  chromium = started
  events.emit('ready')
}

/** A browser would offer to translate the app, or to save passwords for it. */
function newProfile(): string {
  const profile = join(app.getPath('userData'), 'Chromium')
  const preferences = join(profile, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(join(profile, 'Default'), { recursive: true })
    writeFileSync(preferences, JSON.stringify({ translate: { enabled: false }, credentials_enable_service: false }))
  }
  return profile
}

async function quit(): Promise<void> {
  isQuitWanted = true
  if (isQuitting) return
  isQuitting = true
  // Asked again while a window still makes up its mind, it begins anew.
  while (isQuitWanted) {
    isQuitWanted = false
    if (!isRefused('before-quit') && await closeWindows() && !isRefused('will-quit')) return end(0)
  }
  isQuitting = false
}

function isRefused(event: 'before-quit' | 'will-quit'): boolean {
  let isPrevented = false
  events.emit(event, { preventDefault() { isPrevented = true } })
  return isPrevented
}

async function end(code: number): Promise<void> {
  isQuitting = true
  await chromium?.close()
  events.emit('quit', {}, code)
  process.exit(code)
}

