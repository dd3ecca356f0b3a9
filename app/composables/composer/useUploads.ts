/*
 * Sends files and recordings to the server, one request for each, and remembers the request by its
 * `File` object so that another try can share it. `uploadFiles` first sorts out what isn't
 * admitted, `uploadVoice` makes a file of a blob, and both go through `attempt`. That one keeps
 * the count behind `uploading` and turns a failure into a toast and null.
 */
import { fileBytes } from '~/composables/files/documentBytes'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { type SendFailure, sendErrorText } from '~/utils/chat/stream/send-failure'
import { acceptedUploadTypes, admitFiles, type AttachmentFlags, limitNotice, type UploadNotice } from '~/utils/composer/attachments'
import { isRemoteFilePlaceholder, type StoredFile } from '~/utils/files/remote-file'
import { requestStatus } from '~/utils/service/request-status'

const TITLES = { warning: 'panel.upload.attention', error: 'panel.upload.error', success: 'panel.upload.success' }

/** A message that is sent again takes from here what has arrived, or is still on its way. */
const uploads = new WeakMap<File, Promise<StoredFile>>()

/** Uploads what goes into a message, and tells by toasts what can't go or didn't arrive. */
export function useUploads({ flags, limit }: { flags: () => AttachmentFlags; limit: () => number }) {
  const toast = useToast()
  const { t } = useI18n()
  const onTheWay = ref(0)
  const uploading = computed(() => onTheWay.value > 0)

  function tell({ kind, icon, text }: UploadNotice, title = t(TITLES[kind])) {
    toast.add({ title, description: text, color: kind, icon })
  }

  /** `taken`: attachments that the message has already. Null if a file didn't arrive: then none counts. */
  async function uploadFiles(files: File[], taken: number): Promise<StoredFile[] | null> {
    // What isn't admitted only causes a notice; the rest still goes. If nothing is admitted the
    // result is an empty list, not null.
    const { admitted, notices } = admitFiles(files, { accepted: acceptedUploadTypes(flags()), limit: limit(), taken }, t)
    for (const notice of notices) tell(notice)
    return attempt(admitted, (message) => tell({ kind: 'error', icon: 'i-lucide-x', text: t('panel.upload.failed', { message }) }))
  }

  async function uploadVoice(blob: Blob): Promise<StoredFile | undefined> {
    const recording = new File([blob], `voice-${Date.now()}.webm`, { type: blob.type })
    const stored = await attempt([recording], (text) => tell({ kind: 'error', icon: 'i-lucide-x', text }, t('composer.voice.uploadFailed')))
    return stored?.[0]
  }

  async function attempt(files: File[], tellFailure: (reason: string) => void): Promise<StoredFile[] | null> {
    onTheWay.value += files.length
    try {
      // Results keep the order of `files`. The first failure ends the wait, but the other requests
      // run on and stay in `uploads` for the next try.
      return await Promise.all(files.map(store))
    } catch (failure) {
      console.error('[useUploads]', failure)
      const { data } = failure as { data?: Partial<SendFailure> }
      // The status comes last, so it wins over one in `data`; 0 stands for a failure without any.
      tellFailure(sendErrorText({ ...data, status: requestStatus(failure) ?? 0 }, t))
      return null
    } finally {
      onTheWay.value -= files.length
    }
  }

  return { onTheWay, uploading, uploadFiles, uploadVoice, tell, tellFull: () => tell(limitNotice(limit(), t)) }
}

function store(file: File): Promise<StoredFile> {
  const upload = uploads.get(file) ?? send(file)
  uploads.set(file, upload)
  // Only a failed upload is forgotten, so that it can be sent anew. The caller still gets the
  // rejection, through `upload` itself.
  upload.catch(() => uploads.delete(file))
  return upload
}

async function send(file: File): Promise<StoredFile> {
  const body = new FormData()
  // A placeholder holds no bytes of its own.
  body.append('file', isRemoteFilePlaceholder(file) ? new Blob([await fileBytes(file)], { type: file.type }) : file, file.name)
  const { data } = await $fetch<{ data: StoredFile }>('/files', buildApiOptions({ method: 'POST', body }))
  return data
}
