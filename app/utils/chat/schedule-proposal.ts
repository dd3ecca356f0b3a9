/*
 * Finds the first schedule id in the text items of one tool's result and wraps it in a proposal
 * part, or gives null.
 */
import type { ScheduleProposalPart, ToolOutput } from '~/utils/chat/records'

/** The scheduled task that the assistant proposes in a tool's result. */
export function scheduleProposalFromToolResult(toolName: string, output: ToolOutput | null | undefined, toolId?: string): ScheduleProposalPart | null {
  if (toolName !== 'ext_create_schedule' || output?.type !== 'content') return null
  for (const item of output.content ?? []) {
    if (item.type !== 'text') continue
    const id = /SCHEDULE PROPOSAL ([0-9a-f-]{36})/i.exec(String(item.text ?? ''))?.[1]
    // The pattern ignores case, so lowercasing gives each id one spelling.
    if (id) return { type: 'schedule_proposal', schedule_proposal: { id: id.toLowerCase() }, ...(toolId && { tool_id: toolId }) }
  }
  return null
}
