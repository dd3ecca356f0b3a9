/*
 * Fetches a list of files and saves the result, keeping a job in the shared list up to date on the
 * way. `startDownload` adds the job and returns at once, while `run` goes on in the background:
 * workers fetch the items, the bytes become one blob or a zip, and `deliver` saves it or leaves it
 * waiting. Each file passes through two layers: `fetchPatiently` repeats tries, and within a try
 * `fetchItem` may turn to a second address. The job's abort signal is checked after the waits, so
 * a cancelled job delivers nothing.
 */
import { type DownloadJob, downloadJobs } from '~/composables/files/downloadJobs'
import { pageIsVisible, RefusedTransfer, transfer, type TransferOptions } from '~/composables/files/transfer'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { downloadBlob } from '~/utils/files/download-blob'
import { archiveEntryName, archiveFileName, dedupeFileNames, type DownloadItem, isCompressed } from '~/utils/files/download-items'

const WORKERS = 3
/**
 * The first try is included.
 */
const ATTEMPTS = 3

/** Time for the screen to say that the files are being packed. */
const BEFORE_PACKING = 30

let lastId = 0

/** Saves files: one as it is, several as an archive. The job shows among the toasts. */
export function startDownload(items: DownloadItem[]): DownloadJob {
  const only = items.length === 1 ? items[0] : undefined
  const filename = only?.name ?? archiveFileName(new Date())
  const id = ++lastId
  downloadJobs.value = [...downloadJobs.value, {
    id, title: only?.name ?? '', count: items.length, done: 0, fraction: 0, bytes: 0, status: 'running', failed: [], filename, ctrl: new AbortController(),
  }]
  // Read back from the ref to get the reactive proxy; changes to the plain object put in above
  // would not reach the screen.
  const job = downloadJobs.value.at(-1)!
  void run(job, items)
  return job
}

interface FetchedFile { item: DownloadItem; bytes: Uint8Array<ArrayBuffer> }

async function run(job: DownloadJob, items: DownloadItem[]): Promise<void> {
  const { signal } = job.ctrl
  try {
    const files = await fetchAll(job, items)
    if (signal.aborted) return
    if (!files.length) throw new Error('nothing arrived')
    // What was asked for decides, not what arrived: if one of two files fails, the other still
    // comes in an archive.
    const blob = items.length === 1 ? asBlob(files[0]!) : await pack(files)
    if (!signal.aborted) deliver(job, blob)
  } catch (failure) {
    if (signal.aborted) return
    console.error('[download]', failure)
    job.status = 'failed'
  }
}

async function fetchAll(job: DownloadJob, items: DownloadItem[]): Promise<FetchedFile[]> {
  const { signal } = job.ctrl
  // Filled by index, so the files keep the order of the request whichever arrives first.
  const fetched: (FetchedFile | undefined)[] = []
  const states = items.map(() => ({ bytes: 0, fraction: 0 }))
  // One queue for all workers. `shift` runs without a pause, so no two of them get the same item.
  const waiting = [...items.entries()]

  function tell(index: number, state: Partial<{ bytes: number; fraction: number }>) {
    Object.assign(states[index]!, state)
    job.bytes = states.reduce((sum, { bytes }) => sum + bytes, 0)
    // Each file weighs the same whatever its size: of four, one complete and one half done give
    // 1.5 / 4 = 0.375.
    job.fraction = states.reduce((sum, { fraction }) => sum + fraction, 0) / items.length
  }

  async function work() {
    for (let next = waiting.shift(); next && !signal.aborted; next = waiting.shift()) {
      const [index, item] = next
      try {
        // An unknown length counts as 0 until the file is complete. The cap is needed because the
        // length may be that of a compressed body, while the bytes counted are unpacked.
        const progress = (received: number, expected: number) => tell(index, { bytes: received, fraction: expected ? Math.min(1, received / expected) : 0 })
        fetched[index] = { item, bytes: await fetchPatiently(item, { signal, progress }) }
      } catch {
        if (signal.aborted) return
        job.failed.push(item.name)
      }
      // A failed file gets here too; otherwise `done` would never reach the number of items.
      tell(index, { fraction: 1 })
      job.done++
      if (job.done === items.length && items.length > 1) job.status = 'packing'
    }
  }

  await Promise.all(Array.from({ length: Math.min(WORKERS, items.length) }, work))
  return fetched.filter((file) => file !== undefined)
}

/** What the service refuses is not asked for again; all else may come through at another try. */
async function fetchPatiently(item: DownloadItem, options: TransferOptions): Promise<Uint8Array<ArrayBuffer>> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await fetchItem(item, options)
    } catch (failure) {
      if (options.signal.aborted || attempt === ATTEMPTS || failure instanceof RefusedTransfer) throw failure
      // The next try starts from the first byte, so the progress of the broken one is taken back.
      options.progress(0, 0)
      await pageIsVisible(options.signal)
    }
  }
}

async function fetchItem({ from }: DownloadItem, options: TransferOptions): Promise<Uint8Array<ArrayBuffer>> {
  if ('text' in from) {
    const bytes = new TextEncoder().encode(from.text)
    options.progress(bytes.length, bytes.length)
    return bytes
  }
  try {
    return await transfer(from.url, options)
  } catch (failure) {
    // A refusal by the first address also leads here; whether to try again then depends on how the
    // second one fails.
    if (options.signal.aborted || !from.id) throw failure
    const { baseURL, headers: { Authorization = '', Referer = '' } = {} } = buildApiOptions()
    return transfer(`${baseURL}/file/${from.id}`, { ...options, headers: { Authorization, Referer } })
  }
}

function asBlob({ item: { from }, bytes }: FetchedFile): Blob {
  return new Blob([bytes], { type: 'text' in from ? 'text/plain;charset=utf-8' : from.mime || 'application/octet-stream' })
}

async function pack(files: FetchedFile[]): Promise<Blob> {
  // Gives the browser a chance to paint the new status before the work begins.
  await new Promise((resolve) => { setTimeout(resolve, BEFORE_PACKING) })
  const { zip } = await import('fflate')
  // Names are made unique only after cleaning, since two different ones may become equal, and
  // equal keys below would drop a file.
  const names = dedupeFileNames(files.map(({ item }) => ({ name: archiveEntryName(item.name) })))
  // Level 0 stores already compressed files as they are.
  const entries = Object.fromEntries(files.map(({ item, bytes }, index) => [names[index]!.name, [bytes, { level: isCompressed(item) ? 0 : 6 }] as [Uint8Array, { level: 0 | 6 }]]))
  return new Promise((resolve, reject) => {
    zip(entries, (failure, archive) => {
      if (failure) reject(failure)
      else resolve(new Blob([archive as Uint8Array<ArrayBuffer>], { type: 'application/zip' }))
    })
  })
}

/** A phone has no folder to save into: there the file waits for the user to hand it on. */
function deliver(job: DownloadJob, blob: Blob) {
  job.fraction = 1
  const isTouchOnly = matchMedia('(hover: none) and (pointer: coarse)').matches
  if (isTouchOnly && navigator.canShare?.({ files: [new File([blob], job.filename, { type: blob.type })] })) {
    job.blob = blob
    job.status = 'ready'
    return
  }
  downloadBlob(blob, job.filename)
  job.status = 'saved'
}
