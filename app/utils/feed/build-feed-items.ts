/*
 * Turns the messages of a chat into the items its feed draws. Messages are first filtered and
 * given their place, then each place becomes a question or an answer item; an answer takes its
 * blocks, plan and sources from readAnswer and adds its own status, failure and cards. The last
 * item built for a message object is remembered across calls, and a new item is compared with it,
 * so unchanged parts keep their identity. That only works while the caller passes the same message
 * objects again.
 */
import type { ChatMessage } from '~/utils/chat/records'
import { showsChatEvent } from '~/utils/chat/chat-event'
import { isEmptyLimited } from '~/utils/chat/session'
import { readAnswer } from '~/utils/feed/answer-blocks'
import { describeUserMessage } from '~/utils/feed/question'
import type { FeedAnswer, FeedBlock, FeedCardBlock, FeedContext, FeedFailure, FeedMessage, FeedQuestion } from '~/utils/feed/records'
import { unlessSame } from '~/utils/feed/unless-same'

/** A message with its place among the others. */
export interface FeedPlace { message: ChatMessage; stack?: FeedQuestion['stack'] }

/** What a chat shows: one item for each message that says something. */
export function buildFeedItems(messages: ChatMessage[], context: FeedContext): FeedMessage[] {
  return feedPlaces(messages).map((place) => buildFeedItem(place, context))
}

/** Leaves out the answers that had no room to say anything; the questions around them stand as one stack. */
export function feedPlaces(messages: ChatMessage[]): FeedPlace[] {
  // The last answer stays even if it is empty and limited. Without any assistant message this is
  // -1.
  const last = messages.findLastIndex(({ role }) => role === 'assistant')
  const isLeftOut = (index: number) => index !== last && isEmptyLimited(messages[index])
  // `other` lies beyond the left-out answer and may fall outside the list, hence the `?.`. With
  // question, empty limited answer, question, answer, the first question gets next: true and the
  // second prev: true.
  const isStackedOn = (between: number, other: number) => isLeftOut(between) && messages[other]?.role === 'user'

  return messages.flatMap((message, index) => {
    if (message.role === 'system' || isLeftOut(index)) return []
    if (message.role === 'assistant') return { message }
    const [prev, next] = [isStackedOn(index - 1, index - 2), isStackedOn(index + 1, index + 2)]
    // A question without such a neighbour gets no `stack` key at all.
    return { message, ...((prev || next) && { stack: { prev, next } }) }
  })
}

/**
 * Keyed weakly by the message object, so an entry doesn't keep a dropped message in memory. A
 * message replaced by a copy starts without an earlier item.
 */
const built = new WeakMap<ChatMessage, FeedMessage>()

/** The same object as before while it says the same, and in a growing answer the same blocks: what is finished needn't render again. */
export function buildFeedItem({ message, stack }: FeedPlace, context: FeedContext): FeedMessage {
  const before = built.get(message)
  const id = String(context.keyOf(message))
  const item: FeedMessage = message.role === 'user'
    ? { id, role: 'user', origin: message, ...describeUserMessage(message), ...(stack && { stack }) }
    : answerItem(id, message, context, before?.role === 'assistant' ? before : undefined)
  // The kept object is stored, not the fresh one, so the next comparison runs against what was
  // already handed out.
  const kept = unlessSame(before, item)
  built.set(message, kept)
  return kept
}

function answerItem(id: string, message: ChatMessage, context: FeedContext, before: FeedAnswer | undefined): FeedAnswer {
  const { blocks, plan, sources } = readAnswer(message, context)
  // An explicit limit wins over the variant; other variants don't count as a refusal of access.
  const refusedFor = message.limit ?? (message.variant === 'auth' || message.variant === 'subscribe' ? message.variant : undefined)
  // An access card replaces everything the answer said; otherwise the event card comes ahead of
  // the blocks.
  const shown = refusedFor ? [accessCard(refusedFor)] : [...chatEventCard(message), ...blocks]
  // Blocks are compared by position with those of the earlier item. Status and beat count only the
  // blocks read from the answer, not the added cards: 2 blocks with 120 characters give a beat of
  // 122.
  return {
    id, role: 'assistant', origin: message,
    blocks: shown.map((block, index) => unlessSame(before?.blocks[index], block)),
    status: statusOf(message, blocks),
    plan: unlessSame(before?.plan, plan),
    sources: unlessSame(before?.sources, sources),
    retry: message.retrying ? { attempt: message.retrying.attempt, max: message.retrying.max } : null,
    failure: refusedFor ? null : failureOf(message, context),
    cut: Boolean(message.continuable && !message.contextLimited && !message.balanceLimited),
    beat: blocks.length + lengthOf(message),
  }
}

/**
 * The order decides: an interrupted answer waits even if it is still marked as streaming. A text
 * block of mere whitespace doesn't count as text, so the answer remains 'working'.
 */
function statusOf({ interrupted, streaming }: ChatMessage, blocks: FeedBlock[]): FeedAnswer['status'] {
  if (interrupted) return 'waiting'
  if (!streaming) return 'done'
  if (!blocks.length) return 'thinking'
  return blocks.some((block) => block.kind === 'text' && /\S/.test(block.text)) ? 'streaming' : 'working'
}

/**
 * The first match wins, so a message limited by both balance and context reports the balance. An
 * error carries the first eight characters of the trace id, or an empty code without one.
 */
function failureOf({ refusal, balanceLimited, contextLimited, variant, traceId }: ChatMessage, { onlyQuestion }: FeedContext): FeedFailure | null {
  if (refusal) return { kind: 'refusal' }
  if (balanceLimited) return { kind: 'balance' }
  if (contextLimited) return { kind: 'context', ...(onlyQuestion && { onlyQuestion }) }
  return variant === 'danger' ? { kind: 'error', code: traceId?.slice(0, 8) ?? '' } : null
}

/**
 * isAccessBlock recognises the card by the `p:` prefix, and feedCard by the text being an access
 * kind; both have to stay in step with this.
 */
function accessCard(kind: string): FeedCardBlock {
  return { kind: 'legacy', id: `p:${kind}`, content: { type: 'text', text: kind }, streaming: false }
}

function chatEventCard({ chatEvent: text }: ChatMessage): FeedCardBlock[] {
  if (!text || !showsChatEvent(text)) return []
  return [{ kind: 'legacy', id: 'chat-event', content: { type: 'user_input', user_input: { id: 'chat-event', text } }, streaming: false }]
}

/**
 * Parts that are neither text nor thinking add 0.
 */
function lengthOf({ content }: ChatMessage): number {
  return content.reduce((sum, part) => sum + (part.type === 'text' ? part.text.length : part.type === 'thinking' ? part.thinking.summary.length : 0), 0)
}
