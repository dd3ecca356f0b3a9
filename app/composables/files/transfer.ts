/** After so long without a byte a connection is dead, whatever the browser thinks of it. */
const STALLS_AFTER = 30_000

/** The service has answered, and won't give the file. */
export class RefusedTransfer extends Error {}

export interface TransferOptions {
  signal: AbortSignal
  headers?: Record<string, string>
  /** `expected` is 0 while unknown. */
  progress: (received: number, expected: number) => void
}

/** Reads a file and tells how far it is. One that stands still fails; in a hidden page, which the browser slows down, it may. */
export async function transfer(url: string, { signal, headers, progress }: TransferOptions): Promise<Uint8Array<ArrayBuffer>> {
  const stall = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  function expectMore() {
    clearTimeout(timer)
    if (!document.hidden) timer = setTimeout(() => stall.abort(new Error('stalled')), STALLS_AFTER)
  }

  document.addEventListener('visibilitychange', expectMore)
  expectMore()
  try {
    const response = await fetch(url, { headers, signal: AbortSignal.any([signal, stall.signal]) })
    if (!response.ok) throw new RefusedTransfer(`HTTP ${response.status}`)
    return await readAll(response, expectMore, progress)
  } finally {
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', expectMore)
  }
}

async function readAll(response: Response, expectMore: () => void, progress: TransferOptions['progress']): Promise<Uint8Array<ArrayBuffer>> {
  const expected = Number(response.headers.get('content-length')) || 0
  const reader = response.body?.getReader()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let received = 0
  while (reader) {
    expectMore()
    const { done, value } = await reader.read()
    if (done) break
    pieces.push(value)
    received += value.length
    progress(received, expected)
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer())
}

/** Until the user looks again, or has given up. */
export async function pageIsVisible(signal: AbortSignal): Promise<void> {
  while (document.hidden && !signal.aborted) {
    await new Promise<void>((resolve) => {
      const woken = new AbortController()
      const wake = () => {
        woken.abort()
        resolve()
      }
      document.addEventListener('visibilitychange', wake, { signal: woken.signal })
      signal.addEventListener('abort', wake, { signal: woken.signal })
    })
  }
}
