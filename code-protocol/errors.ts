/*
 * Gives failures one shape: a code from a closed list, a message of at most 2000 characters and
 * optional details. The schemas check a record that arrives, while `protocolError` builds one
 * without checking its length.
 */
import { z } from 'zod'

export const ErrorCode = z.enum([
  'invalid_params',
  'unsupported_tool',
  'path_denied',
  'not_found',
  'too_large',
  'ambiguous_match',
  'no_match',
  'command_failed',
  'workspace_required',
  'workspace_not_found',
  'policy_denied',
  'sandbox_unavailable',
  'elevation_unavailable',
  'level_not_allowed',
  'browser_unavailable',
  'busy',
  'timeout',
  'cancelled',
  'device_offline',
  'internal',
])
export type ErrorCode = z.infer<typeof ErrorCode>

/** The language model reads `message`; `details` are facts for the interface and the audit. */
export const ProtocolError = z.object({
  code: ErrorCode,
  message: z.string().max(2000),
  details: z.record(z.string(), z.unknown()).optional(),
})
export type ProtocolError = z.infer<typeof ProtocolError>

/** The bridge server's own WebSocket close codes. */
export const CloseCode = {
  INVALID_HELLO: 4400,
  UNAUTHORIZED: 4401,
  CHAT_UNAVAILABLE: 4403,
  ALREADY_CONNECTED: 4409,
  FRAME_TOO_LARGE: 4413,
  UNSUPPORTED_VERSION: 4426,
  TOO_MANY_RECONNECTS: 4429,
} as const

/**
 * Null and undefined details both leave the key out, because the schema takes an absent `details`
 * but refuses null. An empty object is kept.
 */
export function protocolError(code: ErrorCode, message: string, details?: Record<string, unknown> | null): ProtocolError {
  return details == null ? { code, message } : { code, message, details }
}
