/*
 * Shapes the body of a request for a reply: image and document parts become file references, unset
 * model ids drop out, and the streaming flag and the time zone are added.
 */
import type { ChatMessage, MessagePart, ModelIds, SendMessageBody } from '~/utils/chat/records'

/** A question as it travels: attachments are references to the files that were uploaded before. */
export function inputOf({ content }: Pick<ChatMessage, 'content'>): unknown[] {
  return content.map(withFileReference)
}

/** Zero stands for none. */
export function chosenModels(ids: ModelIds): ModelIds {
  // An undefined id goes the same way as 0: { a: 5, b: 0 } becomes { a: 5 }.
  return Object.fromEntries(Object.entries(ids).filter(([, id]) => id))
}

export function messageBody(body: SendMessageBody) {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  // The flag follows the spread, so no body can switch streaming off.
  return { ...body, stream: true, ...(timeZone && { timezone: timeZone }) }
}

function withFileReference(part: MessagePart): unknown {
  if (part.type === 'image') return { type: 'file', file: { id: String(part.image.id), name: part.image.name, mime_type: `image/${part.image.type}` } }
  if (part.type === 'document') return { type: 'file', file: { id: String(part.document.id), name: part.document.name, mime_type: part.document.mime_type } }
  return part
}
