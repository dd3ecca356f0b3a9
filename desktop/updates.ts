import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeRelaunchMark } from './relaunch-mark.ts'
import type { RelaunchMode } from './relaunch-mark.ts'

export type UpdateStatus = 'idle' | 'checking' | 'downloading' | 'ready' | 'installing' | 'error'

/** What the interface shows of updates. */
export interface UpdatesState {
  supported: boolean
  /** An install asks for no password. */
  quiet: boolean
  auto: boolean
  current: string
  status: UpdateStatus
  /** The version being downloaded, or ready. */
  version: string | null
  /** From 0 to 1. */
  progress: number | null
  checkedAt: number | null
  error: string | null
}

export type PackageKind = 'appimage' | 'deb' | null

/** The package work itself. */
export interface PackageUpdater {
  /** The newer version that the feed offers, or null. */
  check(): Promise<string | null>
  download(onProgress: (fraction: number) => void): Promise<void>
  /** Puts what was fetched in place, for which the app may have to quit by itself. Fails with what hinders it. */
  install(): Promise<void>
  /** The app is quitting, and nothing can keep it any more. */
  finish(startsAnew: boolean): void
}

export interface UpdatesHost {
  isSupported: boolean
  packageKind: PackageKind
  version: string
  dataFolder: string
  packages: PackageUpdater
  isWindowVisible(): boolean
  isDeviceBusy(): boolean
  quit(): void
  /** The app lives on, and its window has to hide again instead of closing for good. */
  stayOpen(mode: RelaunchMode): void
  onChange(state: UpdatesState): void
}

const SECOND = 1000
const MINUTE = 60 * SECOND
const FIRST_CHECK_MS = MINUTE
const CHECK_EVERY_MS = 6 * 60 * MINUTE
const CHECK_AFTER_FAILURE_MS = 30 * MINUTE
const CHECK_AFTER_SWITCH_MS = 5 * SECOND
const TICK_MS = 30 * SECOND
const QUIET_AFTER_HIDDEN_MS = 2 * MINUTE
/** Nobody is asked for a password, and no window closes, again and again for an update that won't go in. */
const REST_AFTER_FAILURE_MS = 30 * MINUTE

/** Keeps the app current: when to look, when to install without asking, and what the user reads meanwhile. */
export class Updates {
  readonly state: UpdatesState
  #host: UpdatesHost
  #settingsFile: string
  #markFile: string
  #ready: string | null = null
  #nextCheck = Date.now() + FIRST_CHECK_MS
  #hiddenSince: number | null = null
  #isChecking = false
  /** Until then the app installs nothing by itself. */
  #restsUntil = 0
  #installing: { mode: RelaunchMode; isAsked: boolean } | null = null

  constructor(host: UpdatesHost) {
    this.#host = host
    this.#settingsFile = join(host.dataFolder, 'updates.json')
    this.#markFile = relaunchFile(host.dataFolder)
    this.state = {
      supported: host.isSupported,
      quiet: host.packageKind !== 'deb',
      auto: readAuto(this.#settingsFile),
      current: host.version,
      status: 'idle', version: null, progress: null, checkedAt: null, error: null,
    }
    if (host.isSupported) setInterval(() => void this.#tick(), TICK_MS).unref()
  }

  setAuto(auto: boolean): UpdatesState {
    writeFileSync(this.#settingsFile, JSON.stringify({ auto }))
    this.#change({ auto })
    if (auto && this.state.supported) {
      this.#nextCheck = Date.now() + CHECK_AFTER_SWITCH_MS
      setTimeout(() => void this.#tick(), CHECK_AFTER_SWITCH_MS).unref()
    }
    return this.state
  }

  async check(): Promise<UpdatesState> {
    if (!this.state.supported) throw new Error('У этой сборки нет канала обновлений')
    if (this.#isChecking || this.#installing) return this.state
    this.#isChecking = true
    try {
      await this.#fetchNewer()
      this.#nextCheck = Date.now() + CHECK_EVERY_MS
    } catch (error) {
      this.#nextCheck = Date.now() + CHECK_AFTER_FAILURE_MS
      console.error('[updates]', error)
      if (!this.#installing) this.#change({ ...this.#rest('error'), error: describeUpdateError(error, this.#host.packageKind) })
    } finally {
      this.#isChecking = false
    }
    return this.state
  }

  install(mode: RelaunchMode, isAsked = true): void {
    if (this.#installing) return
    if (!this.#ready) throw new Error('Обновление ещё не скачано')
    this.#installing = { mode, isAsked }
    this.#change({ status: 'installing', error: null })
    void this.#putInPlace()
  }

  /** Asked by the interface when nobody is at work in it. */
  installIdle(): void {
    if (this.#host.isDeviceBusy()) throw new Error('Устройство занято — обновим позже')
    const isVisible = this.#host.isWindowVisible()
    if (!this.state.quiet && (!isVisible || this.#isResting)) {
      throw new Error('Обновление ставится с паролем администратора — спросим, когда окно будет на экране')
    }
    if (this.#isResting) throw new Error('Обновление только что не установилось — попробуем позже')
    this.install(isVisible ? 'window' : 'tray', false)
  }

  /** The app quits for an install that nobody asked for, or gave a password for: no reason to disturb anybody. */
  get isQuiet(): boolean {
    return this.#installing?.isAsked === false && this.state.quiet
  }

  /** The page has unfinished work, and the app does not quit. */
  stay(): void {
    this.#putOff('Обновление не установлено: в окне ещё идёт работа', QUIET_AFTER_HIDDEN_MS)
  }

  /** The app quits. */
  finish(): void {
    if (this.#installing) writeRelaunchMark(this.#markFile, this.#installing.mode)
    this.#host.packages.finish(this.#installing !== null)
  }

  async #putInPlace(): Promise<void> {
    try {
      await this.#host.packages.install()
      // The user may have stayed while they were asked for the password.
      if (this.#installing) this.#host.quit()
    } catch (error) {
      this.#putOff(describeUpdateError(error, this.#host.packageKind), REST_AFTER_FAILURE_MS)
    }
  }

  #putOff(reason: string, restMs: number): void {
    if (!this.#installing) return
    const { mode } = this.#installing
    this.#installing = null
    this.#restsUntil = Date.now() + restMs
    this.#host.stayOpen(mode)
    this.#change({ status: 'ready', error: reason })
  }

  get #isResting(): boolean {
    return Date.now() < this.#restsUntil
  }

  async #tick(): Promise<void> {
    if (this.state.auto && Date.now() >= this.#nextCheck) await this.check()
    // Not before: a download takes its time, and the user may be back.
    this.#hiddenSince = this.#host.isWindowVisible() ? null : this.#hiddenSince ?? Date.now()
    const isLongHidden = this.#hiddenSince !== null && Date.now() - this.#hiddenSince >= QUIET_AFTER_HIDDEN_MS
    const isIdle = isLongHidden && !this.#isResting && !this.#isChecking && !this.#host.isDeviceBusy()
    if (this.state.auto && this.state.quiet && this.#ready && isIdle) this.install('tray', false)
  }

  async #fetchNewer(): Promise<void> {
    if (!this.#ready) this.#change({ status: 'checking', error: null })
    const offered = await this.#host.packages.check()
    // The user didn't wait for the answer.
    if (this.#installing) return
    const checkedAt = Date.now()
    if (!offered) return this.#change({ ...this.#rest('idle'), error: null, checkedAt })
    if (offered === this.#ready) return this.#change({ checkedAt })

    // There is room for one package only.
    this.#ready = null
    this.#change({ status: 'downloading', version: offered, progress: 0, error: null, checkedAt })
    await this.#host.packages.download((fraction) => this.#change({ progress: Math.min(Math.max(fraction, 0), 1) }))
    this.#ready = offered
    this.#change({ status: 'ready', progress: null })
  }

  /** The state between checks: a version that waits to be installed, or `otherwise`. */
  #rest(otherwise: UpdateStatus): Pick<UpdatesState, 'status' | 'version' | 'progress'> {
    return { status: this.#ready ? 'ready' : otherwise, version: this.#ready, progress: null }
  }

  #change(changes: Partial<UpdatesState>): void {
    Object.assign(this.state, changes)
    this.#host.onChange({ ...this.state })
  }
}

export function relaunchFile(dataFolder: string): string {
  return join(dataFolder, 'update-relaunch')
}

export function describeUpdateError(error: unknown, packageKind: PackageKind): string {
  const message = error instanceof Error ? error.message : String(error)
  if (/read-only|translocat/i.test(message)) return 'Перенесите Vesk Ai в «Программы» — оттуда приложение сможет обновляться само'
  if (packageKind === 'appimage' && /EACCES|EPERM/i.test(message)) {
    return 'Нет прав на файл AppImage — переместите его в свою папку (например, ~/Applications)'
  }
  if (/ENOTFOUND|ECONNREFUSED|ETIMEDOUT|ENETUNREACH|net::ERR_/i.test(message)) return 'Нет связи с сервером обновлений'
  return message.split('\n', 1)[0]!.slice(0, 300)
}

function readAuto(file: string): boolean {
  try {
    return (JSON.parse(readFileSync(file, 'utf8')) as { auto?: unknown }).auto !== false
  } catch {
    return true
  }
}
