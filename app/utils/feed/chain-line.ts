import type { FeedAnswer, FeedStep } from '~/utils/feed/records'
import { formatStepDuration, formatStepTitle } from '~/utils/feed/steps'
import type { Translate } from '~/utils/kit/translate'
import { failedToolCount } from '~/utils/look/orb/feed-mood'

/** The assistant is still at it, or may go on any moment. */
export function isChainLive({ status, blocks }: Pick<FeedAnswer, 'status' | 'blocks'>, chain: FeedStep[]): boolean {
  const isAtWork = status === 'thinking' || status === 'working'
  return chain.some((step) => step.status === 'running') || (isAtWork && blocks.at(-1)?.id === chain.at(-1)?.id)
}

/** A run of steps in one line: what happens now, and once it is over, what it came to. */
export function chainLine(chain: FeedStep[], isLive: boolean, now: number, translate: Translate) {
  const count = chain.length
  const isOnlyThought = chain.every(({ kind }) => kind === 'thinking')
  const startedAt = chain[0]?.startedAt
  const endedAt = Math.max(...chain.map((step) => step.endedAt ?? now))
  const errors = failedToolCount({ blocks: chain })
  return {
    label: isLive ? `${formatStepTitle(chain.at(-1)!, translate)}…` : translate(isOnlyThought ? 'feed.chain.thoughts' : 'feed.chain.work'),
    meta: [
      isOnlyThought && count === 1 ? '' : translate('feed.chain.steps', { n: count }, count),
      startedAt ? formatStepDuration((endedAt - startedAt) / 1000, translate) : '',
    ].filter(Boolean).join(' · '),
    errors: errors ? translate('feed.chain.errors', { n: errors }, errors) : '',
  }
}
