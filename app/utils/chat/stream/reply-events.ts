/*
 * Turns the named events of one streamed answer into changes of a single message, and tells the
 * chat around it through the scene. A closure keeps what must last between events: the places of
 * numbered pieces, the calls that show nothing, and whether a thought may be open. Each event goes
 * first to the handlers for the chat, then, only while the reply streams, to those for the reply.
 * Order matters, since a stop looks for what its start left behind. Parts that come and go must
 * move the remembered places with them, or later deltas would reach the wrong part.
 */
import { applyBackgroundRemovals, findImage, removalTarget, replaceImage } from '~/utils/chat/background-removal'
import { planPartFromToolCall } from '~/utils/chat/plan'
import type {
  ChatContextUsage, ChatMessage, CompactionSummary, CustomContent, ImagePart, MessagePart, PermissionRequest, Refusal, ServerFile, ThinkingPart, ToolOutput, ToolUsingPart, TurnContentItem, UserInputPart,
} from '~/utils/chat/records'
import { failReply, isRunningPart, replaceContent, settleReply, voicePartOf } from '~/utils/chat/reply'
import type { OwnWords } from '~/utils/chat/stream/own-words'
import { Positions } from '~/utils/chat/stream/positions'
import { partsFromFinishedCall } from '~/utils/chat/tool-results'
import { isHiddenTool, toolDisplayName, toolMediaKind } from '~/utils/chat/tools'
import { asTranscriptionProgress } from '~/utils/chat/transcription'
import { contentPartsFromTurnItem } from '~/utils/chat/turns'
import { normalizeMediaAspect } from '~/utils/files/aspect'

/** The chat around a streamed reply, as its events touch it. */
export interface ReplyScene {
  question(): ChatMessage | undefined
  /** The service says which turn this was. */
  noteTurn(id: number): void
  now(): string
  /** In the user's language. */
  say(words: OwnWords): string
  setContext(usage: ChatContextUsage | undefined): void
  rename(name: string): void
  /** The reply waits until the user allows these calls. */
  paused(requests: PermissionRequest[], calls: ToolUsingPart[]): void
  /** A call that had to wait for its permission, and doesn't show meanwhile. */
  pausedCall(id: unknown): ToolUsingPart | undefined
  /** A text that the user added has become part of the reply. */
  inputArrived(id: string): void
  refused(): void
  completed(): void
  /** What is shown may differ from what the service has: compare when the turn is over. */
  doubt(): void
}

/**
 * Counted in string units from the end: 7990 held plus a chunk of 20 makes 8010, and the first 10
 * are dropped.
 */
const LIVE_OUTPUT_LIMIT = 8000

/**
 * After one of these the retry notice is out of date. Events not listed, such as
 * `content_snapshot` and `tool_call_progress`, leave the notice standing.
 */
const ENDS_RETRYING = new Set([
  'content_delta', 'thinking_start', 'thinking_delta', 'tool_call_start', 'tool_call_stop', 'content_file', 'content_custom', 'input_injected',
  'compaction_start', 'interrupt', 'context_limit', 'refused', 'turn_failed', 'turn_complete', 'turn_canceled',
])

/**
 * The fields come from parsed JSON and nothing checks them against these types, which is why
 * handlers test or convert the values they depend on.
 */
interface EventData {
  [field: string]: unknown
  id?: unknown
  index?: number
  delta?: string
  started_at?: string
  ended_at?: string
  turn_id?: number
  turn?: { id?: number; metadata?: { context?: ChatContextUsage }; refusal?: Partial<Refusal> | null }
}

/** Applies the events of one streamed answer, in their order, to its reply. */
export function createReplyEvents(reply: ChatMessage, scene: ReplyScene): (name: string, data: EventData) => void {
  // Has to follow every change in the length of `reply.content`; the two are separate and nothing
  // else ties them together.
  const positions = new Positions()
  /** Calls that show nothing while they run. */
  const hiddenCalls = new Set<string>()
  // Holds each plan's input until its output arrives. The input may be null or undefined, so ask
  // with `has`, not by the value.
  const planCalls = new Map<string, Record<string, unknown> | null | undefined>()
  // Most events needn't look for an open thought in a long reply.
  let isThinking = true

  // Ends every open thought: one with a summary stays as inactive, an empty one is removed. It
  // walks backwards so that a removal doesn't move parts still to be visited. Whoever may open a
  // thought must set `isThinking` again, or this returns at once.
  function closeThinking() {
    if (!isThinking) return
    isThinking = false
    const { content } = reply
    for (let place = content.length - 1; place >= 0; place--) {
      const part = content[place]!
      if (part.type !== 'thinking' || !part.thinking_active) continue
      if (part.thinking.summary) part.thinking_active = false
      else replaceAt(content, place, [])
    }
  }

  // Three parts in place of one move the later places by 2; none in place of one moves them back
  // by 1 and forgets the piece that stood there.
  function replaceAt(content: MessagePart[], place: number, parts: MessagePart[]) {
    content.splice(place, 1, ...parts)
    positions.replaced(place, parts.length)
  }

  // If piece 5 stands at place 2 and piece 3 arrives, piece 3 goes in at 2 and piece 5 moves to 3.
  // Without a numeric index the parts go to the end and no place is remembered. An empty list must
  // not claim a place.
  function add(content: MessagePart[], index: unknown, parts: MessagePart[]) {
    if (parts.length) content.splice(positions.insert(index, parts.length, content.length), 0, ...parts)
  }

  // Makes the thought if its index has no place yet, or if another kind of part stands there. The
  // second lookup finds it because `add` has just recorded the numeric index.
  function thinkingAt(index: number): ThinkingPart {
    const { content } = reply
    const part = content[positions.get(index) ?? -1]
    if (part?.type === 'thinking') return part
    add(content, index, [{ type: 'thinking', thinking: { summary: '' }, thinking_active: true }])
    return content[positions.get(index)!] as ThinkingPart
  }

  // The common ending. The turn is noted before the reply is settled, because the scene may empty
  // the content when the turn proves to be another one. The extra fields come after settling, so
  // they have the last word. If neither the event nor the reply knows the turn, the history has to
  // decide.
  function stopStreaming(data: EventData, fields: Partial<ChatMessage> = {}) {
    scene.setContext(data.turn?.metadata?.context)
    const turnId = data.turn_id ?? data.turn?.id
    if (typeof turnId === 'number') scene.noteTurn(turnId)
    else if (reply.turnId === undefined) scene.doubt()
    settleReply(reply, scene.now())
    Object.assign(reply, fields)
    endTranscribing()
  }

  // A turn can end before the transcript is done; the question's voice part would then stay marked
  // as transcribing.
  function endTranscribing() {
    const voice = voicePartOf(scene.question())
    if (voice?.voice.transcribing) voice.voice.transcribing = false
  }

  const events: Record<string, (data: EventData) => void> = {
    // A missing, zero or non-numeric count becomes 1.
    turn_retrying: ({ attempt, max, reason }) => {
      reply.retrying = { attempt: Number(attempt) || 1, max: Number(max) || 1, reason: String(reason ?? '') }
    },

    // Replaces the whole content, so all remembered places are rebuilt as well. The first part of
    // each item is kept with its index, because places can be counted only after background
    // removals have been applied to the list.
    content_snapshot: (data) => {
      const items = (data.content ?? []) as (TurnContentItem & { _idx?: number })[]
      const firstParts = new Map<MessagePart, number | undefined>()
      const parts = applyBackgroundRemovals(items.flatMap(({ _idx, ...item }) => {
        // A silent call still pending in the snapshot must be known here, or its stop would be
        // taken for that of an unknown call.
        rememberSilentCall(item, _idx)
        const made = contentPartsFromTurnItem(item, { includePendingTools: true })
        if (made[0]) firstParts.set(made[0], _idx)
        return made
      }))
      positions.clear()
      // If item 0 makes two parts and item 1 makes one, index 0 gets place 0 and index 1 gets
      // place 2.
      parts.forEach((part, place) => { if (firstParts.has(part)) positions.set(firstParts.get(part), place) })
      replaceContent(reply.content, parts)
      // The new content may hold an open thought, so the next event that closes thoughts has to
      // look.
      isThinking = true
      for (const part of parts) if (part.type === 'user_input') scene.inputArrived(part.user_input.id)
    },

    // A second start while a thought is open adds nothing.
    thinking_start: ({ index }) => {
      if (isThinking && reply.content.some((part) => part.type === 'thinking' && part.thinking_active)) return
      isThinking = true
      add(reply.content, index ?? reply.content.length, [{ type: 'thinking', thinking: { summary: '' }, thinking_active: true }])
    },
    // Works without a start before it, and wakes a thought that was already closed.
    thinking_delta: ({ index = 0, delta = '' }) => {
      isThinking = true
      const part = thinkingAt(index)
      part.thinking.summary += delta
      if (!part.thinking_active) part.thinking_active = true
    },
    thinking_stop: ({ index = 0, started_at, ended_at }) => {
      const part = reply.content[positions.get(index) ?? -1]
      if (part?.type === 'thinking' && started_at && ended_at) Object.assign(part.thinking, { started_at, ended_at })
      closeThinking()
    },

    // Closing comes before the lookup: removing an empty thought at place 0 moves this text from 1
    // to 0. If the index has no text part, the delta begins one.
    content_delta: ({ index = 0, delta = '' }) => {
      closeThinking()
      const part = reply.content[positions.get(index) ?? -1]
      if (part?.type === 'text') part.text += delta
      else add(reply.content, index, [{ type: 'text', text: delta }])
    },

    tool_call_start: (data) => {
      const { name, input } = data.tool_call_start as { name: string; input?: Record<string, unknown> | null }
      closeThinking()
      if (rememberSilentCall({ type: 'tool_call', id: data.id, tool_call: { name, input } }, data.index)) return
      const { content } = reply
      const id = textId(data.id)
      // A call with this id may already be shown, running or not. It is then replaced where it
      // stands instead of appearing twice.
      const known = id === undefined ? -1 : content.findIndex((part) => (part.type === 'tool_call' || part.type === 'tool_using') && part.tool_id === id)
      const part = runningCall(name, input, id, content[known])
      // The image is marked at once, and its id is kept on the call so that the stop can find the
      // same image again.
      const target = part.tool_using === 'remove_background' ? findImage(content, removalTarget(input)) : undefined
      if (target) {
        target.image_removing_background = true
        part.image_target = target.image.id
      }
      if (known >= 0) {
        content[known] = part
        positions.set(data.index, known)
      } else add(content, data.index, [part])
      joinBatch(content)
    },

    // Progress for a call that isn't shown is dropped. An unreadable status keeps the previous
    // one.
    tool_call_progress: (data) => {
      const part = reply.content.find((part): part is ToolUsingPart => part.type === 'tool_using' && part.tool_id === data.id)
      const { stream, status, chunk } = (data.tool_call_progress ?? {}) as { stream?: string; status?: unknown; chunk?: unknown }
      if (!part) return
      if (stream === 'status') part.tool_status = asTranscriptionProgress(status) ?? part.tool_status
      else if (typeof chunk === 'string') part.live_output = ((part.live_output ?? '') + chunk).slice(-LIVE_OUTPUT_LIMIT)
    },

    // Silent calls are settled first. The others are looked for among the shown parts, then among
    // the paused calls; what is found supplies the name, input and batch that the stop itself
    // doesn't carry.
    tool_call_stop: (data) => {
      const { content } = reply
      const { output: given, started_at, ended_at } = (data.tool_call_stop ?? {}) as { output?: ToolOutput | null; started_at?: string; ended_at?: string }
      const output = given ?? { type: 'content', content: [] }
      const key = callKey(data.id, data.index)
      if (hiddenCalls.delete(key)) return
      if (planCalls.has(key)) {
        const plan = planPartFromToolCall(planCalls.get(key), output, textId(data.id))
        planCalls.delete(key)
        return add(content, data.index, plan ? [plan] : [])
      }

      const place = placeOfCall(content, data)
      const shown = content[place] as ToolUsingPart | undefined
      const call = shown ?? scene.pausedCall(data.id)
      // Its start was told to somebody else: the service's history knows what ran.
      if (!call) scene.doubt()
      const parts = partsFromFinishedCall({
        name: call?.tool_name ?? call?.tool_using ?? '', input: call?.tool_input, output, started_at, ended_at,
        aspect: call?.image_aspect, toolId: call?.tool_id ?? textId(data.id), batchId: call?.batch_id,
      })
      // With no running part to replace, the results go in by index. For an unknown call the
      // `tool_call` parts are left out, as neither name nor input is known.
      if (!call || !shown) return add(content, data.index, call ? parts : parts.filter(({ type }) => type !== 'tool_call'))

      // The mark goes even when no picture came. With a picture, the image takes it over and the
      // call leaves no part of its own; otherwise the call gives way to its results.
      const target = findImage(content, call.image_target)
      const picture = parts.find((part): part is ImagePart => part.type === 'image')
      if (target) delete target.image_removing_background
      if (target && picture) replaceImage(target, picture, true)
      replaceAt(content, place, target && picture ? [] : parts)
    },

    content_file: (data) => add(reply.content, data.index, contentPartsFromTurnItem({ type: 'file', file: (data.file ?? data.content_file) as ServerFile })),
    content_custom: (data) => add(reply.content, data.index, contentPartsFromTurnItem({ type: 'custom', custom: (data.custom ?? data.content_custom) as CustomContent })),

    // A snapshot may have brought the same text already, so its id is checked before adding.
    input_injected: (data) => {
      const input = data.input_injected as UserInputPart['user_input']
      if (reply.content.some((part) => part.type === 'user_input' && part.user_input.id === input.id)) return
      closeThinking()
      add(reply.content, data.index, [{ type: 'user_input', user_input: input }])
    },

    chat_event: ({ text }) => { reply.chatEvent = String(text ?? '') },

    // The calls are collected before stopping, since noting the turn can empty the content.
    // Without requests the reply still ends as interrupted, but nothing is asked.
    interrupt: (data) => {
      const requests = (data.interrupt as { permission_requests?: PermissionRequest[] } | undefined)?.permission_requests ?? []
      const calls = reply.content.filter((part): part is ToolUsingPart => part.type === 'tool_using' && requests.some(({ id }) => id === part.tool_id))
      stopStreaming(data, { interrupted: true })
      if (requests.length) scene.paused(requests, calls)
    },

    compaction_start: ({ index }) => {
      closeThinking()
      add(reply.content, index, [{ type: 'compaction' }])
    },
    // Finds the latest compaction without a summary, not the one at an index. If no summary came,
    // the placeholder goes.
    compaction_stop: (data) => {
      const { content } = reply
      const place = content.findLastIndex((part) => part.type === 'compaction' && !part.compaction)
      const compaction = data.compaction as CompactionSummary | undefined
      if (place >= 0) replaceAt(content, place, compaction ? [{ type: 'compaction', compaction }] : [])
    },

    // With pieces 0, 1 and 2 at places 0, 1 and 3, retracting from 1 removes everything from place
    // 1 on. If no known piece has that index or a higher one, nothing is cut.
    content_retracted: ({ index }) => {
      const place = typeof index === 'number' ? positions.cutFrom(index) : undefined
      if (place !== undefined) reply.content.splice(place)
    },

    refused: (data) => {
      const { category = null, explanation = null, model = null } = data.turn?.refusal ?? (data.refusal as Partial<Refusal> | undefined) ?? {}
      stopStreaming(data, { retryable: true, continuable: true, refusal: { category, explanation, model } })
      scene.refused()
    },
    context_limit: (data) => stopStreaming(data, { retryable: true, continuable: true, contextLimited: true }),
    turn_canceled: (data) => {
      endTranscribing()
      // Any other stop is the user's own, and ends with the answer to it.
      if (data.cancel_reason === 'balance_exhausted') stopStreaming(data, { retryable: true, continuable: true, balanceLimited: true })
    },
    turn_failed: (data) => {
      stopStreaming(data, { continuable: data.continuable === true })
      if (typeof data.trace_id === 'string') reply.traceId = data.trace_id
      failReply(reply, scene.say(data.reason === 'interrupt_save_failed' ? 'permissionNotSaved' : 'failed'), scene.now())
    },
    // Parts still running give way to a text one for one, so no place moves. `completed` comes
    // last because the scene looks at the reply as it finally stands.
    turn_complete: (data) => {
      reply.content.forEach((part, place) => { if (isRunningPart(part)) reply.content[place] = { type: 'text', text: scene.say('unfinished') } })
      stopStreaming(data, { rateable: true })
      scene.completed()
    },
  }

  /** Hidden calls and plans show nothing until they end; says whether this is one. */
  function rememberSilentCall(item: TurnContentItem, index: number | undefined): boolean {
    // A call that already has its output is finished and is shown like any other.
    const call = item.type === 'tool_call' && !item.tool_call?.output ? item.tool_call : undefined
    if (!call) return false
    const key = callKey(item.id ?? call.id, index)
    if (call.name === 'update_plan') planCalls.set(key, call.input)
    else if (isHiddenTool(call.name)) hiddenCalls.add(key)
    else return false
    return true
  }

  // Tries the id first, then the place of the index, then the first running call that fits. When
  // the event has an id, a running part with a different id is never taken.
  function placeOfCall(content: MessagePart[], { id, index }: EventData): number {
    const callId = textId(id)
    const own = callId === undefined ? -1 : content.findIndex((part) => part.type === 'tool_using' && part.tool_id === callId)
    if (own >= 0) return own
    // Without an id of its own a call is known by its place, else it is the only one that can be meant.
    const isNameless = (part: MessagePart | undefined) => part?.type === 'tool_using' && (callId === undefined || part.tool_id === undefined)
    const mapped = positions.get(index ?? -1) ?? -1
    return isNameless(content[mapped]) ? mapped : content.findIndex(isNameless)
  }

  // Chat events count even after the reply has stopped streaming, so a late `chat_name` still
  // renames the chat. Unknown event names do nothing.
  return (name, data) => {
    chatEvents[name]?.(scene, data)
    if (!reply.streaming) return
    if (reply.retrying && ENDS_RETRYING.has(name)) reply.retrying = undefined
    events[name]?.(data)
  }
}

/** What an event tells about the chat, whether or not a reply streams. */
const chatEvents: Record<string, (scene: ReplyScene, data: EventData) => void> = {
  input_injected: (scene, data) => scene.inputArrived((data.input_injected as { id: string }).id),
  chat_name: (scene, data) => { if (typeof data.chat_name === 'string') scene.rename(data.chat_name) },
  context_usage: (scene, data) => scene.setContext(data.context_usage as ChatContextUsage | undefined),
  // Deltas are appended; the final transcript replaces all that they built up.
  voice_transcription_delta: (scene, { delta = '' }) => transcribe(scene, (voice) => { voice.transcript = (voice.transcript ?? '') + delta }, true),
  voice_transcription_done: (scene, { transcript }) => transcribe(scene, (voice) => { voice.transcript = String(transcript ?? '') }, false),
}

function transcribe(scene: ReplyScene, write: (voice: { transcript?: string | null }) => void, isGoingOn: boolean) {
  const part = voicePartOf(scene.question())
  if (!part) return
  write(part.voice)
  part.voice.transcribing = isGoingOn
}

/**
 * Carries over the batch of the part it replaces, so a call that starts again stays in its group.
 * Optional fields are left out when they have no value.
 */
function runningCall(name: string, input: Record<string, unknown> | null | undefined, id: string | undefined, known: MessagePart | undefined): ToolUsingPart {
  const displayName = toolDisplayName(name)
  const aspect = toolMediaKind(displayName) && normalizeMediaAspect(input?.aspect)
  const batch = known?.type === 'tool_call' || known?.type === 'tool_using' ? known.batch_id : undefined
  return {
    type: 'tool_using', tool_using: displayName, tool_name: name, tool_input: input ?? null,
    ...(id && { tool_id: id }), ...(batch && { batch_id: batch }), ...(aspect && { image_aspect: aspect }),
  }
}

/** Calls that run at once belong together. */
function joinBatch(content: MessagePart[]) {
  // Two running calls `a` and `b` without a batch both get batch `a`; a third that starts
  // meanwhile joins it. A batch already set is kept.
  const running = content.filter((part) => part.type === 'tool_using')
  if (running.length < 2) return
  const batch = running.find((part) => part.batch_id)?.batch_id ?? running.find((part) => part.tool_id)?.tool_id
  if (batch) for (const part of running) part.batch_id ??= batch
}

/**
 * An empty string counts as no id.
 */
function textId(id: unknown): string | undefined {
  return typeof id === 'string' && id ? id : undefined
}

/**
 * Start and stop must yield the same key, or a silent call is never found again. The prefixes keep
 * an id of `3` apart from index 3.
 */
function callKey(id: unknown, index: number | undefined): string {
  return textId(id) === undefined ? `index:${index}` : `id:${id as string}`
}
