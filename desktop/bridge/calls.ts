import type { Policy } from '../../code-protocol/tools.ts'
import type { Workspace } from './workspace.ts'

export type OutputStream = 'stdout' | 'stderr'

/** What the service says about a call, beyond its parameters. */
export interface CallFacts {
  chatId?: string
  turnId?: string
  /** Only for an approved call: the user, or the service's own judgement. */
  approvedBy?: 'user' | 'auto'
  /** Takes the output of a running command; only `run_command` has it. */
  progress?: (stream: OutputStream, chunk: Buffer) => void
}

export interface DispatchOptions {
  /** The user allowed this one call. */
  approved?: boolean
  /** File bytes that came ahead of the call. */
  input?: Buffer
  call?: CallFacts
}

export interface DispatchOutcome {
  result: unknown
  meta: { durationMs: number; redacted: boolean; bytes: number }
  /** File bytes that go out ahead of the result. */
  blob?: Buffer
}

/** Runs one tool call in a folder; throws what `toProtocolError` turns into the answer. */
export type DispatchTool = (
  tool: string,
  rawParams: unknown,
  policy: Policy,
  workspace: Workspace,
  signal: AbortSignal,
  options?: DispatchOptions,
) => Promise<DispatchOutcome>
