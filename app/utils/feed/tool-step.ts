/*
 * Turns a tool call, running or finished, into the step that the feed shows for it. `callOf` first
 * brings both shapes of a call to one record, and the category found from its name then steers the
 * target, the code and the sources. Tools of external servers are told by their raw name and
 * labelled by server and intent, the others by a title key and a target.
 */
import type { ToolCallPart, ToolUsingPart } from '~/utils/chat/records'
import { textArgument, toolIntent, type ToolArguments } from '~/utils/devices/tool-arguments'
import { canonicalToolName } from '~/utils/devices/tools'
import type { FeedContext, FeedSource, FeedToolStep, ToolCategory } from '~/utils/feed/records'
import { extractLinks, hostOf, sourceOf } from '~/utils/feed/sources'
import type { StepTiming } from '~/utils/feed/step-timing'
import { humanizeIdentifier, parseMcpToolName, toolSignKey } from '~/utils/feed/tool-names'
import { clipText } from '~/utils/kit/clip-text'

/**
 * Turned inside out into tool name → category. The names are split at single spaces, so the one
 * that ends the first half of `document` keeps two names from running together.
 */
const TOOL_CATEGORIES = new Map(Object.entries({
  search: 'internet_search weather_info exchange_rate get_time search_chats list_chats_for_grouping',
  read: 'read_webpage map_website',
  code: 'code_execution execute_python',
  document: 'read_document read_table inspect_document get_document_content search_document_vector search_document_fulltext '
    + 'search_collection_vector search_collection_fulltext load_skill read_chat propose_chat_groups apply_chat_group_plan look_image view_file',
  files: 'list_dir read_file write_file edit_file glob grep',
  image: 'image_generation save_image remove_background',
  video: 'video_generation video_request',
  write: 'share_file',
  shell: 'share_port run_command bash job_output job_stop job_list',
  app: 'ext_open_app ext_edit_app ext_ask_agent',
}).flatMap(([category, names]) => names.split(' ').map((name) => [name, category as ToolCategory] as const)))

const WEB_SEARCH_TOOLS = new Set(['web_search', 'internet_search', 'perplexity_search', 'search_web'])

/**
 * The canonical name serves the `tab_` test alone; the table is asked for the name as given, and
 * an unlisted one counts as `search`.
 */
export function toolCategoryOf(name: string): ToolCategory {
  if (canonicalToolName(name).startsWith('tab_')) return 'browser'
  return TOOL_CATEGORIES.get(name) ?? 'search'
}

/** A tool at work, or what it has done, as one step of an answer. */
export function toolStepOf(part: ToolCallPart | ToolUsingPart, id: string, timing: StepTiming, context: FeedContext): FeedToolStep {
  const call = callOf(part)
  const { name, input, output, error } = call
  const tool = toolCategoryOf(name)
  const isWebSearch = WEB_SEARCH_TOOLS.has(name)
  const code = tool === 'code' && textArgument(input, 'code')
  const shownOutput = outputOf(call)
  // An error makes a finished call `error` instead of `done`; a running one has none, as `callOf`
  // leaves it out.
  return {
    kind: 'tool', id, tool, ...timing, ...namesOf(call, tool, context),
    status: error ? 'error' : part.type === 'tool_call' ? 'done' : 'running',
    sources: isWebSearch ? extractLinks(output) : pageRead(tool, input),
    web: isWebSearch,
    ...(code && { code: { lang: 'python', source: code } }),
    ...(shownOutput && { output: shownOutput }),
    ...(error && { error }),
  }
}

interface Call {
  /** The one that the feed knows the tool by. */
  name: string
  /** The service's own. */
  rawName: string
  input: ToolArguments
  output: string
  error?: string
}

function callOf(part: ToolCallPart | ToolUsingPart): Call {
  if (part.type === 'tool_using') {
    const { tool_using: shown, tool_name: raw, tool_input: input, live_output: output = '' } = part
    // Each name falls back on the other: the raw one decides whether the tool is external, the
    // shown one does the rest.
    return { name: shown || raw || '', rawName: raw || shown, input, output }
  }
  const { name, ui_name: shown, input, output_text: output = '', error_text: error } = part.tool_call
  return { name: shown || name, rawName: name, input, output, error }
}

function namesOf(call: Call, tool: ToolCategory, { cloud, mcp, skill }: FeedContext): Pick<FeedToolStep, 'title' | 'titleKey' | 'mcp' | 'target'> {
  const external = parseMcpToolName(call.rawName)
  if (!external) {
    const target = targetOf(call, tool, skill)
    return { titleKey: toolSignKey(call.name, cloud), ...(target && { target }) }
  }
  // A server that the context doesn't know leaves service and icon empty; the tool's name still
  // shows.
  const server = mcp?.(external.server)
  const caption = toolIntent({ intent: call.input?._intent })
  return {
    mcp: { service: server?.name ?? '', icon: server?.icon ?? '', tool: humanizeIdentifier(external.tool), caption },
    ...(caption && { title: caption }),
  }
}

/** What the step works on, in a few words. */
function targetOf({ name, input, output }: Call, tool: ToolCategory, skill: FeedContext['skill']): string | undefined {
  const url = textArgument(input, 'url')
  // Takes the `title` attribute, or a quoted text right after the tag's name. A title of more than
  // 200 characters matches nothing, and the step then has no target: `name` isn't tried.
  if (name === 'read_chat') return /<past_chat\b(?:[^>]*?\stitle=|\s*)"([^"]{1,200})"/.exec(output)?.[1]
  if (name === 'ext_ask_agent') return /agent «([^»]{1,120})»/.exec(output)?.[1]
  if (name === 'load_skill' && textArgument(input, 'name')) return skill?.(textArgument(input, 'name')) ?? textArgument(input, 'name')
  // Must come before the general search below, which would give the whole address instead of the
  // host.
  if (url && (tool === 'read' || name === 'save_image')) return hostOf(url)
  // The order is the precedence, and blanks are skipped: with `query` ' ' and `command` 'ls' the
  // target is 'ls'.
  const target = ['query', 'url', 'path', 'file_path', 'command', 'pattern', 'name', 'prompt'].map((field) => textArgument(input, field)).find((text) => text.trim())
  return target && clipText(target, 80)
}

function pageRead(tool: ToolCategory, input: ToolArguments): FeedSource[] {
  const url = tool === 'read' && textArgument(input, 'url')
  return url ? [sourceOf(url)] : []
}

function outputOf({ name, input, output }: Call): string {
  if (name === 'ext_open_app' || name === 'ext_edit_app') return ''
  if (name !== 'ext_ask_agent') return output
  const question = textArgument(input, 'question').trim()
  const answer = /<agent_answer>([^]*?)<\/agent_answer>/.exec(output)?.[1]?.trim()
  // Question 'Как?' and answer 'Так' become '> Как?', a blank line and 'Так'; the raw output is
  // shown only if both are empty.
  return [question && `> ${question}`, answer].filter(Boolean).join('\n\n') || output
}
