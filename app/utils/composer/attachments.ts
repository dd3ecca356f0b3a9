/*
 * Decides which files may be attached to a message. The abilities of assistant and model become
 * flags, the flags a single upload kind, and the kind a map of accepted types. admitFiles then
 * checks a batch against that map, the size limit and the free places, and returns the admitted
 * files together with the notices to show.
 */
import type { Assistant } from '~/utils/assistants/records'
import { type AcceptedTypes, acceptedTypes, describeAcceptedTypes, isAcceptedFile, type UploadKind } from '~/utils/files/accepted-types'
import type { Translate } from '~/utils/kit/translate'

/** What a model reads; at most one is set. */
export interface AttachmentFlags { uploadAnyFiles: boolean; uploadImageFiles: boolean; uploadDocumentFiles: boolean }

/** The most attachments of a message, where the assistant says nothing. */
export const DEFAULT_MAX_FILES = 4

/** 1 GB */
const LARGEST = 2 ** 30

/** Both the assistant and its model have to read such files. */
export function attachmentFlags(assistant: Pick<Assistant, 'options' | 'chat_models'> | null, modelId: number | undefined): AttachmentFlags {
  const models = assistant?.chat_models ?? []
  // An unknown or missing model id falls back to the first model; with no models at all, nothing
  // can be read.
  const model = models.find(({ id }) => id === modelId) ?? models[0]
  const reads = (ability: 'image_recognition' | 'read_documents') => Boolean(assistant?.options[ability] && model?.features?.[ability])
  const [images, documents] = [reads('image_recognition'), reads('read_documents')]
  // Each flag excludes the others: both abilities give only uploadAnyFiles, one alone gives its
  // own flag, none leaves all three false.
  return { uploadAnyFiles: images && documents, uploadImageFiles: images && !documents, uploadDocumentFiles: documents && !images }
}

export function uploadKind({ uploadAnyFiles, uploadImageFiles, uploadDocumentFiles }: AttachmentFlags): UploadKind | null {
  if (uploadImageFiles) return 'image'
  if (uploadDocumentFiles) return 'document'
  return uploadAnyFiles ? 'any' : null
}

export function acceptedUploadTypes(flags: AttachmentFlags): AcceptedTypes {
  const kind = uploadKind(flags)
  // An empty map means that nothing is accepted; admitFiles tests its size for that.
  return kind ? acceptedTypes(kind) : new Map()
}

/** What a toast says about an upload. */
export interface UploadNotice { kind: 'warning' | 'error' | 'success'; icon: string; text: string }

interface UploadRules {
  accepted: AcceptedTypes
  limit: number
  /** How many attachments the message has already. */
  taken: number
}

/** Those files of a batch that may be uploaded, and what to tell about the others. */
export function admitFiles(files: File[], { accepted, limit, taken }: UploadRules, translate: Translate): { admitted: File[]; notices: UploadNotice[] } {
  const say = (key: string, named?: Record<string, unknown>) => translate(`panel.upload.${key}`, named)
  if (!files.length) return { admitted: [], notices: [] }
  // Comes before the size check, so a model that reads nothing gives this one notice, however
  // large the files are.
  if (!accepted.size) return { admitted: [], notices: [refusal(say('notAllowed'))] }

  const notices: UploadNotice[] = []
  // A file of exactly 1 GB still fits.
  const fitting = files.filter(({ size }) => size <= LARGEST)
  if (fitting.length < files.length) {
    const names = files.filter(({ size }) => size > LARGEST).map(({ name }) => name).join(', ')
    notices.push({ kind: 'warning', icon: 'i-lucide-triangle-alert', text: say('oversizedSkipped', { names }) })
  }
  // Looked for among the fitting files only, so an oversized file of a wrong type is reported for
  // its size alone.
  const unknown = fitting.find((file) => !isAcceptedFile(file, accepted))
  // More may be taken than the limit allows; without the floor, a negative number would make slice
  // count from the end and admit files.
  const slots = Math.max(0, limit - taken)

  // At most one of these follows the oversize notice, and the order sets which: an unsupported
  // type is told before a lack of places. With limit 4, 2 taken and 3 files, slots is 2 and the
  // notice gets max 4, slots 2, total 3.
  if (!fitting.length) notices.push({ kind: 'error', icon: 'i-lucide-x', text: say('allOversized') })
  else if (unknown) notices.push(refusal(say('unsupported', { name: unknown.name, types: describeAcceptedTypes(accepted, translate) })))
  else if (!slots) notices.push(limitNotice(limit, translate))
  else if (fitting.length > slots) notices.push(refusal(say('trimmed', { max: limit, slots, total: fitting.length })))
  // One unsupported file holds back the whole batch; otherwise the first files fill the free
  // places in their order.
  return { admitted: unknown ? [] : fitting.slice(0, slots), notices }
}

export function limitNotice(max: number, translate: Translate): UploadNotice {
  return refusal(translate('panel.upload.limitReached', { max }))
}

function refusal(text: string): UploadNotice {
  return { kind: 'warning', icon: 'i-lucide-puzzle', text }
}
