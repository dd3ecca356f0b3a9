import { MARKER, redactDeep } from '../../code-protocol/redaction.ts'
import { isToolAllowed, TOOLS, type ToolName } from '../../code-protocol/tools.ts'
import type { CallFacts, DispatchTool } from './calls.ts'
import { ensureTurnCheckpoint } from './checkpoints/store.ts'
import { fail, ToolFailure } from './errors.ts'
import { hasCode } from './files/regular.ts'
import { nestedInstructions } from './instructions.ts'
import { PLATFORM_LABEL } from './platform.ts'
import { resolvePath } from './security/path-scope.ts'
import type { Tool, ToolContext } from './tools/context.ts'
import { HANDLERS } from './tools/table.ts'
import type { Workspace } from './workspace.ts'

/** Runs one tool call in a folder: whether it may, with what, and what of its answer may go out. */
export const dispatchTool: DispatchTool = async (tool, rawParams, policy, workspace, signal, options = {}) => {
  const started = performance.now()
  const { approved = false, input, call } = options
  if (!implemented(tool)) fail('unsupported_tool', `Тул "${tool}" не поддерживается этой версией Vesk Ai для ${PLATFORM_LABEL}`, { tool })
  if (!approved && !isToolAllowed(tool, policy)) fail('policy_denied', `Тул "${tool}" запрещён режимом "${policy}"`, { tool, policy })
  const params = checkParams(tool, rawParams)
  if (call?.chatId) for (const listener of listeners) listener(call.chatId)

  const context: ToolContext = { workspace, policy, signal, approved, ...(input && { input }), ...(call && { call }) }
  const handler = HANDLERS[tool] as Tool<ToolName>
  if (signal.aborted) failCancelled()
  if (handler.changes && call?.chatId && call.turnId) {
    await unlessAborted(signal, ensureTurnCheckpoint(workspace, call.chatId, call.turnId))
    if (signal.aborted) failCancelled()
  }

  const answer = await handler.run(params as never, context).catch((error: unknown) => refuse(error, signal))
  if (signal.aborted) failCancelled()
  const withRules = await withNestedInstructions(tool, params, answer, workspace, call)
  const result = handler.unredacted ? withRules : redactDeep(withRules).value
  const text = JSON.stringify(result ?? null)
  // Also by the tool itself, where it gives a part of a text.
  const redacted = !handler.unredacted && text.search(MARKER) >= 0
  return {
    result,
    meta: { durationMs: Math.round(performance.now() - started), redacted, bytes: Buffer.byteLength(text) },
    ...(context.blob && { blob: context.blob }),
  }
}

export function implemented(tool: string): tool is ToolName {
  return Object.hasOwn(HANDLERS, tool) && (HANDLERS[tool as ToolName]?.isAvailable?.() ?? true)
}

/** What the service is told at each greeting. */
export function capabilities(): string[] {
  return [...Object.keys(HANDLERS).filter(implemented), 'workspace_instructions', 'background_jobs']
}

const listeners = new Set<(chatId: string) => void>()

/** Hears of every call of a chat: what the chat has running is in use. */
export function onChatCall(listener: (chatId: string) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Adds the project's rules for the directories that the turn sees for the first time. */
export async function withNestedInstructions(tool: string, params: unknown, result: unknown, workspace: Workspace, call?: CallFacts): Promise<unknown> {
  if (!call?.turnId || (tool !== 'read_file' && tool !== 'list_dir') || !result || typeof result !== 'object') return result
  try {
    const { rel } = await resolvePath(workspace.root, (params as { path?: string }).path)
    const directory = tool === 'list_dir' ? rel : rel.split('/').slice(0, -1).join('/')
    const instructions = await nestedInstructions(workspace.root, workspace.id, directory, `${call.chatId ?? ''}:${call.turnId}`)
    return instructions.length ? { ...result, instructions } : result
  } catch {
    return result
  }
}

function checkParams(tool: ToolName, rawParams: unknown): unknown {
  const parsed = TOOLS[tool].params.safeParse(rawParams ?? {})
  if (parsed.success) return parsed.data
  const issues = parsed.error.issues.map(({ path, message }) => ({ path: path.join('.'), message }))
  return fail('invalid_params', 'Параметры не прошли схему', { tool, issues })
}

/** What a tool raised, in words for the model where the system's own say little. */
function refuse(error: unknown, signal: AbortSignal): never {
  if (error instanceof ToolFailure) throw error
  if (signal.aborted) failCancelled()
  if (hasCode(error, 'ENOENT')) fail('not_found', 'Файл или директория не найдены')
  if (hasCode(error, 'EACCES', 'EPERM')) fail('path_denied', 'Нет прав доступа к пути (проверьте доступ Vesk Ai к файлам в настройках macOS)')
  throw error
}

function failCancelled(): never {
  fail('cancelled', 'Вызов отменён')
}

/** A cancelled call doesn't wait for the checkpoint, which is finished for those that follow. */
async function unlessAborted(signal: AbortSignal, work: Promise<void>): Promise<void> {
  const settled = new AbortController()
  const aborted = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve(), { signal: settled.signal, once: true }))
  await Promise.race([work, aborted])
  settled.abort()
}
