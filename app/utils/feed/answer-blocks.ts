/*
 * Turns the parts of one message into feed blocks, a plan and a list of sources. A single pass
 * over the parts appends to shared lists, and helpers often change the last block or the last step
 * instead of adding one, so the order of parts matters. Found and saved pictures are held back
 * until a part outside the steps and sources arrives, or the message ends. Links in the text are
 * turned into sources last, once the text blocks are complete.
 */
import type { ChatMessage, DocumentPart, ImageLinkPart, MessagePart, ThinkingPart, ToolCallPart, ToolUsingPart, VideoPart } from '~/utils/chat/records'
import { addToImagesBlock, ASPECT_RATIOS } from '~/utils/feed/images-block'
import type { FeedBlock, FeedContext, FeedFileBlock, FeedFoundBlock, FeedPlanItem, FeedSource, FeedToolStep, FeedVideoBlock, FoundImage } from '~/utils/feed/records'
import { citeParenthesisedLinks, hostOf, sourceOf } from '~/utils/feed/sources'
import { stepTiming } from '~/utils/feed/step-timing'
import { toolStepOf } from '~/utils/feed/tool-step'
import { documentKind } from '~/utils/files/document-kind'
import { findLiveAppUrl } from '~/utils/files/preview-document'

/** Pictures that steps have found or saved come after all of these. */
const STEPS_AND_SOURCES = new Set<MessagePart['type']>(['plan', 'citations', 'text_citations', 'image_link', 'thinking', 'tool_using', 'tool_call'])

const PLAN_STATUS = { pending: 'pending', in_progress: 'active', completed: 'done', failed: 'failed' } as const

/** Cuts an answer into the blocks that the feed shows, in reading order. */
export function readAnswer(message: ChatMessage, context: FeedContext) {
  const isStreaming = message.streaming ?? false
  const blocks: FeedBlock[] = []
  // The cast keeps the wider type: the assignment happens in a callback, which the compiler
  // doesn't follow, and it would take `plan` for `null` at the return.
  let plan = null as FeedPlanItem[] | null
  let sources: FeedSource[] = []
  let found: FeedFoundBlock | undefined
  let saved: FeedBlock[] = []

  message.content.forEach((part, index) => {
    // Saved pictures are put aside before the next check, so they don't release the waiting ones
    // themselves.
    if (part.type === 'image' && part.image_saved) return addToImagesBlock(saved, part, index)
    // This runs before the part adds its own block, so the pictures land ahead of it. Found,
    // saved, step, found, text gives the step, one gallery, the saved picture, then the text.
    if (!STEPS_AND_SOURCES.has(part.type)) settleImages()
    switch (part.type) {
      case 'text': return addText(part.text, index)
      case 'thinking': return void blocks.push(thinkingBlock(part, index))
      case 'tool_using':
      case 'tool_call': return addTool(part, index)
      case 'image':
      case 'image_generating': return addToImagesBlock(blocks, part, index)
      case 'image_link': return addFound(part, index)
      case 'video': return void blocks.push(videoBlock(part, index))
      case 'document': return void blocks.push(fileBlock(part))
      case 'plan':
        // Each plan part replaces the one before, so the last one counts.
        plan = part.plan.items.map(({ title, status }) => ({ title, status: PLAN_STATUS[status] }))
        return
      case 'text_citations': return takeSources(part.text_citations)
      // These leave no block, so texts on either side of citations still join.
      case 'citations':
      case 'voice': return
      default: return addCard(part, index)
    }
  })
  // Pictures still waiting when the message ends would otherwise be lost.
  settleImages()
  return { blocks, plan, sources: citeOwnLinks(blocks, sources) }

  // The gallery of found pictures goes before the saved ones; both are emptied so that a later
  // group starts afresh.
  function settleImages() {
    if (found) blocks.push(found)
    blocks.push(...saved)
    found = undefined
    saved = []
  }

  // Texts join when no block stands between them, and the block keeps the index of its first part:
  // texts at 0 and 2 with citations between them are `x:0`.
  function addText(text: string, index: number) {
    const last = blocks.at(-1)
    if (last?.kind === 'text') last.text += text
    else blocks.push({ kind: 'text', id: `x:${index}`, text })
  }

  function thinkingBlock({ thinking, thinking_active: isActive = false }: ThinkingPart, index: number): FeedBlock {
    const id = `h:${index}`
    return { kind: 'thinking', id, text: thinking.summary, status: isActive ? 'running' : 'done', ...timingOf(id, !isActive, thinking) }
  }

  function addTool(part: ToolCallPart | ToolUsingPart, index: number) {
    if (part.type === 'tool_using') {
      if (part.tool_using === 'image_generation') return addToImagesBlock(blocks, part, index)
      if (part.tool_using === 'transcribe_media') return addCard(part, index)
      // The picture that it changes tells of it.
      if (part.image_target) return
    }
    // Without a call record the tool is still running; its timing below relies on that.
    const call = part.type === 'tool_call' ? part.tool_call : undefined
    // A picture that was made speaks for its tool, so only a failed generation shows as a step.
    if (call?.ui_name === 'image_generation' && !call.error_text) return
    // The tool's own id keeps the step and its timing the same when the running part is replaced
    // by the finished one; the index serves only when there is no id.
    const id = `t:${part.tool_id ?? index}`
    blocks.push(toolStepOf(part, id, timingOf(id, call !== undefined, call), context))
    const url = call?.name === 'share_port' && !call.error_text && findLiveAppUrl(call.output_text)
    // The app gets its own block right after the step; port 0 stands for a port that wasn't given
    // as a number.
    if (url) blocks.push({ kind: 'app', id: `a:${index}`, url, port: typeof call.input?.port === 'number' ? call.input.port : 0 })
  }

  function timingOf(id: string, isFinished: boolean, record?: { started_at?: string; ended_at?: string }) {
    // Step ids repeat between messages, so the message's key is part of the timing key.
    return stepTiming(`${context.keyOf(message)}:${id}`, isStreaming, isFinished, record)
  }

  function addFound({ image_link: link }: ImageLinkPart, index: number) {
    const image = foundImage(link)
    if (!image) return
    // The picture goes to the latest step even if other blocks have followed it.
    const step = blocks.findLast((block) => block.kind === 'tool')
    if (step) step.images = [...step.images ?? [], image]
    // Such a picture belongs to its step alone and opens no gallery.
    if (link.display === 'step') return
    found ??= { kind: 'found', id: `g:${index}`, items: [] }
    found.items.push(image)
  }

  function takeSources(urls: unknown) {
    if (!Array.isArray(urls)) return
    sources = urls.filter((url) => typeof url === 'string').map((url) => sourceOf(url))
    const last = blocks.at(-1)
    // Only a web search that is the very last block and has no sources yet takes them, at most
    // ten.
    if (last && isUnsourcedSearch(last)) last.sources = sources.slice(0, 10)
  }

  function addCard(content: MessagePart, index: number) {
    blocks.push({ kind: 'legacy', id: `l:${index}`, content, streaming: isStreaming })
  }
}

function foundImage({ image: thumb, full, link: page, title, width, height }: ImageLinkPart['image_link']): FoundImage | undefined {
  // A picture without a thumbnail or with a missing or zero side is dropped, both from its step
  // and from the gallery.
  if (!thumb || !width || !height) return undefined
  return { thumb, ...(full && { full }), page, host: title || hostOf(page), width, height }
}

function videoBlock({ video, video_aspect: aspect }: VideoPart, index: number): FeedVideoBlock {
  const { url, name, id: fileId } = video
  return { kind: 'video', id: `v:${index}`, prompt: '', aspect: aspect ? ASPECT_RATIOS[aspect] : 16 / 9, status: 'done', progress: 1, url, name, fileId }
}

function fileBlock({ document }: DocumentPart): FeedFileBlock {
  const { id: fileId, name, size, mime_type: mime, url, artifact } = document
  // Versions of one artifact share its path and so the block id: two versions of `plan.md` are
  // both `d:plan.md`. Other files go by their file id.
  return {
    kind: 'file', id: `d:${artifact?.path ?? fileId}`, name, doc: documentKind(name, mime), size, status: 'ready', content: '', url, mime, fileId,
    ...(artifact && { artifact }),
  }
}

/** Links in parentheses become sources, unless the service has told sources that the text marks. */
function citeOwnLinks(blocks: FeedBlock[], told: FeedSource[]): FeedSource[] {
  const texts = blocks.filter((block) => block.kind === 'text')
  // The told sources count only if some text has a marker such as `[1]`; without one they give way
  // to the text's own links.
  if (told.length && texts.some(({ text }) => /\[\d+\]/.test(text))) return told
  const sources: FeedSource[] = []
  // One list is passed through the texts in order and filled on the way, and each text is
  // rewritten in place: a link in parentheses becomes `[1]`.
  for (const block of texts) block.text = citeParenthesisedLinks(block.text, sources)
  const search = blocks.findLast(isUnsourcedSearch)
  // The latest web search that has no sources yet shows the first eight; the answer keeps them
  // all.
  if (search) search.sources = sources.slice(0, 8)
  return sources
}

function isUnsourcedSearch(block: FeedBlock): block is FeedToolStep {
  return block.kind === 'tool' && block.web && !block.sources.length
}
