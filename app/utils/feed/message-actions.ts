import { isAccessBlock } from '~/utils/feed/card'
import type { FeedAnswer, FeedPlanItem, FeedSource } from '~/utils/feed/records'
import type { Translate } from '~/utils/kit/translate'
import { isCompactionOnly } from '~/utils/look/orb/feed-mood'

export type Vote = 'up' | 'down' | null

export interface AnswerRating {
  rateable: boolean
  voted: Vote
  /** The rating is final. */
  locked: boolean
}

export interface MessageAction {
  key: 'copy' | 'good' | 'bad' | 'regenerate'
  label: string
  isPressed?: boolean
  isDisabled?: boolean
}

/** The buttons under an answer, in their order. */
export function messageActions({ rateable, voted, locked }: AnswerRating, isRegenerable: boolean, translate: Translate): MessageAction[] {
  const say = (key: string) => translate(`feed.actions.${key}`)
  return [
    { key: 'copy', label: say('copy') },
    ...(rateable ? [
      { key: 'good', label: say('good'), isPressed: voted === 'up', isDisabled: locked },
      { key: 'bad', label: say(locked ? 'feedbackSent' : 'bad'), isPressed: voted === 'down', isDisabled: locked },
    ] as const : []),
    ...(isRegenerable ? [{ key: 'regenerate', label: say('regenerate') }] as const : []),
  ]
}

/** The row under a finished answer: `time` alone for a card that only says why there is none. A film that is still being made comes first. */
export function actionsRow(message: FeedAnswer, isVideoRunning: (id: string) => boolean): 'none' | 'time' | 'all' {
  const { status, failure, blocks } = message
  if (status !== 'done' || (failure?.kind === 'context' && !blocks.length) || isCompactionOnly(message)) return 'none'
  const isWaiting = blocks.some((block) => block.kind === 'legacy' && block.content.type === 'video_request' && isVideoRunning(block.content.video_request.id))
  if (isWaiting) return 'none'
  return blocks.length === 1 && isAccessBlock(blocks[0]!) ? 'time' : 'all'
}

/** Whose signs stand on the button of the sources, the first on top. */
export function sourceHosts(sources: FeedSource[]): string[] {
  return [...new Set(sources.map(({ host }) => host))].slice(0, 3)
}

/** Hour and minute under a message, and the whole date for whoever points at them. */
export function messageTime(time: string | undefined, language: string): { short: string; full: string } | null {
  const date = new Date(time ?? '')
  if (Number.isNaN(date.getTime())) return null
  const locale = language === 'en' ? 'en-US' : 'ru-RU'
  const clock = { hour: '2-digit', minute: '2-digit' } as const
  return {
    short: date.toLocaleTimeString(locale, clock),
    full: date.toLocaleString(locale, { day: 'numeric', month: 'long', year: 'numeric', ...clock, second: '2-digit' }),
  }
}

/** The plan at the head of an answer in one line. */
export function planChip({ plan, status }: Pick<FeedAnswer, 'plan' | 'status'>, translate: Translate) {
  const items: FeedPlanItem[] = plan ?? []
  const done = items.filter((item) => item.status === 'done').length
  const active = items.find((item) => item.status === 'active')
  const isComplete = items.length > 0 && done === items.length
  const isRunning = !isComplete && active !== undefined && ['thinking', 'working', 'streaming'].includes(status)
  return {
    isRunning,
    title: isComplete ? translate('feed.plan.complete') : isRunning ? `${translate('feed.plan.current', { item: active.title })}…` : translate('feed.plan.title'),
    progress: translate('feed.plan.progress', { done, total: items.length }),
  }
}
