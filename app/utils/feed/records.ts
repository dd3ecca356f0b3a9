import type { ChatMessage, MessagePart } from '~/utils/chat/records'
import type { ComposerVoice } from '~/utils/composer/payload'
import type { DocumentKind } from '~/utils/files/document-kind'
import type { ArtifactRef } from '~/utils/files/preview-document'

// What the next design shows of a chat: one entry for each message, an answer cut into blocks.

export type FeedMessage = FeedQuestion | FeedAnswer

/** What the feed knows of the chat around its messages. */
export interface FeedContext {
  keyOf: (message: ChatMessage) => string | number
  /** The chat's files live on its cloud computer. */
  cloud: boolean
  /** The external server whose key stands in a tool's name. */
  mcp?: (key: string) => { name: string; icon?: string } | undefined
  /** The title of a skill of the chat's assistant. */
  skill?: (name: string) => string | undefined
  /** There is nothing to compact but the last question. */
  onlyQuestion?: boolean
}

export interface FeedQuestion {
  id: string
  role: 'user'
  text: string
  files: File[]
  voice: ComposerVoice | null
  transcribing: boolean
  origin: ChatMessage
  /** Neighbours are questions, too: the answers between them said nothing. */
  stack?: { prev: boolean; next: boolean }
}

export interface FeedAnswer {
  id: string
  role: 'assistant'
  origin: ChatMessage
  blocks: FeedBlock[]
  /** `waiting`: for a permission; `working`: there are steps but no text yet. */
  status: 'waiting' | 'thinking' | 'working' | 'streaming' | 'done'
  plan: FeedPlanItem[] | null
  sources: FeedSource[]
  retry: { attempt: number; max: number } | null
  failure: FeedFailure | null
  /** The answer broke off and can be continued. */
  cut: boolean
  /** Grows with every piece that arrives. */
  beat: number
}

export interface FeedPlanItem { title: string; status: 'pending' | 'active' | 'done' | 'failed' }

export interface FeedSource { url: string; host: string; title: string }

export type FeedFailure =
  | { kind: 'refusal' }
  | { kind: 'balance' }
  | { kind: 'context'; onlyQuestion?: boolean }
  | { kind: 'error'; code: string }

export type FeedBlock =
  | FeedTextBlock | FeedThinkingBlock | FeedToolStep | FeedImagesBlock | FeedFoundBlock
  | FeedVideoBlock | FeedFileBlock | FeedAppBlock | FeedCardBlock

/** What the assistant did on the way. */
export type FeedStep = FeedThinkingBlock | FeedToolStep

export interface FeedTextBlock { kind: 'text'; id: string; text: string }

export interface FeedThinkingBlock { kind: 'thinking'; id: string; text: string; status: 'running' | 'done'; startedAt?: number; endedAt?: number }

export type ToolCategory = 'search' | 'read' | 'code' | 'document' | 'files' | 'image' | 'video' | 'write' | 'shell' | 'app' | 'browser'

export interface FeedToolStep {
  kind: 'tool'
  id: string
  tool: ToolCategory
  title?: string
  titleKey?: string
  /** Of a tool that an external server offers. */
  mcp?: { service: string; icon: string; tool: string; caption: string }
  target?: string
  sources: FeedSource[]
  /** A web search. */
  web: boolean
  status: 'running' | 'done' | 'error'
  startedAt?: number
  endedAt?: number
  code?: { lang: 'python'; source: string }
  output?: string
  error?: string
  images?: FoundImage[]
}

export interface FeedImagesBlock {
  kind: 'images'
  id: string
  prompt: string
  count: number
  /** Width by height. */
  aspect: number
  items: { url: string; width: number; height: number; full?: string; fileId?: number | string; name: string }[]
  status: 'done' | 'generating'
}

/** Pictures from the web. */
export interface FeedFoundBlock { kind: 'found'; id: string; items: FoundImage[] }

export interface FoundImage { thumb: string; full?: string; page: string; host: string; width: number; height: number }

export interface FeedVideoBlock { kind: 'video'; id: string; prompt: string; aspect: number; status: 'done'; progress: number; url: string; name: string; fileId: number | string }

export interface FeedFileBlock {
  kind: 'file'
  /** The same for all versions of a file that the assistant keeps. */
  id: string
  name: string
  doc: DocumentKind
  size: number
  status: 'ready'
  content: string
  url?: string
  mime?: string
  fileId?: number | string
  artifact?: ArtifactRef
}

/** A web app that runs in the chat's computer. */
export interface FeedAppBlock { kind: 'app'; id: string; port: number; url: string }

/** A part that shows as a card of its own. */
export interface FeedCardBlock { kind: 'legacy'; id: string; content: MessagePart; streaming: boolean }
