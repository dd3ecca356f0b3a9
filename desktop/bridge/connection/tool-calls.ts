import { protocolError, type ErrorCode, type ProtocolError } from '../../../code-protocol/errors.ts'
import { DEFAULT_LIMITS } from '../../../code-protocol/limits.ts'
import type { BlobChunkMessage, CallContext, ToolCallMessage } from '../../../code-protocol/messages.ts'
import { redactDeep } from '../../../code-protocol/redaction.ts'
import type { DispatchOptions, DispatchOutcome, DispatchTool } from '../calls.ts'
import { fail, toProtocolError } from '../errors.ts'
import { IncomingFile, sendFile } from './file-transfer.ts'
import type { BridgeSocket } from './socket.ts'
import { summarizeCall } from './summary.ts'
import { logFailure } from '../util/log.ts'
import { LONGEST_TIMER_MS } from '../util/longest-timer.ts'
import { ProgressStream } from './progress.ts'
import type { Workspace } from '../workspace.ts'

/** A call as the list of recent calls shows it; `workspace` is the folder's name. */
export interface CallRecord { id: string; tool: string; summary: string; workspace: string; error?: ErrorCode }
export type CallEvent = { type: 'tool-start' | 'tool-done'; call: CallRecord }

interface ToolCallsOptions {
  socket: BridgeSocket
  workspaces: ReadonlyMap<string, Workspace>
  /** The ids of all calls that ever ran, on this connection or an earlier one: none runs again. */
  started: StartedCalls
  dispatchTool: DispatchTool
  onEvent: (event: CallEvent) => void
}

const MAX_MESSAGE_CHARS = 2000
/** No tool's name is longer; the list of recent calls keeps what it shows. */
const MAX_NAME_CHARS = 100
const REMEMBERED_CALLS = 1000
/** Files that wait for their call. Beyond that, the oldest one's call will not come any more. */
const MAX_WAITING_FILES = 16
const MAX_WAITING_BYTES = 2 * DEFAULT_LIMITS.maxImportBytes
/** A tool that hangs, as on a lost network drive, doesn't heed its abort: the call is answered without it. */
const ABORT_GRACE_MS = 5000

/**
 * The calls of one connection. They are answered on it or not at all: once it has ended,
 * the service itself answers for them, and an answer on the next connection would be a second one.
 */
export class ToolCalls {
  maxConcurrent = DEFAULT_LIMITS.maxConcurrentCalls
  private readonly options: ToolCallsOptions
  private readonly running = new Map<string, RunningCall>()
  private readonly incoming = new Map<string, IncomingFile>()

  constructor(options: ToolCallsOptions) {
    this.options = options
  }

  get busy(): boolean {
    return this.running.size > 0
  }

  takeChunk(chunk: BlobChunkMessage): void {
    const file = this.incoming.get(chunk.id) ?? new IncomingFile()
    this.incoming.set(chunk.id, file)
    file.take(chunk)
    while (this.incoming.size > MAX_WAITING_FILES || this.waitingBytes > MAX_WAITING_BYTES) {
      this.incoming.delete(this.incoming.keys().next().value!)
    }
  }

  async run(message: ToolCallMessage): Promise<void> {
    const { id, tool, params, timeoutMs, context } = message
    const file = this.incoming.get(id)
    this.incoming.delete(id)
    if (this.options.started.has(id)) return
    const workspace = this.resolveWorkspace(context.workspaceId)
    const record: CallRecord = { id, tool: tool.slice(0, MAX_NAME_CHARS), summary: summarizeCall(tool, params), workspace: 'root' in workspace ? workspace.name : '' }

    if (file?.failure) return this.refuse(record, protocolError('internal', file.failure))
    if (this.running.size >= this.maxConcurrent) return this.refuse(record, protocolError('busy', 'Превышена конкурентность вызовов на устройстве'))
    if (!('root' in workspace)) return this.refuse(record, workspace)

    const call = new RunningCall(timeoutMs)
    this.running.set(id, call)
    this.options.started.add(id)
    this.options.onEvent({ type: 'tool-start', call: record })
    const progress = tool === 'run_command'
      ? new ProgressStream((stream, chunk) => this.options.socket.send({ v: 1, type: 'tool.progress', id, stream, chunk }))
      : undefined
    let failure: ProtocolError | undefined
    try {
      const outcome = await Promise.race([call.abandoned, this.options.dispatchTool(tool, params, context.policy, workspace, call.signal, {
        approved: context.approved ?? false,
        ...(file && { input: file.read() }),
        call: { ...callFacts(context), ...(progress && { progress: (stream, chunk) => progress.push(stream, chunk) }) },
      })])
      progress?.close()
      await this.answer(id, outcome, call.signal)
    } catch (error) {
      progress?.close()
      failure = call.timedOut ? protocolError('timeout', 'Тул не успел выполниться за отведённое время') : toProtocolError(error)
      if (failure.code === 'internal') logFailure(`[bridge] внутренняя ошибка тула ${tool}`, error)
    }
    call.end()
    this.running.delete(id)
    if (failure) this.refuse(record, failure)
    else this.options.onEvent({ type: 'tool-done', call: record })
  }

  cancel(id: string): void {
    this.incoming.delete(id)
    this.running.get(id)?.abort()
  }

  /** The connection has ended. */
  drop(): void {
    for (const call of this.running.values()) {
      call.end()
      call.abort()
    }
    this.incoming.clear()
  }

  private get waitingBytes(): number {
    return this.incoming.values().reduce((sum, { memory }) => sum + memory, 0)
  }

  private resolveWorkspace(id: string | undefined): Workspace | ProtocolError {
    const { workspaces } = this.options
    if (id !== undefined) return workspaces.get(id) ?? protocolError('workspace_not_found', 'Папка не найдена на устройстве', { workspaceId: id })
    const [only] = workspaces.values()
    return only && workspaces.size === 1 ? only : protocolError('workspace_required', 'Не указана папка, а на устройстве их несколько')
  }

  private async answer(id: string, { result, meta, blob }: DispatchOutcome, signal: AbortSignal): Promise<void> {
    const { socket } = this.options
    if (blob && !await sendFile(socket, id, blob, signal)) fail('cancelled', 'Вызов отменён')
    const isSent = socket.send({ v: 1, type: 'tool.result', id, result, meta })
    if (!isSent && socket.isOpen) fail('too_large', 'Результат тула больше лимита фрейма', { maxFrameBytes: socket.maxFrameBytes })
  }

  private refuse(record: CallRecord, error: ProtocolError): void {
    this.sendError(record.id, redactDeep(error).value)
    this.options.onEvent({ type: 'tool-done', call: { ...record, error: error.code } })
  }

  private sendError(id: string, { code, message, details }: ProtocolError): void {
    const { socket } = this.options
    const short = protocolError(code, message.slice(0, MAX_MESSAGE_CHARS))
    const isSent = socket.send({ v: 1, type: 'tool.error', id, error: details ? { ...short, details } : short })
    // The details can quote parameters of any size; the service needs an answer all the same.
    if (!isSent) socket.send({ v: 1, type: 'tool.error', id, error: short })
  }
}

/** As many as could still come again. */
export class StartedCalls {
  private readonly ids = new Set<string>()

  has(id: string): boolean {
    return this.ids.has(id)
  }

  add(id: string): void {
    this.ids.add(id)
    if (this.ids.size > REMEMBERED_CALLS) this.ids.delete(this.ids.values().next().value!)
  }
}

class RunningCall {
  timedOut = false
  private readonly controller = new AbortController()
  private readonly grace = Promise.withResolvers<never>()
  private timer: NodeJS.Timeout

  constructor(timeoutMs: number) {
    this.timer = setTimeout(() => {
      this.timedOut = true
      this.abort()
    }, Math.min(timeoutMs, LONGEST_TIMER_MS))
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Fails when the call was aborted and still goes on. */
  get abandoned(): Promise<never> {
    return this.grace.promise
  }

  abort(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.grace.reject(this.signal.reason), ABORT_GRACE_MS)
    this.controller.abort()
  }

  end(): void {
    clearTimeout(this.timer)
  }
}

function callFacts({ chatId, turnId, approved, approvedBy }: CallContext): DispatchOptions['call'] {
  return {
    ...(chatId !== undefined && { chatId: String(chatId) }),
    ...(turnId !== undefined && { turnId: String(turnId) }),
    ...(approved && approvedBy && { approvedBy }),
  }
}
