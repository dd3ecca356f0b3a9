import type { ChatMessage, ChatTurn, MessagePart, PermissionRequest } from '~/utils/chat/records'
import { messageText, newQuestion, newReply } from '~/utils/chat/reply'
import { inputOf } from '~/utils/chat/stream/send-body'
import { type FolderPolicy, folderPolicyRank } from '~/utils/devices/access'

// What an open chat works out of its messages.

const LABEL_LENGTH = 60

/** Turn id → how its question begins. */
export function turnLabels(messages: ChatMessage[]): Record<string, string> {
  const labels: Record<string, string> = {}
  for (const message of messages) {
    const text = message.role === 'user' && message.turnId ? messageText(message, ' ').replace(/\s+/g, ' ').trim() : ''
    if (text) labels[message.turnId!] = text.length > LABEL_LENGTH ? `${text.slice(0, LABEL_LENGTH)}…` : text
  }
  return labels
}

/** What "allow for the folder" grants: an access for the chat's own folder, and one for each folder that a call names. */
export function folderGrants(requests: PermissionRequest[]): { own?: FolderPolicy; folders: Map<string, FolderPolicy> } {
  const own = requests.filter(({ workspace }) => !workspace)
  const folders = new Map<string, FolderPolicy>()
  for (const { workspace, mode } of requests) {
    if (workspace) folders.set(workspace, stronger(folders.get(workspace) ?? 'read', mode))
  }
  return { ...(own.length && { own: own.reduce((policy: FolderPolicy, { mode }) => stronger(policy, mode), 'edit') }), folders }
}

function stronger(policy: FolderPolicy, wanted: FolderPolicy | undefined): FolderPolicy {
  return wanted && folderPolicyRank(wanted)! > folderPolicyRank(policy)! ? wanted : policy
}

/** Several questions as one: their texts in one part, then everything that was attached. */
export function mergeQuestions(questions: ChatMessage[]): ChatMessage | undefined {
  const last = questions.at(-1)
  if (questions.length < 2 || !last) return last
  const text = questions.map((question) => messageText(question)).filter((text) => text.trim()).join('\n\n')
  return { ...last, content: [{ type: 'text', text }, ...questions.flatMap(({ content }) => content.filter(({ type }) => type !== 'text'))] }
}

/** Grows whenever the assistant starts or stops a background job. */
export function countJobCalls(messages: ChatMessage[]): number {
  return messages.reduce((count, { content }) => count + content.filter((part) => {
    if (part.type !== 'tool_call' || part.tool_call.error_text) return false
    const { name, input } = part.tool_call
    return name === 'job_stop' || (name === 'run_command' && input?.background === true)
  }).length, 0)
}

export function lastReply(messages: ChatMessage[]): ChatMessage | undefined {
  return messages.findLast(({ role }) => role === 'assistant')
}

/** Questions that would go with the page. `after`: the newest turn that was there before them. */
export interface UnsentQuestions { after: number; underway?: MessagePart[]; failed: MessagePart[][] }

/**
 * The last one is on its way, or may be; those before it have failed. Once the service has taken something newer, the
 * author of a failed question has moved on.
 */
export function unsentQuestions(messages: ChatMessage[], isDoubted: boolean): UnsentQuestions {
  const known = messages.findLastIndex(({ turnId }) => turnId !== undefined)
  const failed = messages.slice(known + 1).filter(({ role }) => role === 'user').map(({ content }) => content)
  const underway = isDoubted || messages.at(-1)?.streaming ? failed.pop() : undefined
  return { after: messages[known]?.turnId ?? 0, underway, failed }
}

/** A question whose page went before the service had answered: it is awaited anew, unless it stands there. */
export function awaitQuestion({ underway, after }: UnsentQuestions, messages: ChatMessage[]): ChatMessage[] {
  if (!underway) return []
  const question = newQuestion(underway, new Date().toISOString())
  const isThere = messages.some(({ role, turnId = 0, content }) => role === 'user' && turnId > after && messageText({ content }) === messageText(question))
  return isThere ? [] : [question, newReply({ unsent: { input: inputOf(question) } })]
}

/** Changes with every step that the assistant begins or ends. */
export function toolActivity(message: ChatMessage | undefined): number {
  return (message?.content ?? []).reduce((sum, { type }) => sum + (type === 'tool_call' ? 1 : type === 'tool_using' ? 10_000 : 0), 0)
}

/** A reply that the full context cut off before it said anything. */
export function isEmptyLimited(message: ChatMessage | undefined): boolean {
  return message?.role === 'assistant' && !message.streaming && Boolean(message.contextLimited) && !message.content.length
}

export function latestContext(turns: ChatTurn[]) {
  return turns.findLast(({ context }) => context)?.context
}
