import { randomBytes } from 'node:crypto'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { realFolder } from './workspace.ts'

/** The link to an account. The token is in clear only in memory. */
export interface DeviceCredentials {
  deviceId: string
  deviceToken: string
  deviceName: string
  bridgeUrl: string
  backUrl: string
  createdAt: string
}

/** The system's key store: what it sealed, only this user on this computer can open. */
export interface Seal {
  encrypt: (text: string) => Promise<string>
  decrypt: (sealed: string) => Promise<string>
}

/** The credentials go when the device is unlinked; the folders belong to the computer and stay. */
export class DeviceStore {
  readonly deviceFile: string
  readonly workspacesFile: string
  private readonly seal: Seal
  private lastUse: Promise<unknown> = Promise.resolve()

  constructor(dir: string, seal: Seal) {
    this.deviceFile = join(dir, 'device.json')
    this.workspacesFile = join(dir, 'workspaces.json')
    this.seal = seal
  }

  /** Nothing when the device is not linked, or the key store no longer opens its token. */
  async loadCredentials(): Promise<DeviceCredentials | null> {
    const stored = await readJson(this.deviceFile) as Record<string, unknown> | null
    const text = (key: string) => (typeof stored?.[key] === 'string' ? stored[key] : '')
    if (!text('deviceId') || !text('sealedToken') || !text('bridgeUrl')) return null
    try {
      return {
        deviceId: text('deviceId'),
        deviceToken: await this.seal.decrypt(text('sealedToken')),
        deviceName: text('deviceName'),
        bridgeUrl: text('bridgeUrl'),
        backUrl: text('backUrl'),
        createdAt: text('createdAt'),
      }
    } catch {
      return null
    }
  }

  async saveCredentials({ deviceId, deviceToken, deviceName, bridgeUrl, backUrl, createdAt }: DeviceCredentials): Promise<void> {
    const sealedToken = await this.seal.encrypt(deviceToken)
    await writePrivate(this.deviceFile, { deviceId, deviceName, bridgeUrl, backUrl, createdAt, sealedToken })
  }

  async clearCredentials(): Promise<void> {
    await rm(this.deviceFile, { force: true })
  }

  loadRoots(): Promise<string[]> {
    return this.inTurn(() => this.readRoots())
  }

  private async readRoots(): Promise<string[]> {
    const stored = await readJson(this.workspacesFile) as { roots?: unknown } | null
    if (!Array.isArray(stored?.roots)) return []
    return stored.roots.filter((root): root is string => typeof root === 'string' && root.trim() !== '')
  }

  /** Resolves to the folder's real path; one that is connected already stays as it is. */
  async addRoot(dir: string): Promise<string> {
    const root = await realFolder(dir)
    await this.changeRoots((roots) => (roots.includes(root) ? roots : [...roots, root]))
    return root
  }

  removeRoot(root: string): Promise<boolean> {
    return this.changeRoots((roots) => (roots.includes(root) ? roots.filter((other) => other !== root) : roots))
  }

  /** Resolves to whether there was anything to change. */
  private changeRoots(change: (roots: string[]) => string[]): Promise<boolean> {
    return this.inTurn(async () => {
      const roots = await this.readRoots()
      const changed = change(roots)
      if (changed === roots) return false
      await writePrivate(this.workspacesFile, { roots: changed })
      return true
    })
  }

  /** One use of the list after the other, so that no change loses another's folder. */
  private inTurn<T>(use: () => Promise<T>): Promise<T> {
    const turn = this.lastUse.then(use)
    this.lastUse = turn.catch(() => undefined)
    return turn
  }
}

/** Whole or not at all, and only for this user. */
export async function writePrivate(file: string, data: unknown): Promise<void> {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  const temporary = `${file}.${randomBytes(4).toString('hex')}.tmp`
  try {
    await writeFile(temporary, `${JSON.stringify(data, null, 4)}\n`, { mode: 0o600, flag: 'wx' })
    await rename(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    throw error
  }
}

export async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'))
  } catch {
    return null
  }
}
