import type { FeedAnswer, FeedBlock, FeedStep } from '~/utils/feed/records'
import { isStep } from '~/utils/feed/steps'

/** What stands one below the other in an answer. */
export type AnswerSegment = { kind: 'chain'; key: string; blocks: FeedStep[] } | { kind: 'block'; key: string; block: FeedBlock }

/** Steps that follow each other make one chain; where a plan tells of the progress they don't show. Files and apps come after all this. */
export function answerSegments({ blocks, plan }: Pick<FeedAnswer, 'blocks' | 'plan'>): AnswerSegment[] {
  const segments: AnswerSegment[] = []
  for (const block of blocks) {
    if (block.kind === 'file' || block.kind === 'app' || (plan && isStep(block))) continue
    const last = segments.at(-1)
    if (!isStep(block)) segments.push({ kind: 'block', key: block.id, block })
    else if (last?.kind === 'chain') last.blocks.push(block)
    else segments.push({ kind: 'chain', key: block.id, blocks: [block] })
  }
  return segments
}
