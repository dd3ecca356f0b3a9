import type { FeedAnswer, FeedFailure } from '~/utils/feed/records'

export type NoticeEvent = 'retry' | 'rephrase' | 'newChat' | 'compact' | 'continue'

export interface NoticeButton { event: NoticeEvent; label: string; icon: string }

/** What stands at the foot of an answer; texts are keys of the catalog. */
export interface MessageNotice {
  /** The connection is being tried again. */
  retry: FeedAnswer['retry']
  /** The card for a spent balance, or a text with what can be done. */
  failure: 'access' | { text: string; buttons: NoticeButton[]; code?: string } | null
  /** The answer broke off and can be finished. */
  isCut: boolean
}

/** Only the last message of a chat offers anything to do. */
export function messageNotice({ retry, failure, cut }: Pick<FeedAnswer, 'retry' | 'failure' | 'cut'>, isLast: boolean): MessageNotice {
  return { retry, failure: failure && failureNotice(failure, isLast), isCut: cut && isLast }
}

export function hasNotice({ retry, failure, cut }: Pick<FeedAnswer, 'retry' | 'failure' | 'cut'>): boolean {
  return Boolean(retry || failure || cut)
}

const COMPACT = { event: 'compact', label: 'feed.notice.compact', icon: 'i-lucide-minimize-2' } as const

const BUTTONS: Record<FeedFailure['kind'] | 'contextQuestion', NoticeButton[]> = {
  error: [{ event: 'retry', label: 'feed.notice.retry', icon: 'i-lucide-rotate-cw' }],
  refusal: [{ event: 'rephrase', label: 'feed.notice.rephrase', icon: 'i-lucide-pencil' }],
  balance: [],
  context: [COMPACT, { event: 'newChat', label: 'feed.notice.newChat', icon: 'i-lucide-plus' }],
  contextQuestion: [{ ...COMPACT, label: 'feed.notice.editQuestion', icon: 'i-lucide-pencil' }],
}

function failureNotice(failure: FeedFailure, isLast: boolean): MessageNotice['failure'] {
  if (failure.kind === 'balance' && isLast) return 'access'
  const text = failure.kind === 'context' && failure.onlyQuestion ? 'contextQuestion' : failure.kind
  return {
    text: `feed.notice.${text}`,
    buttons: isLast ? BUTTONS[text] : [],
    ...(isLast && failure.kind === 'error' && failure.code && { code: failure.code }),
  }
}
