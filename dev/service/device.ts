import { createHash, randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { DeviceEnvironment } from '../../code-protocol/environment.ts'
import type { ErrorCode } from '../../code-protocol/errors.ts'
import type { InstructionFile } from '../../code-protocol/instructions.ts'
import type { ToolCallRequest, ToolCallResponse } from '../../code-protocol/internal.ts'
import { DEFAULT_LIMITS } from '../../code-protocol/limits.ts'
import { ClientMessage, type HelloAckMessage, type HelloMessage, PROTOCOL_VERSION, safeParseFrame, type WorkspaceAddResultMessage, type WorkspaceInfo } from '../../code-protocol/messages.ts'
import { type ChatJobInfo, POLICY_RANK } from '../../code-protocol/tools.ts'

/** Any tool name is let through, to see it refused. */
export type DeviceCall = Omit<ToolCallRequest, 'tool'> & { tool: string }

/** With the file that came along with the result, if any. */
export type DeviceAnswer = ToolCallResponse & { file?: Buffer }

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

/** What the service tells a device about itself when it connects. */
export type Greeting = Pick<HelloAckMessage, 'heartbeatIntervalMs' | 'limits'>

type FrameOf<Type extends ClientMessage['type']> = Extract<ClientMessage, { type: Type }>

interface RunningCall { chunks: Buffer[]; onProgress: CallOptions['onProgress']; answer: (response: DeviceAnswer) => void }

const PATIENCE = 15_000

/** The service's end of one device's connection. */
export class DeviceConnection {
  readonly deviceId: string
  readonly hello: HelloMessage
  readonly workspaces = new Map<string, WorkspaceInfo>()
  /** The rules of each folder. */
  readonly instructions = new Map<string, InstructionFile[]>()
  environment: DeviceEnvironment | null = null
  /** Background jobs as the device last told of them. */
  jobs: ChatJobInfo[] = []
  /** Every frame that came, the greeting first. */
  readonly frames: ClientMessage[] = []
  /** What came and was no frame of the protocol. */
  readonly invalid: string[] = []
  #socket: WebSocket
  #calls = new Map<string, RunningCall>()
  #questions = new Map<string, (result: Pick<WorkspaceAddResultMessage, 'ok' | 'workspace' | 'reason'>) => void>()
  #listeners = new Set<(frame: ClientMessage) => void>()

  constructor(deviceId: string, socket: WebSocket, hello: HelloMessage) {
    this.deviceId = deviceId
    this.hello = hello
    for (const workspace of hello.workspaces ?? []) this.workspaces.set(workspace.id, workspace)
    this.frames.push(hello)
    this.#socket = socket
    socket.on('message', (data) => this.#take(String(data)))
    socket.on('close', () => this.#end())
  }

  get isOpen(): boolean {
    return this.#socket.readyState === this.#socket.OPEN
  }

  /** Calls a tool on the device. Every outcome is an answer; nothing is thrown. */
  call({ tool, params = {}, timeoutMs = DEFAULT_LIMITS.defaultToolTimeoutMs, context }: DeviceCall, { file, onProgress, signal, id = randomUUID() }: CallOptions = {}): Promise<DeviceAnswer> {
    if (!this.isOpen) return Promise.resolve(failure('device_offline', 'Устройство не на связи'))
    return new Promise((resolve) => {
      const cancel = () => this.cancel(id, 'Остановлено пользователем')
      // The device keeps the time itself; this is for one that never answers.
      const overdue = setTimeout(() => answer(failure('timeout', 'Устройство не ответило')), timeoutMs + PATIENCE)
      const answer = (response: DeviceAnswer) => {
        clearTimeout(overdue)
        signal?.removeEventListener('abort', cancel)
        this.#calls.delete(id)
        resolve(response)
      }
      this.#calls.set(id, { chunks: [], onProgress, answer })
      if (file) this.sendFile(id, file)
      const fileFacts = file && { size: file.length, sha256: createHash('sha256').update(file).digest('hex') }
      const { chatId, turnId, workspaceId, approved, approvedBy, siteGrant } = context
      // The device knows three policies; what "auto" allows, the service has decided before.
      const policy = POLICY_RANK[context.policy] === POLICY_RANK.full ? 'full' : context.policy
      this.send({
        type: 'tool.call', id, tool, params: fileFacts ? { ...params as object, ...fileFacts } : params, timeoutMs,
        context: { chatId, turnId, workspaceId, policy, approved, approvedBy, siteGrant },
      })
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
  askForFolder() {
    const id = randomUUID()
    return new Promise<Pick<WorkspaceAddResultMessage, 'ok' | 'workspace' | 'reason'>>((resolve) => {
      this.#questions.set(id, resolve)
      this.send({ type: 'workspace.add.request', id })
    })
  }

  /** Calls back for each frame of this type, until the function that it gives is called. */
  on<Type extends ClientMessage['type']>(type: Type, callback: (frame: FrameOf<Type>) => void): () => void {
    const listener = (frame: ClientMessage) => { if (frame.type === type) callback(frame as FrameOf<Type>) }
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Gives the next frame of this type. */
  next<Type extends ClientMessage['type']>(type: Type): Promise<FrameOf<Type>> {
    return new Promise((resolve) => {
      const leave = this.on(type, (frame) => {
        leave()
        resolve(frame)
      })
    })
  }

  /** Sends any frame as it is, to see what the device makes of it. */
  send(frame: Record<string, unknown>) {
    if (this.isOpen) this.#socket.send(JSON.stringify({ v: PROTOCOL_VERSION, id: randomUUID(), ...frame }))
  }

  /** Ends the connection with a close code; without one it breaks. */
  close(code?: number, reason?: string) {
    if (code) this.#socket.close(code, reason)
    else this.#socket.terminate()
  }

  #take(text: string) {
    const frame = safeParseFrame(text, ClientMessage)
    if (!frame) {
      console.warn('[service] the device sent no valid frame:', text.slice(0, 300))
      return void this.invalid.push(text)
    }
    this.frames.push(frame)
    this.#apply(frame)
    for (const listener of this.#listeners) listener(frame)
  }

  #apply(frame: ClientMessage) {
    switch (frame.type) {
      case 'blob.chunk': this.#calls.get(frame.id)?.chunks.push(Buffer.from(frame.data, 'base64')); break
      case 'tool.progress': this.#calls.get(frame.id)?.onProgress?.(frame.stream, frame.chunk); break
      case 'tool.result': {
        const call = this.#calls.get(frame.id)
        call?.answer({ ok: true, result: frame.result, meta: frame.meta, ...(call.chunks.length > 0 && { file: Buffer.concat(call.chunks) }) })
        break
      }
      case 'tool.error': this.#calls.get(frame.id)?.answer({ ok: false, error: frame.error }); break
      case 'workspace.update': this.workspaces.set(frame.workspace.id, frame.workspace); break
      case 'workspace.add.result':
        this.#questions.get(frame.id)?.(frame)
        this.#questions.delete(frame.id)
        break
      case 'workspace.instructions': this.instructions.set(frame.workspaceId, frame.files); break
      case 'device.environment': this.environment = frame.environment; break
      case 'jobs.snapshot': this.jobs = frame.jobs; break
    }
  }

  #end() {
    for (const call of this.#calls.values()) call.answer(failure('device_offline', 'Связь с устройством прервалась'))
    for (const answer of this.#questions.values()) answer({ ok: false, reason: 'timeout' })
  }
}

function failure(code: ErrorCode, message: string): DeviceAnswer {
  return { ok: false, error: { code, message } }
}
