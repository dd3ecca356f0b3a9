import type { FeedAnswer, FeedStep } from '~/utils/feed/records'
import { isStep } from '~/utils/feed/steps'
import type { DocumentKind } from '~/utils/files/document-kind'
import type { PreviewDocument } from '~/utils/files/preview-document'

/** What the panel beside a chat shows. */
export type PanelView =
  | { kind: 'work'; message: FeedAnswer; tab: WorkTab; /** The block that the shown run of steps begins with. */ group?: string; /** It followed the newest reply by itself. */ auto?: boolean }
  | { kind: 'sources'; message: FeedAnswer }
  | { kind: 'doc'; doc: PanelDoc } & DocViewExtras
  | { kind: 'computer' }
  | { kind: 'browser'; chatId: string }

export type WorkTab = 'steps' | 'plan'

export interface DocViewExtras {
  /** The user chose an older version: a newer one is only offered. */
  pinned?: boolean
  /** The version that was shown before a newer one took its place. */
  from?: number
}

export interface PanelDoc {
  /** Tells the panel's documents apart. */
  key: string
  name: string
  /** The format that its badge names. */
  doc: DocumentKind | 'app'
  size: number
  url?: string
  content?: string
  /** The assistant is still writing it. */
  writing?: boolean
  /** The stored file. */
  remote?: PreviewDocument
  /** It was opened from the chat's computer, where a button leads back. */
  fromComputer?: boolean
}

/** The steps of a reply: all of them, or the run that begins with the given block. */
export function stepBlocksFrom({ blocks }: Pick<FeedAnswer, 'blocks'>, blockId?: string): FeedStep[] {
  const start = blocks.findIndex(({ id }) => id === blockId)
  if (start < 0) return blocks.filter(isStep)
  const run = blocks.slice(start)
  const end = run.findIndex((block) => !isStep(block) && block.kind !== 'file' && block.kind !== 'app')
  return run.slice(0, end < 0 ? undefined : end).filter(isStep)
}
