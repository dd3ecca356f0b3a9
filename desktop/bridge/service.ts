import { basename } from 'node:path'
import type { DeviceFolder, DeviceSnapshot, DeviceStatus, RecentCall } from '../../code-protocol/device-state.ts'
import { linkDevice, type Fetch, type LinkTarget } from './auth.ts'
import { BridgeClient, type ClientEvent, type WorkspaceAnswer } from './connection.ts'
import { defaultDeviceName } from './device-name.ts'
import type { DeviceTools } from './device-tools.ts'
import { loadLoginPath } from './loginPath.ts'
import { setDevicePaths } from './paths.ts'
import { DeviceStore, type DeviceCredentials, type Seal } from './store.ts'
import type { CallRecord } from './connection/tool-calls.ts'
import { within } from './util/within.ts'
import { openWorkspaces, workspaceId } from './workspace.ts'

export const MAX_RECENT = 20
const GIT_FACTS_MS = 5000
const CALLS_DELAY_MS = 100
/** Who has been refused a folder so often gets no question for a while. */
const MAX_REFUSALS = 3
const REFUSAL_REST_MS = 10 * 60_000

export interface DeviceServiceOptions {
  dataDir: string
  runtimeDir: string
  box: Seal
  target: LinkTarget
  client: { name: string; version: string; platform: string }
  tools: DeviceTools
  fetch: Fetch
  onUpdate: (snapshot: DeviceSnapshot) => void
  /** Asks the user for a folder; nothing when they cancel. */
  pickFolder: (message: string) => Promise<string | undefined>
  notify: (message: string) => void
}

/** This computer's link to the account: its credentials, folders and connection. Every change is published. */
export class DeviceService {
  private readonly options: DeviceServiceOptions
  private readonly store: DeviceStore
  private started: Promise<void> | undefined
  private creds: DeviceCredentials | null = null
  private client: BridgeClient | undefined
  private paused = false
  private linking = false
  private unlinks = 0
  private needsRelink = false
  private lastError: string | undefined
  private lastWarning: string | undefined
  private folders: DeviceFolder[] = []
  /** Grows with every folder that comes or goes. */
  private folderChanges = 0
  private recent: RecentCall[] = []
  private publishing: NodeJS.Timeout | undefined
  private isDialogOpen = false
  /** When the user last refused the assistant a folder. */
  private refusals: number[] = []

  constructor(options: DeviceServiceOptions) {
    this.options = options
    this.store = new DeviceStore(options.dataDir, options.box)
    setDevicePaths({ data: options.dataDir, runtime: options.runtimeDir })
  }

  start(): Promise<void> {
    this.started ??= this.boot()
    return this.started
  }

  /** Resolves also after a failed start: commands then work on what there is. */
  async whenStarted(): Promise<void> {
    await this.started?.catch(() => undefined)
  }

  shutdown(): void {
    this.stopClient()
    clearTimeout(this.publishing)
  }

  get busy(): boolean {
    return (this.client?.busy ?? false) || (this.options.tools.jobs?.running ?? false)
  }

  snapshot(): DeviceSnapshot {
    const { version, platform } = this.options.client
    const [status, statusText] = this.status()
    return {
      status,
      statusText,
      deviceId: this.creds?.deviceId ?? null,
      deviceName: this.creds?.deviceName || null,
      folders: this.folders,
      recent: this.recent,
      needsRelink: this.needsRelink,
      version,
      platform,
    }
  }

  publish(): void {
    this.options.onUpdate(this.snapshot())
  }

  async link(userToken: string): Promise<DeviceSnapshot> {
    if (this.linking) throw new Error('Привязка уже идёт')
    this.linking = true
    this.publish()
    const { unlinks } = this
    try {
      const { fetch, target, client, box } = this.options
      const deviceName = await defaultDeviceName()
      // Without a key store the token could not be kept, and each try would leave a dead device in the account.
      await box.encrypt(deviceName)
      const linked = await linkDevice(fetch, target, userToken, deviceName, client.platform)
      const creds: DeviceCredentials = {
        ...linked, deviceName, bridgeUrl: target.bridgeUrl, backUrl: target.backUrl, createdAt: new Date().toISOString(),
      }
      await this.store.saveCredentials(creds)
      if (this.unlinks !== unlinks) {
        // The user signed out meanwhile: that account must not reach this computer.
        await this.store.clearCredentials()
        throw new Error('Привязка отменена')
      }
      this.stopClient()
      this.creds = creds
      this.needsRelink = false
      this.paused = false
      this.lastError = undefined
    } catch (error) {
      this.lastError = (error as Error).message
      throw error
    } finally {
      this.linking = false
      await this.startClient()
      this.publish()
    }
    return this.snapshot()
  }

  async unlink(): Promise<void> {
    this.unlinks++
    await this.store.clearCredentials()
    // Only now, and at once: a client that started during the wait would stay connected.
    this.stopClient()
    this.creds = null
    this.needsRelink = false
    this.lastError = undefined
    this.publish()
  }

  async setPaused(paused: boolean): Promise<void> {
    this.paused = paused
    if (paused) this.stopClient()
    else await this.startClient()
    this.publish()
  }

  hasFolder(root: string): boolean {
    return this.folders.some((folder) => folder.root === root)
  }

  async addFolder(dir: string): Promise<DeviceFolder> {
    const root = await this.store.addRoot(dir)
    this.folderChanges++
    await Promise.all([this.client?.addWorkspace(root), this.reloadFolders()])
    const folder = this.folders.find((each) => each.root === root)
    if (!folder) throw new Error('Папка не появилась в реестре')
    return folder
  }

  async pickFolder(): Promise<DeviceFolder | undefined> {
    const dir = await this.pick('Выберите папку, с которой будет работать ассистент')
    return dir === undefined ? undefined : this.addFolder(dir)
  }

  async removeFolder(id: string): Promise<void> {
    const folder = this.folders.find((each) => each.id === id)
    if (!folder) return
    await this.store.removeRoot(folder.root)
    this.folderChanges++
    this.options.tools.jobs?.stopWorkspace(id)
    this.client?.removeWorkspace(id)
    this.client?.reconnect()
    await this.reloadFolders()
  }

  /** Shows the folders at once, and their branches as soon as git has told them. */
  async reloadFolders(): Promise<void> {
    const roots = await this.store.loadRoots()
    this.folders = roots.map((root) => this.folders.find((folder) => folder.root === root) ?? toFolder(root))
    this.publish()
    const branches = new Map(await Promise.all(roots.map(async (root) => {
      const facts = await within(GIT_FACTS_MS, this.options.tools.gitInfo(root), null)
      return [root, facts?.branch ?? null] as const
    })))
    this.folders = this.folders.map((folder) => {
      const branch = branches.get(folder.root)
      // A folder that came meanwhile has a look of its own.
      return branch === undefined ? folder : { ...folder, branch }
    })
    this.publish()
  }

  /** The assistant asked for a folder through the service. The client opens and announces it itself. */
  async askWorkspace(): Promise<WorkspaceAnswer> {
    const asking = this.client
    this.refusals = this.refusals.filter((at) => Date.now() - at < REFUSAL_REST_MS)
    if (this.isDialogOpen || this.refusals.length >= MAX_REFUSALS) return { reason: 'declined' }
    if (!this.refusals.length) this.options.notify('Ассистент просит выбрать папку')
    const dir = await this.pick('Ассистент просит доступ к папке — выберите её')
    if (dir === undefined) {
      this.refusals.push(Date.now())
      return { reason: 'declined' }
    }
    this.refusals = []
    try {
      const root = await this.store.addRoot(dir)
      this.folderChanges++
      // The user took their time, and paused and resumed meanwhile.
      if (this.client !== asking) await this.client?.addWorkspace(root)
      void this.reloadFolders()
      return { root }
    } catch {
      return { reason: 'invalid' }
    }
  }

  private async boot(): Promise<void> {
    await loadLoginPath()
    this.creds = await this.store.loadCredentials()
    await this.reloadFolders()
    await this.startClient()
  }

  private async startClient(): Promise<void> {
    const { creds } = this
    if (!creds || !this.mayConnect()) return
    let workspaces
    let changes
    // A folder that comes or goes meanwhile finds no client yet, so it has to be in the list.
    do {
      changes = this.folderChanges
      workspaces = await openWorkspaces(await this.store.loadRoots())
    } while (changes !== this.folderChanges)
    if (this.creds !== creds || !this.mayConnect()) return
    this.lastError = undefined
    this.lastWarning = undefined
    this.client = new BridgeClient({
      bridgeUrl: creds.bridgeUrl,
      token: creds.deviceToken,
      client: this.options.client,
      workspaces,
      tools: this.options.tools,
      onEvent: (event) => this.onClientEvent(event),
      onAddWorkspaceRequest: () => this.askWorkspace(),
    })
    this.client.start()
    this.publish()
  }

  private mayConnect(): boolean {
    return !this.client && !this.paused && !this.needsRelink
  }

  /** Background jobs don't outlive the connection. */
  private stopClient(): void {
    const { client } = this
    this.client = undefined
    client?.stop()
    this.options.tools.jobs?.shutdown()
  }

  private onClientEvent(event: ClientEvent): void {
    switch (event.type) {
      case 'connected':
        this.lastError = undefined
        this.lastWarning = undefined
        break
      case 'warning':
        this.lastWarning = event.message
        break
      case 'unauthorized':
        this.lastError = event.message
        this.needsRelink = true
        this.stopClient()
        break
      case 'tool-start':
      case 'tool-done':
        this.pushRecent(event.call, event.type === 'tool-done')
        return this.publishSoon()
    }
    this.publish()
  }

  /** Calls can come faster than anybody could show them. */
  private publishSoon(): void {
    this.publishing ??= setTimeout(() => {
      this.publishing = undefined
      this.publish()
    }, CALLS_DELAY_MS)
  }

  private pushRecent({ id, tool, summary, workspace, error }: CallRecord, done: boolean): void {
    const others = done ? this.recent.filter((call) => call.id !== id) : this.recent
    this.recent = [{ id, at: Date.now(), tool, summary, workspace, done, error: error ?? null }, ...others].slice(0, MAX_RECENT)
  }

  private status(): [DeviceStatus, string] {
    if (this.linking) return ['linking', 'Подключаем этот компьютер…']
    if (!this.creds) return ['unlinked', 'Компьютер не подключён']
    if (this.needsRelink) return ['error', this.lastError ?? 'Компьютер нужно подключить заново']
    if (this.paused) return ['paused', 'Пауза — ассистент не видит папки']
    if (this.client?.connected) return ['online', 'На связи']
    if (this.lastError) return ['error', this.lastError]
    return ['connecting', this.lastWarning ? `Нет связи с сервером, переподключаемся… (${this.lastWarning})` : 'Подключение…']
  }

  /** One folder dialog at a time: who asks during another gets nothing. */
  private async pick(message: string): Promise<string | undefined> {
    if (this.isDialogOpen) return undefined
    this.isDialogOpen = true
    try {
      return await this.options.pickFolder(message)
    } finally {
      this.isDialogOpen = false
    }
  }
}

function toFolder(root: string): DeviceFolder {
  return { id: workspaceId(root), root, name: basename(root) || root, branch: null }
}
