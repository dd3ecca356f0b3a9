/*
 * Turns the result of a finished tool call into the message parts that a reader sees.
 * partsFromFinishedCall offers the result to the card readers in turn, and the first answer that
 * isn't null or undefined wins. If none answers, the files in the output are collected, and stepOf
 * describes the call itself unless a video request card, a skipped request or the tool's own
 * picture or video makes that needless. The readers share no state: they go by the tool's name,
 * and some also by fixed words in the output text.
 */
import { filePartsFromToolOutput, viewedFiles } from '~/utils/chat/files'
import type { AppLaunchPart, ChatGroupPlanPart, GamePart, MessagePart, ServerToolCall, SignInOfferPart, ToolOutput, TurnContentItem, VideoRequestPart } from '~/utils/chat/records'
import { scheduleProposalFromToolResult } from '~/utils/chat/schedule-proposal'
import { extractSkillProposal } from '~/utils/chat/skill-proposal'
import { keepsViewedFiles, showsOutputDocuments, toolDisplayName, toolMediaKind } from '~/utils/chat/tools'
import { transcriptionPartFromResult } from '~/utils/chat/transcription'
import type { MediaAspect } from '~/utils/files/aspect'

const OUTPUT_TEXT_LIMIT = 4000

export interface FinishedCall extends ServerToolCall { output: ToolOutput; aspect?: MediaAspect; toolId?: string; batchId?: string }

/** What a finished tool call shows: the card of its special result, or the call's step with the files it made. */
export function partsFromFinishedCall(call: FinishedCall): MessagePart[] {
  const { name, input, output, toolId } = call
  // A null passes the result on to the next reader, while 'skip' ends the search just as a card
  // does. Transcription answers for a failed call too; the readers in this file decline an error,
  // so it can reach stepOf and show its message.
  const card = transcriptionPartFromResult(name, output, toolId, input)
    ?? extractSkillProposal(name, input, output, toolId)
    ?? appLaunchPartFromResult(name, output, toolId)
    ?? signInOfferPartFromResult(name, output, toolId)
    ?? gamePartFromResult(name, output, toolId)
    ?? chatGroupPlanPartFromResult(name, output, toolId)
    ?? scheduleProposalFromToolResult(name, output, toolId)
  // 'skip' is a truthy string, so it has to be caught before the next check, which would wrap it
  // as a part.
  if (card === 'skip') return []
  if (card) return [card]

  // The card readers above compare the raw name, but the helpers below take the display name:
  // generate_image is looked up as image_generation.
  const shownName = toolDisplayName(name)
  const files = output.type !== 'content' ? [] : filePartsFromToolOutput(output.content, {
    aspect: call.aspect,
    prompt: shownName === 'image_generation' && typeof input?.prompt === 'string' ? input.prompt : undefined,
    withDocuments: showsOutputDocuments(shownName),
    keepViewed: keepsViewedFiles(shownName),
    saved: shownName === 'save_image',
  })
  const media = toolMediaKind(shownName)
  const hasMedia = media !== undefined && files.some(({ type }) => type === media)
  // An image_generation call that brought an image shows just its files. If it brought only text,
  // no file matches the media kind and the step stays, so the call doesn't vanish. A skipped video
  // request without files leaves an empty list.
  if (hasMedia || isVideoRequestSkipped(name, output)) return files
  // The video request is read here and not in the chain above, because its card stands in for the
  // step while the files still follow it.
  return [videoRequestPartFromResult(name, output, toolId) ?? stepOf(call, shownName), ...files]
}

function stepOf(call: FinishedCall, shownName: string): MessagePart {
  const { output } = call
  const hasContent = output.type === 'content'
  const text = hasContent ? toolOutputText(output.content) : undefined
  // Tools that keep viewed files had them requested as file parts above, so the step doesn't carry
  // them a second time.
  const images = hasContent && !keepsViewedFiles(shownName) ? viewedFiles(output.content) : undefined
  const error = toolErrorText(output)
  // Fields without a value are left out instead of being set to undefined; input alone is always
  // there, as null if need be. The two times go in together or not at all.
  return {
    type: 'tool_call',
    ...(call.toolId && { tool_id: call.toolId }),
    ...(call.batchId && { batch_id: call.batchId }),
    tool_call: {
      name: call.name,
      ui_name: shownName,
      input: call.input ?? null,
      ...(text && { output_text: text }),
      ...(images && { images }),
      ...(error && { error_text: error }),
      ...(hasContent && output.auto && { auto: output.auto }),
      ...(call.started_at && call.ended_at && { started_at: call.started_at, ended_at: call.ended_at }),
    },
  }
}

/**
 * Joins the text items with a blank line between them and trims before measuring. 4000 characters
 * stay whole; 4001 become the first 4000 and an ellipsis. Blank text gives undefined, so callers
 * need no check for an empty string.
 */
export function toolOutputText(items: TurnContentItem[] | null | undefined): string | undefined {
  const text = (items ?? []).flatMap((item) => item.type === 'text' ? [String(item.text ?? '')] : []).join('\n\n').trim()
  if (!text) return undefined
  return text.length > OUTPUT_TEXT_LIMIT ? `${text.slice(0, OUTPUT_TEXT_LIMIT)}…` : text
}

export function toolErrorText(output: ToolOutput | null | undefined): string | undefined {
  const message = output?.type === 'error' ? output.error?.message : undefined
  return typeof message === 'string' ? message : undefined
}

// The service announces its cards in the tools' results, in these exact words. A `skip` leaves nothing to show.

export function appLaunchPartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): AppLaunchPart | null {
  // Reads the texts itself instead of through toolOutputText, so a long title isn't cut at the
  // limit.
  if (toolName !== 'ext_open_app' || !output || output.type === 'error') return null
  const text = output.text ?? (output.content ?? []).map((item) => String(item.text ?? '')).join('')
  // The greedy group runs to the last closing quote followed by a full stop, so a title may hold
  // quotes of its own: «Счёт «2»». gives Счёт «2». The s flag lets it span lines.
  const [, id, title] = /APP CARD ([0-9a-f-]{36}) shown to the user: «(.*)»\./is.exec(text) ?? []
  // An empty title still makes a card, hence the comparison with undefined instead of a truth
  // test.
  return id && title !== undefined ? { type: 'app_launch', app_launch: { id, title }, ...(toolId && { tool_id: toolId }) } : null
}

export function signInOfferPartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): SignInOfferPart | null {
  if (toolName !== 'ext_offer_sign_in' || !output || output.type === 'error') return null
  return { type: 'sign_in_offer', ...(toolId && { tool_id: toolId }) }
}

export function videoRequestPartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): VideoRequestPart | null {
  // Compares the display name, so request_video and video_request are both accepted.
  if (toolDisplayName(toolName) !== 'video_request' || output?.type !== 'content') return null
  const id = firstMatch(output, /VIDEO REQUEST ([0-9a-f-]{36})/i)
  // The pattern ignores case, so the id is lowered to give one spelling however the service wrote
  // it.
  return id ? { type: 'video_request', video_request: { id: id.toLowerCase() }, ...(toolId && { tool_id: toolId }) } : null
}

export function isVideoRequestSkipped(toolName: string, output: ToolOutput | null | undefined): boolean {
  return toolDisplayName(toolName) === 'video_request' && (output?.content ?? []).some(({ type, text }) => type === 'text' && String(text ?? '').startsWith('VIDEO REQUEST SKIPPED'))
}

export function gamePartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): GamePart | 'skip' | null {
  if (toolName !== 'start_game' || output?.type !== 'content') return null
  const text = toolOutputText(output.content) ?? ''
  // The words must open the trimmed text. Text that fits neither this nor the pattern below gives
  // null, and the call is then shown as an ordinary step.
  if (text.startsWith('GAME SKIPPED')) return 'skip'
  const id = /^GAME ([\w-]+) started/i.exec(text)?.[1]
  return id ? { type: 'game', game: { id }, ...(toolId && { tool_id: toolId }) } : null
}

export function chatGroupPlanPartFromResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): ChatGroupPlanPart | 'skip' | null {
  if (toolName !== 'propose_chat_groups' || output?.type !== 'content') return null
  const text = toolOutputText(output.content) ?? ''
  if (text.startsWith('PLAN SKIPPED')) return 'skip'
  const id = /^CHAT GROUP PLAN ([\w-]+) proposed/i.exec(text)?.[1]
  return id ? { type: 'chat_group_plan', plan: { id }, ...(toolId && { tool_id: toolId }) } : null
}

/**
 * Tries each text item by itself, so a match can't span two items. The pattern must not have the g
 * flag: exec would then start from where its last match ended.
 */
function firstMatch(output: ToolOutput, pattern: RegExp): string | undefined {
  for (const { type, text } of output.content ?? []) {
    const match = type === 'text' ? pattern.exec(String(text ?? ''))?.[1] : undefined
    if (match) return match
  }
  return undefined
}
