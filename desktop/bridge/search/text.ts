import { openRegularFile, readBytes, readStart } from '../files/regular.ts'
import { BINARY_HEAD_BYTES } from '../tools/read-file.ts'

export const BUFFER_BYTES = 64 * 1024
const LONGEST_LINE_BYTES = 4 * 1024 * 1024

/**
 * The text of a file in blocks of whole lines. It ends before the buffer that holds a zero byte, as
 * `rg` ends it, and at an endless line: nothing comes of a binary file.
 */
export async function* readLines(path: string): AsyncGenerator<string> {
  const file = await openRegularFile(path)
  if (!file) return
  let position = 0
  let rest: Buffer = Buffer.alloc(0)
  let capacity = BUFFER_BYTES
  try {
    while (capacity <= LONGEST_LINE_BYTES) {
      const piece = await readBytes(file.handle, capacity - rest.length, position)
      if (piece.includes(0)) return
      position += piece.length
      const block = rest.length ? Buffer.concat([rest, piece]) : piece
      const isLast = block.length < capacity
      const end = isLast ? block.length : block.lastIndexOf(10) + 1
      if (end) yield block.toString('utf8', 0, end)
      if (isLast) return
      if (!end) capacity *= 2
      rest = block.subarray(end)
    }
  } finally {
    await file.handle.close()
  }
}

export async function isBinary(path: string): Promise<boolean> {
  const head = Buffer.allocUnsafe(BINARY_HEAD_BYTES)
  const { bytes } = await readStart(path, head)
  return head.subarray(0, bytes).includes(0)
}
