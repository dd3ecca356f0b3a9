import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { useUploads } from '~/composables/composer/useUploads'
import { attachmentPart } from '~/utils/chat/files'
import type { MessagePart } from '~/utils/chat/records'
import { acceptedUploadTypes, attachmentFlags, DEFAULT_MAX_FILES, uploadKind } from '~/utils/composer/attachments'
import type { ChatSessionOptions } from '~/utils/composer/input'
import type { ComposerPayload, ComposerVoice } from '~/utils/composer/payload'
import { acceptedMimeList } from '~/utils/files/accepted-types'
import { isRemoteFilePlaceholder, type RemoteFile } from '~/utils/files/remote-file'

/** Turns what the message box hands over into the parts of a message. `options`: those of the chat, with its model. */
export function useComposerContent(options: () => ChatSessionOptions | null) {
  const { data: assistant } = useCurrentAssistant()
  const flags = computed(() => attachmentFlags(assistant.value, options()?.model_id))
  const { uploading, uploadFiles, uploadVoice } = useUploads({ flags: () => flags.value, limit: () => assistant.value?.max_files ?? DEFAULT_MAX_FILES })
  const uploadType = computed(() => uploadKind(flags.value))
  /** For the file library: what the model reads. */
  const mimes = computed(() => acceptedMimeList(acceptedUploadTypes(flags.value)))

  /** Null: something didn't arrive, or there is nothing to send. Then all of the payload goes back into the message box. */
  async function contentOf({ text, files, voice }: ComposerPayload): Promise<MessagePart[] | null> {
    const stored = files.filter(isStored)
    const uploaded = await uploadFiles(files.filter((file) => !isStored(file)), stored.length)
    if (!uploaded) return null
    const spoken = voice && await voicePart(voice)
    if (voice && !spoken) return null

    const parts: MessagePart[] = [...stored.map(storedPart), ...uploaded.map(attachmentPart)]
    if (text.trim()) parts.unshift({ type: 'text', text })
    if (spoken) parts.push(spoken)
    return parts.length ? parts : null
  }

  async function voicePart({ blob, duration }: ComposerVoice): Promise<MessagePart | undefined> {
    const file = await uploadVoice(blob)
    return file && { type: 'voice', voice: { id: Number(file.id), url: file.url, name: file.name, mime_type: file.mime_type, duration } }
  }

  return { contentOf, uploading, uploadType, mimes }
}

function isStored(file: File): file is RemoteFile {
  return isRemoteFilePlaceholder(file) && Boolean(file.fileId)
}

function storedPart({ fileId, name, type, size, remoteUrl: url, previewUrl }: RemoteFile): MessagePart {
  return attachmentPart({ id: fileId!, name, mime_type: type, size, url, preview: previewUrl ? { url: previewUrl } : null })
}
