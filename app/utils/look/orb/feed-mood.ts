/*
 * Reads a reply of the feed to tell which mood the orb shows and what the reply contains. The
 * state of the whole reply is judged first, and only while it is still being made do its blocks
 * decide, from the newest back. The other helpers each look through the same blocks and change
 * nothing.
 */
import type { OrbMood } from '~/utils/look/orb/moods'

/** What the orb reads of a reply in the feed. */
export interface OrbMessage {
  role?: 'user' | 'assistant'
  status: 'waiting' | 'streaming' | 'working' | 'thinking' | 'done' | 'stopped'
  failure?: { kind: string } | null
  retry?: object | null
  blocks: OrbBlock[]
}

export interface OrbBlock {
  id: string
  kind: string
  status?: string
  /** The family of a tool. */
  tool?: string
  error?: string | null
  text?: string
  /** A record in a legacy block. */
  content?: string | { type?: string }
}

/** What a user stopped has not failed. */
const STOPPED = 'Остановлено'

/** `isStalled`: nothing has come for a while. */
export function moodFromFeedMessage({ status, failure, retry, blocks }: OrbMessage, isStalled: boolean): OrbMood {
  // A failure of kind `context` is passed over, so a finished reply with one is `idle` and not
  // `sad`.
  if (failure && failure.kind !== 'context') return 'sad'
  if (status === 'done' || status === 'stopped') return 'idle'
  if (status === 'waiting') return 'ask'
  if (retry) return 'retry'
  // The newest block with a mood wins; blocks that are finished give none and are skipped.
  for (const block of blocks.toReversed()) {
    const mood = moodOfBlock(block)
    if (mood) return mood
  }
  // Reached when no block gives a mood. A stream that has stalled looks like thinking.
  return status === 'streaming' && !isStalled ? 'streaming' : 'thinking'
}

function moodOfBlock({ kind, status, tool }: OrbBlock): OrbMood | undefined {
  if (status === 'generating') return kind === 'images' ? 'image' : kind === 'video' ? 'video' : undefined
  if (kind === 'file' && status === 'writing') return 'write'
  if (status !== 'running') return undefined
  // The tool's family is used as the mood unchanged, so each family needs a mood of the same name.
  // A tool without a family gives undefined, and the search goes on to older blocks.
  return kind === 'thinking' ? 'thinking' : kind === 'tool' ? tool as OrbMood : undefined
}

export function isActivityBlock({ kind }: Pick<OrbBlock, 'kind'>): boolean {
  return kind === 'thinking' || kind === 'tool'
}

export function runningBlockId({ blocks }: Pick<OrbMessage, 'blocks'>): string | null {
  return blocks.findLast((block) => isActivityBlock(block) && block.status === 'running')?.id ?? null
}

export function failedToolCount({ blocks }: Pick<OrbMessage, 'blocks'>): number {
  // A tool stopped by the user also ends in `error` and is told apart only by its exact text.
  return blocks.filter(({ kind, status, error }) => kind === 'tool' && status === 'error' && error !== STOPPED).length
}

/** A reply that only says that the chat was made shorter. */
export function isCompactionOnly({ role, status, failure, retry, blocks }: OrbMessage): boolean {
  // The length is checked because `every` is true for an empty list.
  return role === 'assistant' && status === 'done' && !failure && !retry && blocks.length > 0
    && blocks.every(({ kind, content }) => kind === 'legacy' && typeof content === 'object' && content.type === 'compaction')
}

export function messageText({ blocks }: Pick<OrbMessage, 'blocks'>): string {
  // A blank line separates the blocks, and one without text adds an empty string.
  return blocks.filter(({ kind }) => kind === 'text').map(({ text }) => text).join('\n\n')
}
