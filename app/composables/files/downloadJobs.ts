import { downloadBlob } from '~/utils/files/download-blob'

/** Files of a reply on their way to the user's computer. */
export interface DownloadJob {
  id: number
  /** The file's name, empty for several files. */
  title: string
  count: number
  done: number
  /** 0 to 1. */
  fraction: number
  bytes: number
  status: 'running' | 'packing' | 'ready' | 'saved' | 'failed' | 'cancelled'
  /** Names of the files that couldn't be fetched. */
  failed: string[]
  filename: string
  ctrl: AbortController
  /** The result, while it waits for the user's tap. */
  blob?: Blob
}

/** Oldest first, shared by the whole page. */
export const downloadJobs = ref<DownloadJob[]>([])

// Leaving the page would lose what isn't on the user's computer yet.
watch(() => downloadJobs.value.some((job) => isUnfinished(job) || job.status === 'ready'), (isBusy) => {
  if (isBusy) window.addEventListener('beforeunload', askToStay)
  else window.removeEventListener('beforeunload', askToStay)
}, { flush: 'sync' })

function askToStay(event: BeforeUnloadEvent) {
  event.preventDefault()
}

export function isUnfinished(job: DownloadJob): boolean {
  return job.status === 'running' || job.status === 'packing'
}

export function cancelDownload(job: DownloadJob): void {
  job.ctrl.abort()
  job.status = 'cancelled'
  removeDownload(job)
}

export function removeDownload(job: DownloadJob): void {
  downloadJobs.value = downloadJobs.value.filter(({ id }) => id !== job.id)
}

/** Hands a ready file to another app, or saves it. */
export async function shareOrSaveDownload(job: DownloadJob): Promise<void> {
  if (job.status !== 'ready' || !job.blob) return
  try {
    await navigator.share({ files: [new File([job.blob], job.filename, { type: job.blob.type })] })
  } catch (failure) {
    // Dismissing the sheet is no refusal: the file still waits.
    if ((failure as Error).name === 'AbortError') return
    downloadBlob(job.blob, job.filename)
  }
  job.status = 'saved'
  job.blob = undefined
}
