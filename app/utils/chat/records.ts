import type { Assistant } from '~/utils/assistants/records'
import type { BrowserPolicy, FolderPolicy } from '~/utils/devices/access'
import type { MediaAspect } from '~/utils/files/aspect'
import type { ArtifactRef } from '~/utils/files/preview-document'

// ── What the service stores ──────────────────────────────────────────────

export type TurnStatus = 'pending' | 'streaming' | 'completed' | 'failed' | 'stopped'

/** One exchange as the service stores it: what went in and what came out. */
export interface ChatTurn {
  id: number
  status: TurnStatus
  kind?: string | null
  is_input_hidden?: boolean
  input?: TurnContentItem[] | null
  output?: TurnContentItem[] | null
  /** What a running or cut turn has produced so far. */
  partial_output?: TurnContentItem[] | null
  retryable?: boolean
  continuable?: boolean
  context_limited?: boolean
  balance_limited?: boolean
  refusal?: Refusal | null
  trace_id?: string | null
  created_at?: string | null
  completed_at?: string | null
  feedback?: MessageFeedback | null
  permission_requests?: PermissionRequest[] | null
  context?: ChatContextUsage | null
}

/** A piece of a turn. Its payload stands under the key that its type names. */
export interface TurnContentItem {
  type?: string
  id?: unknown
  text?: unknown
  file?: ServerFile
  content_file?: ServerFile
  custom?: CustomContent
  content_custom?: CustomContent
  voice?: { id: number | string; url: string; name?: string; mime_type?: string; duration: number; transcript?: string | null }
  tool_call?: ServerToolCall
  search?: SearchContent
  compaction?: CompactionSummary
  [field: string]: unknown
}

export interface ServerFile {
  id: number | string
  name?: string
  mime_type?: string
  size?: number
  url?: string
  provider_data?: { path?: string } | null
  preview?: { url?: string } | null
  width?: number
  height?: number
  /** A viewing tool showed this file to the model. */
  view?: boolean
  artifact?: Partial<ArtifactRef> | null
  transcript?: TranscriptionSummary | null
}

export interface ServerToolCall {
  id?: unknown
  name: string
  input?: Record<string, unknown> | null
  output?: ToolOutput | null
  started_at?: string | null
  ended_at?: string | null
}

export interface ToolOutput {
  type: string
  text?: string
  content?: TurnContentItem[]
  auto?: ToolAuto
  error?: { message?: unknown }
}

/** Why a call ran without a question. */
export interface ToolAuto { level?: string; reason?: string }

export interface CustomContent { from?: string; content?: { search_results?: Citation[]; images?: SearchImage[]; citations?: string[] } }

export interface SearchContent { results?: Citation[]; citations?: string[]; images?: SearchImage[]; display?: string }

export interface SearchImage { image_url?: string; origin_url?: string; source_url?: string; title?: string; width?: number; height?: number }

export interface Citation { url: string; title?: string; [field: string]: unknown }

// ── What the interface shows ─────────────────────────────────────────────

/** `danger`: failed; `auth`: a guest has used up the free replies; `subscribe`: a free user has. */
export type MessageVariant = 'primary' | 'danger' | 'auth' | 'subscribe'

export interface ChatMessage {
  /** Twice the turn's id for a question, one more for its reply, 0 while not yet known. */
  id: number
  turnId?: number
  role: 'user' | 'assistant' | 'system'
  content: MessagePart[]
  variant: MessageVariant
  streaming?: boolean
  stopping?: boolean
  retrying?: { attempt: number; max: number; reason: string }
  retryable?: boolean
  continuable?: boolean
  contextLimited?: boolean
  balanceLimited?: boolean
  refusal?: Refusal
  traceId?: string
  /** The reply waits for a permission. */
  interrupted?: boolean
  /** What stands after the reply's own words and says why it ended. */
  ending?: string
  /** The request that the service never took, for another try. */
  unsent?: SendMessageBody
  rateable?: boolean
  feedback?: MessageFeedback | null
  time?: string
  /** The system's event text that opened the turn. */
  chatEvent?: string
  limit?: 'seat' | 'organization' | 'topup'
}

export interface Refusal { category: string | null; explanation: string | null; model: string | null }

export interface MessageFeedback { rating: 'like' | 'dislike' | null; comment?: string | null; is_final?: boolean }

interface PartBase {
  /** The tool call that produced the part. */
  tool_id?: string
}

export interface TextPart extends PartBase { type: 'text'; text: string; /** A long paste, kept apart until it is sent. */ pasted?: boolean }

export interface ImagePart extends PartBase {
  type: 'image'
  image: { id: number; name: string; /** `png` of `image/png`. */ type: string; url: string; preview_url?: string; width?: number; height?: number; artifact?: ArtifactRef }
  image_aspect?: MediaAspect
  image_prompt?: string
  image_saved?: boolean
  image_background_removed?: boolean
  image_removing_background?: boolean
  image_previous_url?: string
}

export interface VideoPart extends PartBase {
  type: 'video'
  video: { id: number; name: string; mime_type: string; url: string }
  video_aspect?: MediaAspect
}

export interface DocumentPart extends PartBase {
  type: 'document'
  document: { id: number; name: string; size: number; mime_type: string; url: string; artifact?: ArtifactRef }
}

export interface VoicePart extends PartBase {
  type: 'voice'
  voice: { id: number; url: string; name: string; mime_type: string; duration: number; transcript?: string | null; transcribing?: boolean }
}

export interface ImageLinkPart extends PartBase {
  type: 'image_link'
  image_link: { image: string; link: string; full?: string; title?: string; width?: number; height?: number; display?: string }
}

export interface CitationsPart extends PartBase { type: 'citations'; citations: Citation[] }

export interface TextCitationsPart extends PartBase { type: 'text_citations'; text_citations: string[] }

/** A tool call in progress. */
export interface ToolUsingPart extends PartBase {
  type: 'tool_using'
  /** The name to show; `tool_name` is the service's. */
  tool_using: string
  tool_name?: string
  tool_input?: Record<string, unknown> | null
  /** Shared by the calls that run at once. */
  batch_id?: string
  image_aspect?: MediaAspect
  /** The image that a background removal works on. */
  image_target?: number
  tool_status?: TranscriptionProgress
  live_output?: string
}

export interface ToolCallPart extends PartBase {
  type: 'tool_call'
  batch_id?: string
  tool_call: {
    name: string
    ui_name: string
    input: Record<string, unknown> | null
    output_text?: string
    images?: { url: string; name: string }[]
    error_text?: string
    auto?: ToolAuto
    started_at?: string
    ended_at?: string
  }
}

export interface ImageGeneratingPart extends PartBase { type: 'image_generating'; image_generating?: unknown; image_aspect?: MediaAspect }

export interface ThinkingPart extends PartBase {
  type: 'thinking'
  thinking: { summary: string; started_at?: string; ended_at?: string }
  thinking_active?: boolean
}

/** Text that the user added while the reply ran. */
export interface UserInputPart extends PartBase { type: 'user_input'; user_input: { id: string; text: string; [field: string]: unknown } }

export interface CompactionSummary { tokens_before?: number; tokens_after?: number; trimmed?: boolean; summary?: string; [field: string]: unknown }

/** Without a payload while the compaction runs. */
export interface CompactionPart extends PartBase { type: 'compaction'; compaction?: CompactionSummary }

export interface TranscriptionPart extends PartBase {
  type: 'transcription'
  transcription: {
    state: 'done' | 'failed'
    error?: string
    timestamps?: boolean
    file?: { id: number; name: string; size: number; mime_type: string; url?: string }
    summary?: TranscriptionSummary
  }
}

export interface TranscriptionSummary {
  source?: string
  duration?: number
  languages?: string[]
  segments?: number
  timestamps?: boolean
  preview?: { start: number; text: string }[]
  [field: string]: unknown
}

export interface TranscriptionProgress { kind: 'transcription'; stage: string; [field: string]: unknown }

export type PlanStatus = 'pending' | 'in_progress' | 'completed' | 'failed'
export interface PlanItem { title: string; status: PlanStatus; note?: string }
export interface PlanPart extends PartBase { type: 'plan'; plan: { items: PlanItem[] } }

export interface VideoRequestPart extends PartBase { type: 'video_request'; video_request: { id: string } }
export interface GamePart extends PartBase { type: 'game'; game: { id: string } }
/** Its payload stands under `plan`, not under the type's name. */
export interface ChatGroupPlanPart extends PartBase { type: 'chat_group_plan'; plan: { id: string } }
export interface SkillProposalPart extends PartBase { type: 'skill_proposal'; skill_proposal: { name: string; description: string; content: string } }
export interface SignInOfferPart extends PartBase { type: 'sign_in_offer' }
export interface AppLaunchPart extends PartBase { type: 'app_launch'; app_launch: { id: string; title: string } }
export interface ScheduleProposalPart extends PartBase { type: 'schedule_proposal'; schedule_proposal: { id: string } }

export type MessagePart =
  | TextPart | ImagePart | VideoPart | DocumentPart | VoicePart | ImageLinkPart | CitationsPart | TextCitationsPart
  | ToolUsingPart | ToolCallPart | ImageGeneratingPart | ThinkingPart | UserInputPart | CompactionPart | TranscriptionPart | PlanPart
  | VideoRequestPart | GamePart | ChatGroupPlanPart | SkillProposalPart | SignInOfferPart | AppLaunchPart | ScheduleProposalPart

// ── What passes between an open chat and the service ─────────────────────

export interface ModelIds { llm_model_id?: number; image_generator_id?: number; video_generator_id?: number }

export type SendMessageBody = ModelIds & ({ input: unknown[] } | { retry: true } | { continue: true } | { compact: true })

/** One event of a streamed reply. */
export interface ChatStreamEvent { name: string; data: Record<string, unknown> }

/** A call that waits until the user allows it. */
export interface PermissionRequest {
  /** The tool call's id. */
  id: string
  mode?: FolderPolicy
  /** Set when the call needs elevated rights. */
  level?: string | null
  /** The connected folder that the call concerns. */
  workspace?: string | null
  tool?: string
  target?: string
  /** The assistant's own explanation. */
  reason?: string
  auto?: ToolAuto | null
  browser?: { site?: string; action?: string; sensitive?: 'credentials' | 'purchase' | 'gov_submit' } | null
}

/** Allow once, allow for the folder, or refuse. */
export type PermissionDecision = 'action' | 'project' | 'deny'

/** Text that the user adds while a reply runs. */
export interface QueuedInput { id: string; text: string }

/** How full a chat's context is, in tokens. */
export interface ChatContextUsage {
  tokens: number
  window?: number
  capacity?: number
  exact?: boolean
  breakdown?: Partial<Record<'instruction' | 'tools' | 'summary' | 'messages' | 'tool_results' | 'files', number>>
}

/** A chat as it is opened. */
export interface ChatRecord {
  id: string
  name?: string | null
  assistant: Assistant | null
  /** The latest turns; taken once, when the chat's screen opens. */
  turns?: ChatTurn[]
  first_turn_id?: number | null
  last_used_llm_model_id?: number | null
  last_used_image_generator_id?: number | null
  last_used_video_generator_id?: number | null
  device_id?: string | null
  workspace_id?: string | null
  device_policy?: string | null
  browser_device_id?: string | null
  browser_policy?: BrowserPolicy | null
  /** `cloud`: the chat's tools run on its cloud computer. */
  workspace_mode?: string | null
  scheduled_run?: unknown
  auto_compaction?: boolean
  context_thresholds?: { warn_at: number; compact_at: number } | null
  /** False for a chat from an older service, which may not work well any more. */
  is_not_legacy?: boolean
}
