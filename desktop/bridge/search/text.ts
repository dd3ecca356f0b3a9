import { openRegularFile, readBytes, readStart } from '../files/regular.ts'

export const BUFFER_BYTES = 64 * 1024
const LONGEST_LINE_BYTES = 4 * 1024 * 1024
const LINE_FEED = 10
const BYTE_ORDER_MARK = Buffer.from('\uFEFF')

export interface Block { text: string; isLast: boolean }

export type ReadStart = (path: string, buffer: Buffer) => { bytes: number } | Promise<{ bytes: number }>

/**
 * The text of a file in blocks of whole lines. It ends before the buffer that holds a zero byte, as
 * `rg` ends it, and at an endless line: nothing comes of a binary file. Most files fit into the buffer.
 */
export async function* readBlocks(path: string, buffer: Buffer, read: ReadStart = readStart): AsyncGenerator<Block> {
  const { bytes } = await read(path, buffer)
  let block = buffer.subarray(0, bytes)
  if (!bytes || isBinary(block)) return
  // The mark is no part of the first line, nor is a second one.
  while (block.subarray(0, BYTE_ORDER_MARK.length).equals(BYTE_ORDER_MARK)) block = block.subarray(BYTE_ORDER_MARK.length)
  if (bytes < buffer.length) return yield { text: block.toString(), isLast: true }
  const file = await openRegularFile(path)
  if (!file) return
  try {
    let position = bytes
    while (block.length <= LONGEST_LINE_BYTES) {
      const end = block.lastIndexOf(LINE_FEED) + 1
      if (end) yield { text: block.toString('utf8', 0, end), isLast: false }
      const piece = await readBytes(file.handle, BUFFER_BYTES, position)
      if (piece.includes(0)) return
      position += piece.length
      block = Buffer.concat([block.subarray(end), piece])
      if (piece.length === BUFFER_BYTES) continue
      if (block.length) yield { text: block.toString(), isLast: true }
      return
    }
  } finally {
    await file.handle.close()
  }
}

/** Also all of UTF-16, which nearly always has zero bytes. */
function isBinary(start: Buffer): boolean {
  return start.includes(0) || /^(\xFF\xFE|\xFE\xFF)/.test(start.toString('latin1', 0, 2))
}
