/*
 * Reads one whole file for import and hands its bytes on through `context.blob`, while the
 * returned result only describes them.
 */
import { posix } from 'node:path'
import { DEFAULT_LIMITS } from '../../../code-protocol/limits.ts'
import { fail } from '../errors.ts'
import { sha256 } from '../files/digest.ts'
import { mimeByName } from '../files/mime.ts'
import type { RunTool } from './context.ts'
import { openTarget } from './target.ts'

export const importFile: RunTool<'import_file'> = async ({ path }, context) => {
  // The protocol's fixed limit, not one of the workspace's own.
  const limit = DEFAULT_LIMITS.maxImportBytes
  const { handle, stats, rel } = await openTarget(path, context, 'Путь не является файлом')
  const checkSize = (bytes: number) => {
    if (bytes > limit) fail('too_large', 'Файл больше лимита импорта', { path: rel, bytes, limit })
  }
  let content: Buffer
  try {
    // Checked by the size known from opening, so that a file too large is never read into memory.
    checkSize(Number(stats.size))
    content = await handle.readFile({ signal: context.signal })
    // It may have grown meanwhile.
    checkSize(content.length)
  } finally {
    await handle.close()
  }
  context.blob = content
  const name = posix.basename(rel)
  return { path: rel, name, size: content.length, sha256: await sha256(content), mime: mimeByName(name) }
}
