import { redactParts } from '../../../code-protocol/redaction.ts'
import type { OutputStream } from '../calls.ts'
import { utf8Boundary } from './utf8.ts'

const LINE_FEED = 10

/** Enough to tell that a private key, printed slowly, goes on. */
const REMEMBERED_CHARS = 16_384

interface Pending {
  blocks: Buffer[]
  size: number
  /** What is left of the batch before: an unfinished line. */
  hasWaited: boolean
}

/** Sends a running command's output in batches, each cut to its end and without secrets. */
export class ProgressStream {
  private readonly sink: (stream: OutputStream, text: string) => void
  private readonly intervalMs: number
  private readonly maxBytes: number
  private readonly pending: Record<OutputStream, Pending> = { stdout: nothing(), stderr: nothing() }
  /** The end of what went out, still with its secrets. */
  private readonly sent: Record<OutputStream, string> = { stdout: '', stderr: '' }
  private timer: NodeJS.Timeout | undefined
  private closed = false

  constructor(sink: (stream: OutputStream, text: string) => void, intervalMs = 300, maxBytes = 16_384) {
    this.sink = sink
    this.intervalMs = intervalMs
    this.maxBytes = maxBytes
  }

  push(stream: OutputStream, bytes: Buffer): void {
    if (this.closed) return
    const pending = this.pending[stream]
    pending.blocks.push(bytes)
    pending.size += bytes.length
    // Only the end will go out, however much a command prints until then.
    while (pending.size - pending.blocks[0]!.length > 2 * this.maxBytes) pending.size -= pending.blocks.shift()!.length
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
    const { blocks, hasWaited } = this.pending[stream]
    if (!blocks.length) return
    const bytes = Buffer.concat(blocks)
    const end = this.closed ? bytes.length : bytes.lastIndexOf(LINE_FEED) + 1 || (hasWaited ? endOfWords(bytes) : 0)
    const rest = bytes.subarray(end)
    this.pending[stream] = rest.length ? { blocks: [rest], size: rest.length, hasWaited: true } : nothing()
    // A piece of a letter that has waited before goes with its other bytes.
    if (rest.length && (end || !hasWaited)) this.arm()
    if (!end) return
    const before = this.sent[stream]
    const text = before + bytes.toString('utf8', 0, end)
    this.sent[stream] = text.slice(-REMEMBERED_CHARS)
    this.sink(stream, this.tail(redactParts(text, [[before.length, text.length]])[0]!))
  }

  /** The last `maxBytes`, from a line's start where there is one. */
  private tail(text: string): string {
    const bytes = Buffer.from(text)
    if (bytes.length <= this.maxBytes) return text
    const tail = bytes.subarray(-this.maxBytes)
    const lineEnd = tail.indexOf(LINE_FEED)
    return (lineEnd >= 0 && lineEnd < tail.length - 1 ? tail.subarray(lineEnd + 1) : tail).toString()
  }
}

function nothing(): Pending {
  return { blocks: [], size: 0, hasWaited: false }
}

/** Leaves out half a letter, and a last word that goes on: it may be the beginning of a secret. */
function endOfWords(bytes: Buffer): number {
  const end = utf8Boundary(bytes)
  const word = /$(?<=([\w.~+/=-]*))/.exec(bytes.toString('latin1', 0, end))![1]!
  return /\w/.test(word) ? end - word.length : end
}
