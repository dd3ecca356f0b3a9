/*
 * Turns a tool call's input into a plan part and picks the plan to show from a conversation.
 * Parsing trims titles and notes and lets only known statuses through, so the parts built here
 * need no further checks. Completed and failed items both count as settled, which drives the
 * progress count and the hiding of older plans.
 */
import type { ChatMessage, PlanItem, PlanPart, PlanStatus, ToolOutput } from '~/utils/chat/records'

export const PLAN_STATUS_LABELS: Record<PlanStatus, string> = {
  pending: 'Впереди', in_progress: 'Выполняется', completed: 'Готово', failed: 'Не удалось',
}

export function planPartFromToolCall(input: Record<string, unknown> | null | undefined, output: ToolOutput | null | undefined, id?: string): PlanPart | null {
  // The plan comes from the call's input; the output only decides whether there is a part.
  if (output?.type !== 'content') return null
  const items = parsePlanItems(input)
  // An empty list is truthy, so it still becomes a part, for which latestPlan returns null.
  return items && { type: 'plan', plan: { items }, ...(id && { tool_id: id }) }
}

/** One item without a title or with an unknown status spoils the whole plan. */
export function parsePlanItems(input: Record<string, unknown> | null | undefined): PlanItem[] | null {
  if (!Array.isArray(input?.items)) return null
  const items: PlanItem[] = []
  for (const item of input.items as Record<string, unknown>[]) {
    const title = typeof item?.title === 'string' ? item.title.trim() : ''
    if (!title || !isPlanStatus(item.status)) return null
    const note = typeof item.note === 'string' ? item.note.trim() : ''
    items.push({ title, status: item.status, ...(note && { note }) })
  }
  return items
}

export function planProgress(items: PlanItem[]): { done: number; total: number } {
  return { done: items.filter(isSettled).length, total: items.length }
}

export interface LatestPlan { items: PlanItem[]; key: string; live: boolean }

/** The plan to show beside the chat: a settled one only while it belongs to the latest reply. */
export function latestPlan(messages: ChatMessage[]): LatestPlan | null {
  const latestReply = messages.findLast(({ role }) => role === 'assistant')
  const message = messages.findLast(({ role, content }) => role === 'assistant' && content.some(({ type }) => type === 'plan'))
  const part = message?.content.findLast((part): part is PlanPart => part.type === 'plan')
  if (!message || !part) return null
  const { items } = part.plan
  if (!items.length || (message !== latestReply && items.every(isSettled))) return null
  // Built from the contents, so equal plans share a key even when their arrays differ.
  return { items, key: JSON.stringify(items), live: Boolean(message.streaming) }
}

function isSettled({ status }: PlanItem): boolean {
  return status === 'completed' || status === 'failed'
}

function isPlanStatus(value: unknown): value is PlanStatus {
  // Own keys only: with `in`, an inherited name such as `toString` would pass as a status.
  return typeof value === 'string' && Object.hasOwn(PLAN_STATUS_LABELS, value)
}
