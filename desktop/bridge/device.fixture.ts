import { symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { DEFAULT_LIMITS, type Limits } from '../../code-protocol/limits.ts'
import type { Policy, ToolName, ToolResult } from '../../code-protocol/tools.ts'
import type { DispatchOptions } from './calls.ts'
import { inTurn } from './checkpoints/queue.ts'
import { dispatchTool } from './dispatcher.ts'
import { testFolder } from './folder.fixture.ts'
import { setDevicePaths } from './paths.ts'
import { openWorkspace } from './workspace.ts'

interface CallOptions extends DispatchOptions { policy?: Policy; signal?: AbortSignal }

/** A connected folder, and the way in which the service calls its tools. */
export async function connectedFolder(files: Record<string, string | Buffer> = {}, limits: Partial<Limits> = {}) {
  // As where the user's home is a link.
  const data = join(await testFolder(), 'link')
  await symlink('.', data)
  setDevicePaths({ data, runtime: data })
  const root = await testFolder(files)
  const workspace = await openWorkspace(root, { ...DEFAULT_LIMITS, ...limits })
  // Old checkpoints are put away behind the calls.
  onTestFinished(() => inTurn(workspace.id, async () => {}))
  const dispatch = (tool: string, params: unknown, { policy = 'full', signal = new AbortController().signal, ...options }: CallOptions = {}) =>
    dispatchTool(tool, params, policy, workspace, signal, options)
  const call = async <Name extends ToolName>(tool: Name, params: unknown = {}, options?: CallOptions) =>
    (await dispatch(tool, params, options)).result as ToolResult<Name>
  return { root, workspace, dispatch, call }
}

/** The facts of a call in a chat's turn. */
export function inTurnOf(chatId: string, turnId: string): CallOptions {
  return { call: { chatId, turnId } }
}
