import { openRegularFile, readBytes, readStart } from '../files/regular.ts'

export const BUFFER_BYTES = 64 * 1024
const LONGEST_LINE_BYTES = 4 * 1024 * 1024
const LONGEST_KEY_BYTES = 32 * 1024

interface Block { text: string; isLast: boolean }

/**
 * The text of a file in blocks of whole lines. It ends before the buffer that holds a zero byte, as
 * `rg` ends it, and at an endless line: nothing comes of a binary file. Most files fit into the buffer.
 */
export async function* readBlocks(path: string, buffer: Buffer): AsyncGenerator<Block> {
  const { bytes } = await readStart(path, buffer)
  let block = buffer.subarray(0, bytes)
  if (!bytes || isBinary(block)) return
  if (bytes < buffer.length) return yield { text: textOf(block), isLast: true }
  const file = await openRegularFile(path)
  if (!file) return
  try {
    let position = bytes
    while (block.length <= LONGEST_LINE_BYTES) {
      const end = endOfLines(block)
      if (end) yield { text: textOf(block.subarray(0, end)), isLast: false }
      const piece = await readBytes(file.handle, BUFFER_BYTES, position)
      if (piece.includes(0)) return
      position += piece.length
      block = Buffer.concat([block.subarray(end), piece])
      if (piece.length === BUFFER_BYTES) continue
      if (block.length) yield { text: textOf(block), isLast: true }
      return
    }
  } finally {
    await file.handle.close()
  }
}

/** As `rg` reads it: a byte order mark is no part of the first line. */
function textOf(bytes: Buffer): string {
  return bytes.toString('utf8').replace(/^\uFEFF/, '')
}

/** Also all of UTF-16, which nearly always has zero bytes. */
function isBinary(start: Buffer): boolean {
  return start.includes(0) || /^(\xFF\xFE|\xFE\xFF)/.test(start.toString('latin1', 0, 2))
}

/** Where the last whole line ends, or the one before a private key that isn't whole: in two blocks it would look like none. */
function endOfLines(block: Buffer): number {
  const end = block.lastIndexOf(10) + 1
  const tail = block.subarray(-LONGEST_KEY_BYTES)
  const key = tail.lastIndexOf('-----BEGIN ')
  return key < 0 || tail.includes('-----END ', key) ? end : block.lastIndexOf(10, block.length - tail.length + key) + 1
}
