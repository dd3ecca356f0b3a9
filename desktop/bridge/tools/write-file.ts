/*
 * Writes text to a file, new or existing. An existing file is first read for its line endings and
 * state, and is refused if it changed since the chat saw it or if redaction markers would replace
 * its secrets. The checkpoint record comes before the first change on disk, and the state after
 * the write is remembered for the next one.
 */
import { dirname } from 'node:path'
import { recordBeforeWrite } from '../checkpoints/store.ts'
import { fail } from '../errors.ts'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { lstatAt } from '../files/directory.ts'
import { matchLineEndings } from '../files/edit.ts'
import { makeDirectory } from '../files/make-directory.ts'
import { fileState, openRegularFile, readBytes, stateOf } from '../files/regular.ts'
import { rememberSeen } from '../files/seen.ts'
import { resolvePath } from '../security/path-scope.ts'
import type { RunTool } from './context.ts'
import { refuseIfStale, refuseIfWrittenMeanwhile, refuseMarkers, refuseRepositoryFiles } from './overwrite.ts'
import { isExistingFile } from './target.ts'

/** Enough to learn the line endings of a file that is replaced. */
const HEAD_BYTES = 65_536

export const writeFile: RunTool<'write_file'> = async ({ path, content, createDirs }, context) => {
  const { root, limits } = context.workspace
  const target = await resolvePath(root, path)
  refuseRepositoryFiles(target)
  const bytes = Buffer.byteLength(content)
  if (bytes > limits.maxFileBytes) fail('too_large', 'Содержимое больше лимита записи', { path: target.rel, bytes, limit: limits.maxFileBytes })

  const exists = await isExistingFile(target)
  // For a new file the head is empty and the state is that of a missing path; the write still
  // compares against it, in case somebody creates the file meanwhile.
  let existing = { head: '', state: await fileState(target.abs) }
  if (exists) {
    existing = await readExisting(target.abs)
    await refuseIfStale(context, target, existing.state)
    // The head may end before a marker, so it isn't passed: `refuseMarkers` reads the file itself,
    // and only if the new content has markers.
    await refuseMarkers(content, target)
  } else if (!createDirs && !await isDirectory(dirname(target.abs))) {
    fail('not_found', 'Директория не существует', { path: target.rel })
  }

  await recordBeforeWrite(context.workspace, target.rel)
  context.signal.throwIfAborted()
  if (createDirs) await makeDirectory(dirname(target.abs))
  // These converted bytes, not the content as sent, are what is written and remembered.
  const converted = Buffer.from(matchLineEndings(existing.head, content))
  const written = await writeFileAtomic(target.abs, converted, existing.state).catch((error) => refuseIfWrittenMeanwhile(error, target))
  await rememberSeen(context, target.abs, written.state, converted)
  return { bytesWritten: written.bytes, created: !exists }
}

async function readExisting(path: string): Promise<{ head: string; state: string }> {
  const file = await openRegularFile(path)
  if (!file) return fail('invalid_params', 'Путь не является файлом')
  try {
    // The cut may split a character, which does no harm as only line endings are taken from it.
    return { head: (await readBytes(file.handle, HEAD_BYTES)).toString('utf8'), state: stateOf(file.stats) }
  } finally {
    await file.handle.close()
  }
}

function isDirectory(path: string): Promise<boolean> {
  return lstatAt(path).then((stats) => stats.isDirectory(), () => false)
}
