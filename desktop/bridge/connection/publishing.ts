import type { ClientMessage, WorkspaceInfo } from '../../../code-protocol/messages.ts'
import type { DeviceTools } from '../device-tools.ts'
import { ulid } from '../util/ids.ts'
import { logFailure } from '../util/log.ts'
import { within } from '../util/within.ts'
import type { Workspace } from '../workspace.ts'

/** A slow folder must not keep the whole computer from greeting the server. */
const GREETING_GIT_MS = 5000

interface PublisherOptions {
  workspaces: ReadonlyMap<string, Workspace>
  tools: Pick<DeviceTools, 'gitInfo' | 'environment' | 'rules'>
  send: (message: ClientMessage) => boolean
}

/** A folder with its git facts, as it goes out now. */
export async function toWorkspaceInfo({ id, root, name }: Workspace, gitInfo: DeviceTools['gitInfo']): Promise<WorkspaceInfo> {
  return { id, root, name, vcs: await within(GREETING_GIT_MS, gitInfo(root), null) }
}

/** Keeps the service's view of this computer current over one connection: it forgets what it sent when that ends. */
export class Publisher {
  private readonly options: PublisherOptions
  private readonly sentVcs = new Map<string, string>()
  private readonly sentRules = new Map<string, string>()
  private timer: NodeJS.Timeout | undefined
  private isEnded = false

  constructor(options: PublisherOptions) {
    this.options = options
  }

  /** These folders went out, with these facts. */
  remember(folders: WorkspaceInfo[]): void {
    for (const { id, vcs } of folders) this.sentVcs.set(id, JSON.stringify(vcs))
  }

  forget(id: string): void {
    this.sentVcs.delete(id)
    this.sentRules.delete(id)
  }

  /** The connection is acknowledged. */
  start(watchMs: number): void {
    const { workspaces } = this.options
    // Folders that were added while the greeting was on its way.
    for (const workspace of workspaces.values()) if (!this.sentVcs.has(workspace.id)) void this.announce(workspace)
    void this.publishEnvironment()
    void this.publishInstructions([...workspaces.values()])
    this.watch(watchMs)
  }

  end(): void {
    this.isEnded = true
    clearTimeout(this.timer)
  }

  async announce(workspace: Workspace): Promise<WorkspaceInfo> {
    const info = await toWorkspaceInfo(workspace, this.options.tools.gitInfo)
    this.update(info)
    return info
  }

  async publishInstructions(folders: Workspace[]): Promise<void> {
    const { rules } = this.options.tools
    if (!rules) return
    for (const { id, root } of folders) {
      try {
        if (await rules.rootInstructionsSignature(root) === this.sentRules.get(id)) continue
        const files = await rules.readRootInstructions(root)
        const isSent = this.options.send({ v: 1, type: 'workspace.instructions', id: ulid(), workspaceId: id, files })
        // Reading can find imported files, and the signature then counts them too.
        if (isSent) this.sentRules.set(id, await rules.rootInstructionsSignature(root))
      } catch (error) {
        logFailure('[bridge] правила проекта не прочитались', id, error)
      }
    }
  }

  private async publishEnvironment(): Promise<void> {
    try {
      const environment = await this.options.tools.environment?.getEnvironment()
      if (environment) this.options.send({ v: 1, type: 'device.environment', id: ulid(), environment })
    } catch (error) {
      logFailure('[bridge] профиль среды не собрался', error)
    }
  }

  private watch(watchMs: number): void {
    this.timer = setTimeout(async () => {
      const folders = [...this.options.workspaces.values()]
      for (const folder of folders) await this.followUp(folder)
      await this.publishInstructions(folders)
      if (!this.isEnded) this.watch(watchMs)
    }, watchMs)
  }

  private async followUp({ id, root, name }: Workspace): Promise<void> {
    const vcs = await this.options.tools.gitInfo(root).catch(() => null)
    const isKnown = JSON.stringify(vcs) === this.sentVcs.get(id)
    if (!isKnown && this.options.workspaces.has(id)) this.update({ id, root, name, vcs })
  }

  private update(workspace: WorkspaceInfo): void {
    if (this.options.send({ v: 1, type: 'workspace.update', id: ulid(), workspace })) this.remember([workspace])
  }
}
