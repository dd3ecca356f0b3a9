/*
 * Lets a scripted reply run a tool on the user's computer. `questionFor` weighs the tool's level
 * against the chat's policy and says whether to ask first; `useDevice` asks, then makes the call
 * inside a step of the reply. Failures are thrown inside that step, which leaves the result
 * undefined for the caller. A file that comes back is stored and added to the step's output.
 */
import { randomUUID } from 'node:crypto'
import { commandLevel, POLICY_RANK, type RunCommandParams, TOOLS, type ToolName, type ToolParams, type ToolResult } from '../../../code-protocol/tools.ts'
import type { FolderPolicy } from '../areas/chats.ts'
import { connectionOf } from '../areas/devices.ts'
import { fileRecord, storeFile } from '../areas/files.ts'
import type { DeviceCall } from '../device.ts'
import type { Run } from '../run.ts'
import type { PermissionRequest } from '../turns.ts'
import { content, type Place } from './scene.ts'

/**
 * False also when the device is connected but has no workspaces, as a size of 0 counts as none.
 */
export function hasFolder({ service, chat }: Place): boolean {
  return Boolean(chat.device_id && connectionOf(service, chat.device_id)?.workspaces.size)
}

/** Parameters as the assistant writes them; the device fills in the defaults. */
type Given<Name extends ToolName> = Partial<ToolParams<Name>>

/**
 * Calls a tool on the chat's computer as a step of the reply, after asking the user where the chat's policy
 * does not allow it. Gives nothing when the call failed; the step then shows why.
 */
export async function useDevice<Name extends ToolName>(reply: Run, { service, chat }: Place, tool: Name, params: Given<Name>): Promise<ToolResult<Name> | undefined> {
  // One id ties together the question, the step and its progress.
  const id = `call_${randomUUID().slice(0, 8)}`
  const policy = chat.device_policy ?? 'auto'
  const question = questionFor(id, tool, params, policy)
  const decision = question ? (await reply.ask([question]))[id] : undefined
  let result: ToolResult<Name> | undefined

  await reply.use(tool, params, async () => {
    // Thrown within the step, not before it, so that a denied call still appears in the reply.
    if (decision === 'deny') throw new Error('Пользователь отказал в разрешении на это действие')
    // Looked up after the question, since the device may disconnect while the user decides.
    const connection = connectionOf(service, chat.device_id)
    if (!connection) throw new Error('[device_offline] Устройство пользователя недоступно')
    // A decision that gets this far is a consent. 'bypass' never asks, so its grant is 'auto' and
    // the device is told 'full'. With no grant, the approval fields are left out.
    const grant = decision ? 'user' : policy === 'bypass' ? 'auto' : undefined
    const context = {
      chatId: chat.id, turnId: reply.turn.id, workspaceId: chat.workspace_id ?? undefined, policy: policy === 'bypass' ? 'full' : policy,
      ...(grant && { approved: true, approvedBy: grant }),
    } satisfies DeviceCall['context']
    const onProgress = (_stream: string, chunk: string) => reply.progress(id, { chunk })
    const answered = await connection.call({ tool, params, context, timeoutMs: 120_000 }, { signal: reply.signal, onProgress })
    if (!answered.ok) throw new Error(`[${answered.error.code}] ${answered.error.message}`)
    result = answered.result as ToolResult<Name>
    if (!answered.file) return content(JSON.stringify(result))
    const isPicture = tool === 'browser_screenshot'
    // The defaults suit a screenshot whose result names no file or type.
    const { name = 'снимок.png', mime = 'image/png' } = answered.result as { name?: string; mime?: string }
    return content(JSON.stringify(result), { type: 'file', file: { ...fileRecord(storeFile(service, name, mime, answered.file)), view: isPicture } })
  }, id)
  return result
}

/** The permission that a call needs beyond the chat's policy. */
function questionFor(id: string, tool: ToolName, params: object, policy: FolderPolicy): PermissionRequest | undefined {
  const { path, command, url, reason } = params as { path?: string; command?: string; url?: string; reason?: string }
  const target = path ?? command ?? url
  const level = tool === 'run_command' ? commandLevel(params as RunCommandParams) : TOOLS[tool].policy
  if (policy === 'bypass') return undefined
  if (level === 'unsandboxed' || level === 'admin') return { id, tool, target, mode: 'full', level, reason: reason ?? 'Иначе эту команду не выполнить' }
  // Comes before the ranks, so 'auto' asks even where its rank would do. `\brm\b` finds 'rm -r
  // build' but not 'format'.
  if (policy === 'auto' && /\brm\b|\bmkfs\b|--force/.test(command ?? '')) return { id, tool, target, mode: 'auto', reason, auto: { reason: 'Команда может удалить данные без возврата' } }
  // An equal rank is enough; a question is asked when the policy ranks below the tool's level.
  return POLICY_RANK[policy] >= POLICY_RANK[level] ? undefined : { id, tool, target, mode: level }
}
