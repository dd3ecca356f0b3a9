/*
 * Keeps the attachments of a message in step with uploads and with picks from the file library.
 * The message's content is the only record of what is attached; the list of ids is computed from
 * it. Both ways in count the files still uploading against the limit, so a pick can't take a place
 * that an upload already holds.
 */
import { useUploads } from '~/composables/composer/useUploads'
import { attachmentPart, numericId } from '~/utils/chat/files'
import type { MessagePart } from '~/utils/chat/records'
import { type AttachmentFlags, DEFAULT_MAX_FILES } from '~/utils/composer/attachments'
import type { ComposerInput } from '~/utils/composer/input'
import type { StoredFile } from '~/utils/files/remote-file'

/** Puts files into a message that is being written; they are uploaded at once. */
export function useAttachmentUpload(input: () => ComposerInput, flags: () => AttachmentFlags, maxFiles = () => DEFAULT_MAX_FILES) {
  const { onTheWay, uploading, uploadFiles, tell, tellFull } = useUploads({ flags, limit: maxFiles })
  const { t } = useI18n()
  const attachments = computed(() => input().message.content.filter(({ type }) => type !== 'text'))
  // Parts without a file id give an empty array, which flatMap drops.
  const attachedIds = computed(() => attachments.value.flatMap((part) => fileId(part) ?? []))
  const countTaken = () => attachments.value.length + onTheWay.value

  async function handleFiles(files: File[]): Promise<void> {
    const stored = await uploadFiles(files, countTaken())
    if (!stored?.length) return
    // The input is asked for again after the upload, so the files go into the message that is
    // current by then.
    input().message.content.push(...stored.map(attachmentPart))
    tell({ kind: 'success', icon: 'i-lucide-check', text: t('panel.upload.uploaded', { n: stored.length }) })
  }

  /** Takes a file of the library in, or out again. */
  function toggleUploaded(file: StoredFile): void {
    const { message } = input()
    const id = numericId(file.id)
    // Taking out comes before the check of the limit, so it also works in a full message. Text
    // parts have no file id and stay.
    if (attachedIds.value.includes(id)) message.content = message.content.filter((part) => fileId(part) !== id)
    else if (countTaken() < maxFiles()) message.content.push(attachmentPart(file))
    else tellFull()
  }

  return { uploading, handleFiles, attachedIds, toggleUploaded }
}

function fileId(part: MessagePart): number | undefined {
  if (part.type === 'image') return part.image.id
  return part.type === 'document' ? part.document.id : undefined
}
