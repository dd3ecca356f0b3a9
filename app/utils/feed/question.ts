import type { ChatMessage, MessagePart, VideoPart, VoicePart } from '~/utils/chat/records'
import { newQuestion } from '~/utils/chat/reply'
import type { FeedQuestion } from '~/utils/feed/records'
import { remoteFilePlaceholder } from '~/utils/files/remote-file'

const LEVELS = 48

/** The bytes of a stored recording stay with the service. */
const NO_BYTES = new Blob()

/** What the user sent, as the message box takes it back. */
export function describeUserMessage({ content }: ChatMessage): Pick<FeedQuestion, 'text' | 'files' | 'voice' | 'transcribing'> {
  const voice = content.find((part): part is VoicePart => part.type === 'voice' && Boolean(part.voice.url))?.voice
  return {
    text: content.reduce(withTextOf, ''),
    files: content.flatMap(fileOf),
    voice: voice ? { blob: NO_BYTES, url: voice.url, duration: voice.duration || 0, levels: voiceLevels(voice.id) } : null,
    transcribing: voice?.transcribing === true,
  }
}

/** A question that the service doesn't know yet. */
export function makeUserMessage(parts: MessagePart[]): ChatMessage {
  return newQuestion(parts, new Date().toISOString())
}

/** Stands for the waveform of a recording that nobody has measured; the same one always looks the same. */
export function voiceLevels(id: number): number[] {
  let seed = id || 1
  return Array.from({ length: LEVELS }, () => {
    seed = (seed * 9301 + 49_297) % 233_280
    return 0.25 + 0.6 * seed / 233_280
  })
}

function withTextOf(text: string, part: MessagePart): string {
  if (part.type === 'text') return text ? `${text}\n\n${part.text}` : part.text
  return text || (part.type === 'voice' && part.voice.transcript) || ''
}

function fileOf(part: MessagePart): File[] {
  if (part.type === 'image') {
    const { id: fileId, name, type, url, preview_url: previewUrl } = part.image
    return [remoteFilePlaceholder({ name, mime: `image/${type || 'png'}`, url, previewUrl, fileId })]
  }
  if (part.type === 'video') return placeholderOf(part.video)
  return part.type === 'document' && part.document.url ? placeholderOf(part.document) : []
}

function placeholderOf({ id: fileId, mime_type: mime, ...file }: VideoPart['video'] & { size?: number }): File[] {
  return [remoteFilePlaceholder({ ...file, mime, fileId })]
}
