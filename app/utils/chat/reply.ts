import type { ChatMessage, ImageGeneratingPart, MessagePart, ToolUsingPart, VoicePart } from '~/utils/chat/records'

export function newReply(fields: Partial<ChatMessage> = {}): ChatMessage {
  return { id: 0, role: 'assistant', content: [], variant: 'primary', streaming: true, ...fields }
}

export function newQuestion(content: MessagePart[], time: string): ChatMessage {
  return { id: 0, role: 'user', content, variant: 'primary', streaming: false, time }
}

/** The texts of a message, joined as one. */
export function messageText({ content }: Pick<ChatMessage, 'content'>, separator = '\n\n'): string {
  return content.flatMap((part) => part.type === 'text' ? [part.text] : []).join(separator)
}

export function isRunningPart(part: MessagePart): part is ToolUsingPart | ImageGeneratingPart {
  return part.type === 'tool_using' || part.type === 'image_generating'
}

/** Ends a reply that could not be finished: it says why, and can be tried again. */
export function failReply(reply: ChatMessage, why: string, time: string): void {
  settleReply(reply, time)
  reply.retryable = true
  dropEnding(reply)
  reply.ending = ` [${why}]`
  appendText(reply.content, reply.ending)
}

/** Ends a reply, and with it all that was still going on inside. */
export function settleReply(reply: ChatMessage, time: string): void {
  reply.content = reply.content.filter((part) => !isRunningPart(part) && !(part.type === 'thinking' && part.thinking_active && !part.thinking.summary))
  for (const part of reply.content) {
    if (part.type === 'thinking' && part.thinking_active) part.thinking_active = false
    if (part.type === 'image' && part.image_removing_background) delete part.image_removing_background
  }
  reply.streaming = false
  reply.retrying = undefined
  reply.time = time
}

export function appendText(content: MessagePart[], text: string): void {
  const last = content.findLast((part) => part.type === 'text')
  if (last) last.text += text
  else content.push({ type: 'text', text })
}

/** What the assistant wrote, without the word of why it ended. */
export function ownText(reply: ChatMessage): string {
  if (reply.variant !== 'primary') return ''
  const text = messageText(reply)
  return reply.ending ? text.slice(0, -reply.ending.length) : text
}

function dropEnding(reply: ChatMessage) {
  const place = reply.ending ? reply.content.findLastIndex((part) => part.type === 'text') : -1
  const last = reply.content[place]
  if (last?.type === 'text') last.text = last.text.slice(0, -reply.ending!.length)
  if (last?.type === 'text' && !last.text) reply.content.splice(place, 1)
  reply.ending = undefined
}

/** Puts a new content in place, and leaves alone every part that says the same: finished parts don't render again. */
export function replaceContent(content: MessagePart[], next: MessagePart[]): void {
  next.forEach((part, index) => {
    const old = content[index]
    if (old?.type === 'text' && part.type === 'text') old.text = part.text
    else if (!old || JSON.stringify(old) !== JSON.stringify(part)) content[index] = part
  })
  content.length = next.length
}

export function voicePartOf(question: ChatMessage | undefined): VoicePart | undefined {
  return question?.content.find((part) => part.type === 'voice')
}

/** Lets a reply that had ended go on. */
export function reopenReply(reply: ChatMessage): void {
  // A refusal stands in the reply's place.
  if (reply.variant !== 'primary') reply.content = []
  dropEnding(reply)
  Object.assign(reply, {
    streaming: true, interrupted: false, variant: 'primary', limit: undefined, retryable: false, continuable: false,
    contextLimited: false, balanceLimited: false, refusal: undefined, time: undefined,
  })
}
