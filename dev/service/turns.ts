/** The service's records of a conversation, as they travel. */
export interface Turn {
  id: number
  status: 'pending' | 'streaming' | 'completed' | 'failed' | 'stopped'
  kind: string | null
  is_input_hidden: boolean
  input: Item[]
  output: Item[]
  /**
   * The reply so far is `output` followed by this.
   */
  partial_output: Item[]
  retryable: boolean
  continuable: boolean
  context_limited: boolean
  balance_limited: boolean
  refusal: { category: string; explanation: string; model: string } | null
  trace_id: string | null
  created_at: string
  completed_at: string | null
  feedback: unknown
  permission_requests: PermissionRequest[]
  /**
   * Null in a new turn; the seeded chats fill it in on their last turn only.
   */
  context: ContextUsage | null
}

/** One piece of a question or a reply; its payload stands under the key that `type` names. */
export type Item = { type: string } & Record<string, unknown>

export interface ToolCall {
  id: string
  name: string
  input: Record<string, unknown>
  /**
   * Missing while the call still runs, which is how a client tells running calls from finished
   * ones.
   */
  output?: ToolOutput
  started_at?: string
  ended_at?: string
}

export type ToolOutput =
  | { type: 'content'; content: Item[]; auto?: { level: string; reason: string } }
  | { type: 'error'; error: { message: string } }

export interface PermissionRequest {
  id: string
  mode: 'read' | 'edit' | 'full' | 'auto' | 'bypass'
  tool: string
  target?: string
  reason?: string
  workspace?: string
  level?: string
  auto?: { reason: string }
  browser?: { site: string; action?: string; sensitive?: 'credentials' | 'purchase' | 'gov_submit' }
}

export interface ContextUsage {
  tokens: number
  window: number
  capacity: number
  exact: boolean
  breakdown: { instruction: number; tools: number; summary: number; messages: number; tool_results: number; files: number }
}

/**
 * Gives a pending turn with fresh lists for everything but `input`, which is kept as passed, not
 * copied.
 */
export function newTurn(id: number, input: Item[], createdAt: string): Turn {
  return {
    id, status: 'pending', kind: null, is_input_hidden: false, input, output: [], partial_output: [],
    retryable: false, continuable: false, context_limited: false, balance_limited: false, refusal: null, trace_id: null,
    created_at: createdAt, completed_at: null, feedback: null, permission_requests: [], context: null,
  }
}

export function text(content: string): Item {
  return { type: 'text', text: content }
}

/**
 * Skips items of other types and puts a blank line between texts: "a" and "b" give "a\n\nb", no
 * texts give an empty string.
 */
export function textOf(items: Item[]): string {
  return items.filter(({ type }) => type === 'text').map((item) => String(item.text)).join('\n\n')
}

/** What the model has to read for the next turn: nothing from before the last compaction. */
export function contextOf(all: Turn[]): ContextUsage {
  // The compaction turn itself is kept: at index 3 of five turns, turns 3 and 4 remain. Without
  // one the index is -1, and `Math.max` lifts it to 0; a plain `slice(-1)` would keep just the
  // last turn.
  const turns = all.slice(Math.max(0, all.findLastIndex(({ kind }) => kind === 'compaction')))
  // Estimates one token per four characters of JSON, rounded up: a lone text item "hi" is 29
  // characters, so 8 tokens. An empty list still counts as 1.
  const lengthOf = (items: Item[]) => Math.ceil(JSON.stringify(items).length / 4)
  // Partial output counts only while a turn has no output, so a turn holding both is measured by
  // `output` alone.
  const messages = turns.reduce((sum, turn) => sum + lengthOf(turn.input) + lengthOf(turn.output.length ? turn.output : turn.partial_output), 0)
  // Tool results are measured inside `messages` with the rest of the output, hence the zero here.
  // With no turns the total is 1800 + 4200 = 6000.
  const breakdown = { instruction: 1800, tools: 4200, summary: 0, messages, tool_results: 0, files: 0 }
  const tokens = Object.values(breakdown).reduce((sum, part) => sum + part, 0)
  return { tokens, window: 200_000, capacity: 180_000, exact: true, breakdown }
}
