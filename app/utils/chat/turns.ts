/*
 * Turns the stored turns of a chat into the messages shown for them. Each turn gives an optional
 * user message and one assistant message. Both get their content from contentPartsFromTurnItems,
 * which converts the items one by one and then runs the whole list through
 * applyBackgroundRemovals. The same item can convert differently on each side: asInput marks what
 * the user sent, includePendingTools a reply that still runs.
 */
import { applyBackgroundRemovals } from '~/utils/chat/background-removal'
import { appendSearchParts, numericId, partFromFile } from '~/utils/chat/files'
import { planPartFromToolCall } from '~/utils/chat/plan'
import type { ChatMessage, ChatTurn, MessagePart, TurnContentItem } from '~/utils/chat/records'
import { partsFromFinishedCall } from '~/utils/chat/tool-results'
import { isHiddenTool, toolDisplayName, toolMediaKind } from '~/utils/chat/tools'
import { isChatEventText } from '~/utils/chat/chat-event'
import { normalizeMediaAspect } from '~/utils/files/aspect'

/** The stored turns of a chat as its messages: a question, when there is one to show, and a reply each. */
export function turnsToMessages(turns: ChatTurn[] | null | undefined): ChatMessage[] {
  return (turns ?? []).flatMap((turn) => {
    // A hidden or empty input drops only the question; the turn still gives its reply.
    const question = turn.is_input_hidden || !turn.input?.length ? [] : [questionOf(turn)]
    return [...question, replyOf(turn)]
  })
}

function questionOf(turn: ChatTurn): ChatMessage {
  // Doubling the turn id leaves room for two messages a turn: turn 7 gives question 14 and reply
  // 15, so ids stay distinct across turns and keep their order.
  return {
    id: 2 * turn.id, turnId: turn.id, role: 'user', variant: 'primary', streaming: false,
    content: contentPartsFromTurnItems(turn.input, { asInput: true }),
    ...(turn.created_at && { time: turn.created_at }),
  }
}

function replyOf(turn: ChatTurn): ChatMessage {
  // Used twice below: it marks the message as streaming and lets calls without a result show. Once
  // the turn stops, such calls disappear from the reply.
  const running = isTurnRunning(turn)
  // The event text is left out of the question's content, so the reply carries it as chatEvent. It
  // is found even when the input is hidden.
  const event = turn.input?.find(({ type, text }) => type === 'text' && isChatEventText(String(text ?? '')))
  // An empty output counts as none and falls back to partial_output. Fields added by a conditional
  // spread are absent, not null, when the turn has no value for them.
  return {
    id: 2 * turn.id + 1, turnId: turn.id, role: 'assistant', variant: 'primary', streaming: running,
    content: contentPartsFromTurnItems(turn.output?.length ? turn.output : turn.partial_output, { includePendingTools: running }),
    ...(event && { chatEvent: String(event.text) }),
    ...(turn.permission_requests?.length && { interrupted: true }),
    retryable: turn.retryable ?? false,
    continuable: Boolean(turn.retryable && turn.continuable),
    contextLimited: turn.context_limited ?? false,
    balanceLimited: turn.balance_limited ?? false,
    ...(turn.refusal && { refusal: turn.refusal }),
    ...(turn.trace_id && { traceId: turn.trace_id }),
    ...(turn.completed_at && { time: turn.completed_at }),
    rateable: turn.status === 'completed' && turn.kind !== 'compaction',
    feedback: turn.feedback ?? null,
  }
}

/** A turn that waits for a permission has stopped, whatever its status says. */
export function isTurnRunning({ status, permission_requests: requests }: ChatTurn): boolean {
  return (status === 'streaming' || status === 'pending') && !requests?.length
}

export interface ConversionOptions {
  /** The items are what a user sent: documents show, the system's own event texts don't. */
  asInput?: boolean
  /** Calls without a result are still running and show as such. */
  includePendingTools?: boolean
}

export function contentPartsFromTurnItems(items: TurnContentItem[] | null | undefined, options: ConversionOptions = {}): MessagePart[] {
  // Runs on the joined list, after all items are converted; a caller of contentPartsFromTurnItem
  // gets its parts without this step.
  return applyBackgroundRemovals((items ?? []).flatMap((item) => contentPartsFromTurnItem(item, options)))
}

// Items of these types are message parts already.
const KEPT_PART_TYPES = new Set([
  'text', 'image', 'video', 'document', 'voice', 'image_link', 'citations', 'text_citations', 'tool_using', 'image_generating', 'thinking',
  'user_input', 'video_request', 'game', 'chat_group_plan', 'plan', 'skill_proposal', 'sign_in_offer', 'app_launch', 'schedule_proposal',
])

export function contentPartsFromTurnItem(item: TurnContentItem, options: ConversionOptions = {}): MessagePart[] {
  switch (item.type) {
    case 'text': {
      const text = String(item.text ?? '')
      // Only input hides event texts; in a reply the same text stays an ordinary text part.
      return options.asInput && isChatEventText(text) ? [] : [{ type: 'text', text }]
    }
    case 'file':
    case 'content_file': {
      const file = item.file ?? item.content_file
      const part = file && partFromFile(file, options.asInput ?? false)
      return part ? [part] : []
    }
    case 'voice': {
      if (!item.voice) return []
      // The defaults fill in a missing name or type with an empty string, but a null would pass
      // through, as defaults apply to undefined only.
      const { name = '', mime_type = '', ...voice } = item.voice
      return [{ type: 'voice', voice: { ...voice, id: numericId(voice.id), name, mime_type } }]
    }
    case 'tool_call':
      return toolCallParts(item, options)
    case 'search':
      return searchParts(item.search)
    case 'compaction':
      return item.compaction ? [{ type: 'compaction', compaction: item.compaction }] : []
    case 'custom':
    case 'content_custom': {
      const custom = item.custom ?? item.content_custom
      // Custom items from any other source show nothing.
      if (custom?.from !== 'perplexity') return []
      const { search_results: results, images, citations } = custom.content ?? {}
      return searchParts({ results, images, citations })
    }
    default:
      // An unknown type is dropped silently, so a new kind of ready-made part has to be added to
      // KEPT_PART_TYPES to appear. The copy is shallow, and the cast means its fields go
      // unchecked.
      return item.type && KEPT_PART_TYPES.has(item.type) ? [{ ...item } as unknown as MessagePart] : []
  }
}

function searchParts(search: TurnContentItem['search']): MessagePart[] {
  const parts: MessagePart[] = []
  // appendSearchParts adds to the array it is given, hence the fresh one for each call.
  appendSearchParts(parts, search)
  return parts
}

function toolCallParts(item: TurnContentItem, { includePendingTools = false }: ConversionOptions): MessagePart[] {
  const call = item.tool_call
  if (!call || isHiddenTool(call.name)) return []
  const id = item.id ?? call.id
  // Only a non-empty string serves as an id; with anything else the parts carry no tool id.
  const toolId = typeof id === 'string' && id ? id : undefined
  // Handled before the check for pending calls, so a plan without an output can show even when the
  // turn no longer runs.
  if (call.name === 'update_plan') {
    const plan = planPartFromToolCall(call.input, call.output, toolId)
    return plan ? [plan] : []
  }
  const displayName = toolDisplayName(call.name)
  // Stays falsy for a tool that makes no media, which keeps image_aspect off the part below.
  const aspect = toolMediaKind(displayName) && normalizeMediaAspect(call.input?.aspect)
  // An empty output counts as no result, so such a call is treated as still pending.
  if (call.output) return partsFromFinishedCall({ ...call, output: call.output, aspect, toolId })
  if (!includePendingTools) return []
  return [{
    type: 'tool_using', tool_using: displayName, tool_name: call.name, tool_input: call.input ?? null,
    ...(toolId && { tool_id: toolId }), ...(aspect && { image_aspect: aspect }),
  }]
}
