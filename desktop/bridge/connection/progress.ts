import { redactText } from '../../../code-protocol/redaction.ts'
import type { OutputStream } from '../calls.ts'
import { utf8Boundary } from './utf8.ts'

const LINE_FEED = 10

/** Sends a running command's output in batches, each cut to its end and without secrets. */
export class ProgressStream {
  private readonly sink: (stream: OutputStream, text: string) => void
  private readonly intervalMs: number
  private readonly maxBytes: number
  private readonly pending: Record<OutputStream, Buffer[]> = { stdout: [], stderr: [] }
  private timer: NodeJS.Timeout | undefined
  private closed = false

  constructor(sink: (stream: OutputStream, text: string) => void, intervalMs = 300, maxBytes = 16_384) {
    this.sink = sink
    this.intervalMs = intervalMs
    this.maxBytes = maxBytes
  }

  push(stream: OutputStream, bytes: Buffer): void {
    if (this.closed) return
    const blocks = this.pending[stream]
    blocks.push(bytes)
    // Only the end will go out, however much a command prints until then.
    while (sizeOf(blocks) - blocks[0]!.length > 2 * this.maxBytes) blocks.shift()
    this.arm()
  }

  flush(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    this.send('stdout')
    this.send('stderr')
  }

  close(): void {
    this.closed = true
    this.flush()
  }

  private arm(): void {
    this.timer ??= setTimeout(() => this.flush(), this.intervalMs)
  }

  /**
   * An unfinished last line waits for the next batch, but not longer: cut in two,
   * a secret is no longer seen, and a letter no longer read.
   */
  private send(stream: OutputStream): void {
    const bytes = Buffer.concat(this.pending[stream])
    const end = this.closed ? bytes.length : bytes.lastIndexOf(LINE_FEED) + 1 || utf8Boundary(bytes)
    this.pending[stream] = end < bytes.length ? [bytes.subarray(end)] : []
    if (!end) return
    if (end < bytes.length) this.arm()
    this.sink(stream, redactText(this.tail(bytes.subarray(0, end)).toString()).value)
  }

  /** The last `maxBytes`, from a line's start where there is one. */
  private tail(bytes: Buffer): Buffer {
    if (bytes.length <= this.maxBytes) return bytes
    const tail = bytes.subarray(-this.maxBytes)
    const lineEnd = tail.indexOf(LINE_FEED)
    return lineEnd >= 0 && lineEnd < tail.length - 1 ? tail.subarray(lineEnd + 1) : tail
  }
}

function sizeOf(blocks: Buffer[]): number {
  return blocks.reduce((size, { length }) => size + length, 0)
}
