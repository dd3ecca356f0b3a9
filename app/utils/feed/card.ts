import { type AccessKind, isAccessKind } from '~/utils/cards/access'
import { isChatEventText } from '~/utils/chat/chat-event'
import type { CompactionSummary, SkillProposalPart, ToolUsingPart, TranscriptionPart } from '~/utils/chat/records'
import type { FeedCardBlock } from '~/utils/feed/records'

/** Which card a block shows, with what that card needs. */
export type FeedCard =
  | { card: 'event'; text: string }
  /** What the user added while the answer ran. */
  | { card: 'input'; text: string }
  /** Without a summary while the chat is being compacted. */
  | { card: 'compaction'; compaction?: CompactionSummary }
  | { card: 'transcription'; part: TranscriptionPart | ToolUsingPart; /** Offers what to do with the text. */ hasActions: boolean }
  | { card: 'schedule' | 'game' | 'groupPlan' | 'video'; id: string }
  | { card: 'skill'; proposal: SkillProposalPart['skill_proposal'] }
  | { card: 'signIn' }
  | { card: 'app'; id: string; title: string; /** Set while the answer runs: the app opens by itself. */ launchId?: string }
  | { card: 'access'; kind: AccessKind }

export function feedCard({ content: part, streaming }: FeedCardBlock): FeedCard | null {
  switch (part.type) {
    case 'user_input': return { card: isChatEventText(part.user_input.text) ? 'event' : 'input', text: part.user_input.text }
    case 'compaction': return { card: 'compaction', compaction: part.compaction }
    case 'transcription': return { card: 'transcription', part, hasActions: !streaming }
    case 'tool_using': return { card: 'transcription', part, hasActions: false }
    case 'schedule_proposal': return { card: 'schedule', id: part.schedule_proposal.id }
    case 'skill_proposal': return { card: 'skill', proposal: part.skill_proposal }
    case 'sign_in_offer': return { card: 'signIn' }
    case 'app_launch': return { card: 'app', ...part.app_launch, ...(streaming && { launchId: part.tool_id }) }
    case 'game': return part.game && { card: 'game', id: part.game.id }
    case 'chat_group_plan': return part.plan && { card: 'groupPlan', id: part.plan.id }
    case 'video_request': return part.video_request && { card: 'video', id: part.video_request.id }
    case 'text': return isAccessKind(part.text) ? { card: 'access', kind: part.text } : null
    default: return null
  }
}

export function isAccessBlock({ id }: Pick<FeedCardBlock, 'id'>): boolean {
  return id.startsWith('p:')
}
