import { CloseCode } from '../../code-protocol/errors.ts'
import { DEFAULT_LIMITS } from '../../code-protocol/limits.ts'
import {
  parseServerMessage, PROTOCOL_VERSION, type ClientMessage, type HelloAckMessage, type HelloMessage, type ServerMessage,
  type WorkspaceAddDeclineReason, type WorkspaceInfo,
} from '../../code-protocol/messages.ts'
import { Backoff } from './connection/backoff.ts'
import type { DeviceTools } from './device-tools.ts'
import { JobReports } from './connection/job-reports.ts'
import { Publisher, toWorkspaceInfo } from './connection/publishing.ts'
import { BridgeSocket } from './connection/socket.ts'
import { StartedCalls, ToolCalls, type CallEvent } from './connection/tool-calls.ts'
import { ulid } from './util/ids.ts'
import { openWorkspace, type Workspace } from './workspace.ts'

const ACK_TIMEOUT_MS = 15_000
const WATCH_MS = 30_000
/** More in one piece would be too much for this computer, whatever the service says. */
const LARGEST_FRAME_BYTES = 64 * 1024 * 1024

/** The server knows a reconnect of the same process by it. */
export const INSTANCE_ID = ulid()

export type ClientEvent =
  | CallEvent
  | { type: 'connected'; deviceId: string }
  | { type: 'warning'; message: string }
  /** The device token is no longer good: the client has stopped for good. */
  | { type: 'unauthorized'; message: string }
  | { type: 'disconnected'; code: number; reason: string }

/** The folder that the user chose, or why there is none. */
export type WorkspaceAnswer = { root: string } | { reason: WorkspaceAddDeclineReason }

export interface BridgeClientOptions {
  bridgeUrl: string
  token: string
  client: { name: string; version: string; platform: string }
  workspaces: Workspace[]
  tools: DeviceTools
  onEvent: (event: ClientEvent) => void
  onAddWorkspaceRequest?: () => Promise<WorkspaceAnswer>
  silenceTimeoutMs?: number
  workspaceWatchMs?: number
}

/** One socket with all that belongs to it. Whatever still runs when it ends can reach no other. */
interface Link {
  socket: BridgeSocket
  calls: ToolCalls
  publisher: Publisher
  isAcknowledged: boolean
  ackTimer?: NodeJS.Timeout
}

/** Keeps this computer connected to the service's bridge, over which its tools are called. */
export class BridgeClient {
  private readonly options: BridgeClientOptions
  private readonly workspaces: Map<string, Workspace>
  private readonly jobReports: JobReports | undefined
  private readonly backoff = new Backoff()
  private readonly started = new StartedCalls()
  private link: Link | undefined
  private maxFrameBytes = DEFAULT_LIMITS.maxFrameBytes
  private reconnectTimer: NodeJS.Timeout | undefined
  private subscriptions: (() => void)[] = []
  private stopped = false

  constructor(options: BridgeClientOptions) {
    this.options = options
    this.workspaces = new Map(options.workspaces.map((workspace) => [workspace.id, workspace]))
    const { jobs } = options.tools
    this.jobReports = jobs && new JobReports(jobs, (message) => this.send(message))
  }

  get connected(): boolean {
    return this.link?.isAcknowledged ?? false
  }

  get busy(): boolean {
    return this.link?.calls.busy ?? false
  }

  get workspaceIds(): string[] {
    return [...this.workspaces.keys()]
  }

  start(): void {
    this.stopped = false
    if (!this.subscriptions.length) {
      const following = [
        this.jobReports?.follow(),
        this.options.tools.environment?.onEnvironmentChange((environment) => this.send({ v: 1, type: 'device.environment', id: ulid(), environment })),
      ]
      this.subscriptions = following.filter((unsubscribe) => unsubscribe !== undefined)
    }
    this.reconnect()
  }

  stop(): void {
    this.stopped = true
    this.endLink()?.close(1000, 'shutdown')
    for (const unsubscribe of this.subscriptions) unsubscribe()
    this.subscriptions = []
  }

  /** At once: the next greeting then tells the folders as they are. */
  reconnect(): void {
    if (this.stopped) return
    this.endLink()?.close(1000, 'reconnect')
    this.connect()
  }

  /** False when the frame did not go out. The server takes none before it has answered the greeting. */
  send(message: ClientMessage): boolean {
    return this.link?.isAcknowledged ? this.link.socket.send(message) : false
  }

  /** Works without a connection too: the next greeting tells of the folder. */
  async addWorkspace(root: string): Promise<WorkspaceInfo> {
    const workspace = await openWorkspace(root)
    this.workspaces.set(workspace.id, workspace)
    const publisher = this.link?.publisher
    if (!publisher) return toWorkspaceInfo(workspace, this.options.tools.gitInfo)
    const info = await publisher.announce(workspace)
    void publisher.publishInstructions([workspace])
    return info
  }

  /** The protocol can't take a folder back: reconnect for it. */
  removeWorkspace(id: string): void {
    this.workspaces.delete(id)
    this.link?.publisher.forget(id)
  }

  private connect(): void {
    try {
      this.link = this.openLink()
    } catch (error) {
      // An address that is none: nothing will come of it, but the app goes on.
      this.options.onEvent({ type: 'warning', message: (error as Error).message })
      this.onClose(1006, '')
    }
  }

  private openLink(): Link {
    const { maxFrameBytes, workspaces, started } = this
    const { bridgeUrl: url, token, tools, onEvent, silenceTimeoutMs = DEFAULT_LIMITS.heartbeatTimeoutMs } = this.options
    const socket = new BridgeSocket({ url, token, maxFrameBytes, silenceTimeoutMs }, {
      onOpen: () => this.greet(link),
      onText: (text) => this.onMessage(link, parseServerMessage(text)),
      onRefused: (status) => {
        if (status === 401) this.unauthorized('Токен устройства недействителен — подключите компьютер заново')
        else onEvent({ type: 'warning', message: `HTTP ${status}` })
      },
      onError: (message) => onEvent({ type: 'warning', message }),
      onClose: (code, reason) => this.onClose(code, reason),
    })
    const link: Link = {
      socket,
      isAcknowledged: false,
      calls: new ToolCalls({ socket, workspaces, started, onEvent, dispatchTool: tools.dispatchTool }),
      publisher: new Publisher({ workspaces, tools, send: (message) => link.isAcknowledged && socket.send(message) }),
    }
    return link
  }

  /** Gives back the socket for whoever wants to close it. */
  private endLink(): BridgeSocket | undefined {
    clearTimeout(this.reconnectTimer)
    const { link } = this
    if (!link) return undefined
    this.link = undefined
    link.isAcknowledged = false
    clearTimeout(link.ackTimer)
    link.publisher.end()
    link.calls.drop()
    return link.socket
  }

  private onClose(code: number, reason: string): void {
    this.endLink()
    if (code === CloseCode.UNAUTHORIZED) this.unauthorized('Устройство отключено от аккаунта — подключите компьютер заново')
    if (this.stopped) return
    if (code === CloseCode.UNSUPPORTED_VERSION) {
      this.options.onEvent({ type: 'warning', message: 'Сервер не поддерживает эту версию приложения — обновите Vesk Ai' })
    }
    this.reconnectTimer = setTimeout(() => this.connect(), this.backoff.next())
    this.options.onEvent({ type: 'disconnected', code, reason })
  }

  private unauthorized(message: string): void {
    if (this.stopped) return
    this.stopped = true
    this.options.onEvent({ type: 'unauthorized', message })
  }

  private async greet(link: Link): Promise<void> {
    link.ackTimer = setTimeout(() => link.socket.terminate(), ACK_TIMEOUT_MS)
    const { client, tools } = this.options
    const workspaces = await Promise.all([...this.workspaces.values()].map((workspace) => toWorkspaceInfo(workspace, tools.gitInfo)))
    const hello: HelloMessage = {
      v: PROTOCOL_VERSION,
      type: 'hello',
      id: ulid(),
      protocolVersions: [PROTOCOL_VERSION],
      client: { ...client, node: process.version, kind: 'computer', instanceId: INSTANCE_ID },
      workspaces,
      capabilities: tools.capabilities(),
      limits: { maxFileBytes: DEFAULT_LIMITS.maxFileBytes, maxConcurrentCalls: DEFAULT_LIMITS.maxConcurrentCalls },
    }
    if (link.socket.send(hello)) link.publisher.remember(workspaces)
  }

  private onMessage(link: Link, message: ServerMessage | undefined): void {
    if (message?.type === 'hello.ack') return this.onAcknowledged(link, message)
    if (!link.isAcknowledged) return
    switch (message?.type) {
      case 'tool.call': return void link.calls.run(message)
      case 'blob.chunk': return link.calls.takeChunk(message)
      case 'tool.cancel': return link.calls.cancel(message.id)
      case 'workspace.add.request': return void this.answerAddRequest(link, message.id)
    }
  }

  private onAcknowledged(link: Link, { deviceId, heartbeatIntervalMs, limits }: HelloAckMessage): void {
    link.calls.maxConcurrent = limits.maxConcurrentCalls
    link.socket.maxFrameBytes = limits.maxFrameBytes
    // With less, the next connection might not even hear its acknowledgement.
    this.maxFrameBytes = Math.min(Math.max(limits.maxFrameBytes, DEFAULT_LIMITS.maxFrameBytes), LARGEST_FRAME_BYTES)
    link.socket.watchSilence(this.options.silenceTimeoutMs ?? 3 * heartbeatIntervalMs)
    // Said again, it only changes the limits.
    if (link.isAcknowledged) return
    link.isAcknowledged = true
    clearTimeout(link.ackTimer)
    this.backoff.reset()
    link.publisher.start(this.options.workspaceWatchMs ?? WATCH_MS)
    this.jobReports?.onConnected()
    this.options.onEvent({ type: 'connected', deviceId })
  }

  private async answerAddRequest(link: Link, id: string): Promise<void> {
    const answer = await this.askForWorkspace()
    if (link.isAcknowledged) link.socket.send({ v: 1, type: 'workspace.add.result', id, ...answer })
  }

  private async askForWorkspace(): Promise<{ ok: true; workspace: WorkspaceInfo } | { ok: false; reason: WorkspaceAddDeclineReason }> {
    const { onAddWorkspaceRequest } = this.options
    if (!onAddWorkspaceRequest) return { ok: false, reason: 'no_tty' }
    try {
      const answer = await onAddWorkspaceRequest()
      if ('reason' in answer) return { ok: false, reason: answer.reason }
      return { ok: true, workspace: await this.addWorkspace(answer.root) }
    } catch {
      return { ok: false, reason: 'invalid' }
    }
  }
}
