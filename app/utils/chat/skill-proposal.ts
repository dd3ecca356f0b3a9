import type { SkillProposalPart, ToolOutput } from '~/utils/chat/records'

/** The skill that the assistant proposes to keep, when the call went through and proposes a whole one. */
export function extractSkillProposal(toolName: string, input: Record<string, unknown> | null | undefined, output: ToolOutput | null | undefined, toolId?: string): SkillProposalPart | null {
  if (toolName !== 'ext_propose_skill' || !output || output.type === 'error') return null
  const name = trimmedText(input?.name)
  const description = trimmedText(input?.description)
  const content = trimmedText(input?.content)
  if (!name || !description || !content) return null
  return { type: 'skill_proposal', skill_proposal: { name, description, content }, ...(toolId && { tool_id: toolId }) }
}

function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
