/*
 * Checks which plan of a conversation is picked for display and how settled items are counted, on
 * replies that carry one plan part or no content at all.
 */
import { expect, test } from 'vitest'
import { latestPlan, planProgress } from './plan'
import type { ChatMessage, PlanItem, PlanStatus } from './records'

const items = (...statuses: PlanStatus[]): PlanItem[] => statuses.map((status) => ({ title: 't', status }))
const reply = (plan?: PlanItem[], streaming = false): ChatMessage => ({ id: 0, role: 'assistant', variant: 'primary', streaming, content: plan ? [{ type: 'plan', plan: { items: plan } }] : [] })

test('an open plan shows until it is settled, a settled one only under the latest reply', () => {
  expect(latestPlan([reply(items('pending')), reply()])).toMatchObject({ live: false, items: [{ status: 'pending' }] })
  expect(latestPlan([reply(items('completed', 'failed')), reply()])).toBeNull()
  expect(latestPlan([reply(items('completed'), true)])).toMatchObject({ live: true })
  // An empty plan still counts as the newest one, so it hides the pending plan before it.
  expect(latestPlan([reply(items('pending')), reply([])])).toBeNull()
  expect(planProgress(items('completed', 'failed', 'pending'))).toEqual({ done: 2, total: 3 })
})
