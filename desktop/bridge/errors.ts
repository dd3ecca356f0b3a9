import { protocolError, type ErrorCode, type ProtocolError } from '../../code-protocol/errors.ts'

/** A refusal or failure that the language model reads: `message` says what to do instead. */
export class ToolFailure extends Error {
  readonly code: ErrorCode
  readonly details: Record<string, unknown> | undefined

  constructor(code: ErrorCode, message: string, details?: Record<string, unknown>) {
    super(message)
    this.name = 'ToolFailure'
    this.code = code
    this.details = details
  }

  toProtocolError(): ProtocolError {
    return protocolError(this.code, this.message, this.details)
  }
}

export function fail(code: ErrorCode, message: string, details?: Record<string, unknown>): never {
  throw new ToolFailure(code, message, details)
}

/** Whatever a tool call raised, as the service may see it. */
export function toProtocolError(error: unknown): ProtocolError {
  if (error instanceof ToolFailure) return error.toProtocolError()
  if (error instanceof Error && error.name === 'AbortError') return protocolError('cancelled', 'Вызов отменён')
  return protocolError('internal', 'Внутренняя ошибка клиента')
}
