import { createHash, randomUUID } from 'node:crypto'
import type { RawData, WebSocket } from 'ws'
import type { ErrorCode, ProtocolError } from '../../code-protocol/errors.ts'
import { DEFAULT_LIMITS } from '../../code-protocol/limits.ts'
import { type ChatPolicy, POLICY_RANK, type ToolName } from '../../code-protocol/tools.ts'

/** A call as the assistant asks for it. */
export interface ToolCallRequest {
  /** Any other name is let through, to see it refused. */
  tool: ToolName | (string & {})
  params?: unknown
  timeoutMs?: number
  context: {
    chatId?: string | number
    turnId?: string | number
    workspaceId?: string
    policy: ChatPolicy
    approved?: boolean
    approvedBy?: 'user' | 'auto'
    siteGrant?: 'always'
  }
}

export type ToolCallResponse =
  | { ok: true; result: unknown; meta: { durationMs: number; redacted: boolean; bytes?: number }; /** The file that came with the result. */ bytes?: Buffer }
  | { ok: false; error: ProtocolError }

export interface CallOptions {
  /** A file for the call, sent ahead of it. */
  file?: Uint8Array
  /** Output of a running command. */
  onProgress?: (stream: 'stdout' | 'stderr', chunk: string) => void
  /** Aborting it cancels the call. */
  signal?: AbortSignal
  /** The call's id, when a test wants to know it. */
  id?: string
}

export interface Workspace { id: string; root: string; name: string; vcs: { type: 'git'; branch: string | null; remote: string | null; dirty: boolean } | null }

export interface Frame { type: string; id?: string; [field: string]: unknown }

/** What the service says to a device that greets it. */
export interface Greeting {
  heartbeatIntervalMs: number
  limits: { maxFrameBytes: number; maxFileBytes: number; maxConcurrentCalls: number; defaultToolTimeoutMs: number }
}

export const GREETING: Greeting = {
  heartbeatIntervalMs: DEFAULT_LIMITS.heartbeatIntervalMs,
  limits: {
    maxFrameBytes: DEFAULT_LIMITS.maxFrameBytes, maxFileBytes: DEFAULT_LIMITS.maxFileBytes,
    maxConcurrentCalls: DEFAULT_LIMITS.maxConcurrentCalls, defaultToolTimeoutMs: DEFAULT_LIMITS.defaultToolTimeoutMs,
  },
}

const PATIENCE = 15_000

interface RunningCall { chunks: Buffer[]; onProgress: CallOptions['onProgress']; answer: (response: ToolCallResponse) => void }

/** The service's end of one device's connection. */
export class DeviceConnection {
  readonly deviceId: string
  readonly instanceId: string
  readonly capabilities: string[]
  readonly workspaces = new Map<string, Workspace>()
  readonly instructions = new Map<string, unknown[]>()
  environment: unknown = null
  /** Background jobs as the device last told of them. */
  jobs: { chatId: string; job: Record<string, unknown> }[] = []
  /** Every frame that came, the greeting first. */
  readonly frames: Frame[] = []
  #socket: WebSocket
  #calls = new Map<string, RunningCall>()
  #questions = new Map<string, (frame: Frame) => void>()
  #listeners = new Set<(frame: Frame) => void>()

  constructor(deviceId: string, socket: WebSocket, hello: Frame) {
    const { client, capabilities, workspaces } = hello as unknown as { client: { instanceId?: string }; capabilities: string[]; workspaces?: Workspace[] }
    this.deviceId = deviceId
    this.instanceId = client.instanceId ?? ''
    this.capabilities = capabilities
    for (const workspace of workspaces ?? []) this.workspaces.set(workspace.id, workspace)
    this.frames.push(hello)
    this.#socket = socket
    socket.on('message', (data) => this.#take(readFrame(data)))
    socket.on('close', () => this.#end())
  }

  get isOpen(): boolean {
    return this.#socket.readyState === this.#socket.OPEN
  }

  /** Calls a tool on the device. Every outcome is an answer; nothing is thrown. */
  call({ tool, params = {}, timeoutMs = DEFAULT_LIMITS.defaultToolTimeoutMs, context }: ToolCallRequest, { file, onProgress, signal, id = randomUUID() }: CallOptions = {}): Promise<ToolCallResponse> {
    if (!this.isOpen) return Promise.resolve(failure('device_offline', 'Устройство не на связи'))
    return new Promise((resolve) => {
      const cancel = () => this.cancel(id, 'Остановлено пользователем')
      // The device keeps the time itself; this is for one that never answers.
      const overdue = setTimeout(() => answer(failure('timeout', 'Устройство не ответило')), timeoutMs + PATIENCE)
      const answer = (response: ToolCallResponse) => {
        clearTimeout(overdue)
        signal?.removeEventListener('abort', cancel)
        this.#calls.delete(id)
        resolve(response)
      }
      this.#calls.set(id, { chunks: [], onProgress, answer })
      if (file) this.sendFile(id, file)
      const fileFacts = file && { size: file.length, sha256: createHash('sha256').update(file).digest('hex') }
      // The device knows three policies; what "auto" allows, the service has decided before.
      const policy = POLICY_RANK[context.policy] === POLICY_RANK.full ? 'full' : context.policy
      this.send({ type: 'tool.call', id, tool, params: { ...(params as object), ...fileFacts }, timeoutMs, context: { ...context, policy } })
      signal?.addEventListener('abort', cancel, { once: true })
    })
  }

  cancel(id: string, reason?: string) {
    this.send({ type: 'tool.cancel', id, reason })
  }

  sendFile(id: string, file: Uint8Array) {
    const size = DEFAULT_LIMITS.blobChunkBytes
    const count = Math.max(1, Math.ceil(file.length / size))
    for (let seq = 0; seq < count; seq++) {
      const data = Buffer.from(file.subarray(seq * size, (seq + 1) * size)).toString('base64')
      this.send({ type: 'blob.chunk', id, seq, data, last: seq === count - 1 })
    }
  }

  /** Asks the person at the computer for one more folder. */
  askForFolder(): Promise<Frame> {
    const id = randomUUID()
    return new Promise((resolve) => {
      this.#questions.set(id, resolve)
      this.send({ type: 'workspace.add.request', id })
    })
  }

  /** Gives the next frame of this type. */
  next(type: string): Promise<Frame> {
    return new Promise((resolve) => {
      const listener = (frame: Frame) => {
        if (frame.type !== type) return
        this.#listeners.delete(listener)
        resolve(frame)
      }
      this.#listeners.add(listener)
    })
  }

  /** Sends any frame as it is, to see what the device makes of it. */
  send(frame: Frame) {
    if (this.isOpen) this.#socket.send(JSON.stringify({ v: 1, id: randomUUID(), ...frame }))
  }

  /** Ends the connection with a close code; without one it breaks. */
  close(code?: number, reason?: string) {
    if (code) this.#socket.close(code, reason)
    else this.#socket.terminate()
  }

  #take(frame: Frame | undefined) {
    if (!frame) return
    this.frames.push(frame)
    const id = frame.id ?? ''
    const call = this.#calls.get(id)
    const workspace = frame.workspace as Workspace | undefined
    switch (frame.type) {
      case 'blob.chunk': call?.chunks.push(Buffer.from(String(frame.data), 'base64')); break
      case 'tool.progress': call?.onProgress?.(frame.stream as 'stdout', String(frame.chunk)); break
      case 'tool.result': {
        const { result, meta } = frame as unknown as { result: unknown; meta: { durationMs: number; redacted: boolean } }
        call?.answer({ ok: true, result, meta, ...(call.chunks.length && { bytes: Buffer.concat(call.chunks) }) })
        break
      }
      case 'tool.error': call?.answer({ ok: false, error: frame.error as ProtocolError }); break
      case 'workspace.update': this.workspaces.set(workspace!.id, workspace!); break
      case 'workspace.add.result': this.#questions.get(id)?.(frame); this.#questions.delete(id); break
      case 'workspace.instructions': this.instructions.set(String(frame.workspaceId), frame.files as unknown[]); break
      case 'device.environment': this.environment = frame.environment; break
      case 'jobs.snapshot': this.jobs = frame.jobs as typeof this.jobs; break
    }
    for (const listener of this.#listeners) listener(frame)
  }

  #end() {
    for (const call of this.#calls.values()) call.answer(failure('device_offline', 'Связь с устройством прервалась'))
    for (const [id, answer] of this.#questions) answer({ type: 'workspace.add.result', id, ok: false, reason: 'timeout' })
  }
}

export function readFrame(data: RawData): Frame | undefined {
  try {
    return JSON.parse(String(data)) as Frame
  } catch {
    return undefined
  }
}

export function failure(code: ErrorCode, message: string): ToolCallResponse {
  return { ok: false, error: { code, message } }
}
