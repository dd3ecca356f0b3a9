import type { Policy, ToolName, ToolParams, ToolResult } from '../../../code-protocol/tools.ts'
import type { CallFacts } from '../calls.ts'
import type { Workspace } from '../workspace.ts'

/** What a tool gets beside its checked parameters. */
export interface ToolContext {
  workspace: Workspace
  policy: Policy
  signal: AbortSignal
  /** The user allowed this one call. The path scope and the list of secret files hold all the same. */
  approved: boolean
  /** File bytes that came ahead of the call. */
  input?: Buffer
  call?: CallFacts
  /** A tool puts file bytes here that go out ahead of its result. */
  blob?: Buffer
}

export type RunTool<Name extends ToolName> = (params: ToolParams<Name>, context: ToolContext) => Promise<ToolResult<Name>>

export interface Tool<Name extends ToolName> {
  run: RunTool<Name>
  /** It may change the folder: the turn's checkpoint is taken first. */
  changes?: true
  /** Its answer describes bytes or a picture: no secrets are looked for in it. */
  unredacted?: true
  /** Absent: always. */
  isAvailable?: () => boolean
}
