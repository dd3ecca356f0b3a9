import type { BlobChunkMessage } from '../../../code-protocol/messages.ts'
import { DEFAULT_LIMITS } from '../../../code-protocol/limits.ts'
import type { BridgeSocket } from './socket.ts'

/** What a frame needs around the Base64 text of a chunk. */
const ENVELOPE_BYTES = 4096
/** What each chunk costs beside its bytes: a file may come in millions of empty ones. */
const CHUNK_OVERHEAD_BYTES = 1024

/** The bytes that the service sends ahead of a call. A broken transfer is told to its call, nobody else. */
export class IncomingFile {
  error: string | undefined
  private chunks: Buffer[] = []
  private size = 0
  private next = 0
  private isComplete = false

  take({ seq, data, last }: Pick<BlobChunkMessage, 'seq' | 'data' | 'last'>): void {
    if (this.error) return
    const chunk = Buffer.from(data, 'base64')
    if (this.isComplete || seq !== this.next) return this.break('Куски файла пришли не по порядку')
    if (this.size + chunk.length > DEFAULT_LIMITS.maxImportBytes) return this.break('Файл больше лимита передачи')
    this.chunks.push(chunk)
    this.size += chunk.length
    this.next++
    this.isComplete = last
  }

  /** What it takes until its call comes. */
  get memory(): number {
    return this.size + this.chunks.length * CHUNK_OVERHEAD_BYTES
  }

  /** Why the bytes can't be used, once the call is there. */
  get failure(): string | undefined {
    return this.error ?? (this.isComplete ? undefined : 'Файл передан не полностью')
  }

  /** Once: the pieces are let go, so that a large file isn't kept twice. */
  read(): Buffer {
    const bytes = Buffer.concat(this.chunks)
    this.chunks = []
    return bytes
  }

  private break(error: string): void {
    this.error = error
    this.chunks = []
    this.size = 0
  }
}

/**
 * Each chunk waits for the one before it to be written, so that a large file never lies whole in the
 * connection's buffer. False when the connection ended or the call was aborted.
 */
export async function sendFile(socket: BridgeSocket, id: string, bytes: Buffer, signal: AbortSignal): Promise<boolean> {
  const aborted = new Promise<false>((resolve) => signal.addEventListener('abort', () => resolve(false), { once: true }))
  const room = Math.floor((socket.maxFrameBytes - ENVELOPE_BYTES) * 3 / 4)
  const size = Math.max(1, Math.min(DEFAULT_LIMITS.blobChunkBytes, room))
  for (let seq = 0, last = false; !last; seq++) {
    if (signal.aborted) return false
    const end = (seq + 1) * size
    last = end >= bytes.length
    const data = bytes.subarray(seq * size, end).toString('base64')
    const written = socket.write({ v: 1, type: 'blob.chunk', id, seq, data, last })
    if (!await Promise.race([written, aborted])) return false
  }
  return true
}
