/*
 * Replaces a fragment of a UTF-8 text file and answers with the number of replacements and a diff.
 * Each attempt reads the text together with the file's state, works out the edit in memory and
 * hands that state to the atomic write, so a file that changed in between is read and matched
 * again. An edit that does not fit is refused before anything is recorded or written.
 */
import { isUtf8 } from 'node:buffer'
import { recordBeforeWrite } from '../checkpoints/store.ts'
import { fail } from '../errors.ts'
import { FileChangedError, writeFileAtomic } from '../files/atomic-write.ts'
import { applyEdit } from '../files/edit.ts'
import { stateOf, type FileState } from '../files/regular.ts'
import { rememberSeen } from '../files/seen.ts'
import { unifiedDiff } from '../files/unified-diff.ts'
import type { ResolvedPath } from '../security/path-scope.ts'
import type { RunTool, ToolContext } from './context.ts'
import { refuseIfWrittenMeanwhile, refuseMarkers, refuseRepositoryFiles } from './overwrite.ts'
import { startOf } from './read-file.ts'
import { HARD_READ_FACTOR, openTarget } from './target.ts'

/** So often an edit starts again because somebody wrote the file at the same moment. */
const ATTEMPTS = 5

export const editFile: RunTool<'edit_file'> = async ({ path, oldString, newString, replaceAll }, context) => {
  for (let attempt = 1; ; attempt++) {
    const file = await readText(path, context)
    refuseRepositoryFiles(file)
    const edit = applyEdit(file.text, oldString, newString, replaceAll)
    if (!edit.ok && edit.error === 'no_match') fail('no_match', 'Фрагмент oldString не найден в файле', { path: file.rel })
    if (!edit.ok && edit.error === 'too_large') fail('too_large', 'После такой правки файл стал бы слишком велик', { path: file.rel })
    if (!edit.ok) {
      const { occurrences } = edit
      return fail('ambiguous_match', `Фрагмент oldString встречается ${occurrences} раз(а); уточните контекст или задайте replaceAll`, { path: file.rel, occurrences })
    }
    await refuseMarkers(edit.updated, file, file.text)
    await recordBeforeWrite(context.workspace, file.rel)
    // The last look at cancellation before the file is replaced.
    context.signal.throwIfAborted()
    try {
      const updated = Buffer.from(edit.updated)
      const { state } = await writeFileAtomic(file.abs, updated, file.state)
      // The chat now counts as knowing this content, so its next `write_file` is not refused as
      // overwriting somebody's change.
      await rememberSeen(context, file.abs, state, updated)
    } catch (error) {
      // After a change during attempts 1 to 4 the new text is read and matched afresh; on the
      // fifth the error goes to `refuseIfWrittenMeanwhile`.
      if (error instanceof FileChangedError && attempt < ATTEMPTS) continue
      refuseIfWrittenMeanwhile(error, file)
    }
    return { replacements: edit.replacements, diff: shortened(unifiedDiff(file.text, edit.updated, file.rel), context) }
  }
}

async function readText(path: string, context: ToolContext): Promise<ResolvedPath & { text: string; state: FileState }> {
  const { handle, stats, ...target } = await openTarget(path, context)
  try {
    const bytes = Number(stats.size)
    // Judged by size ahead of reading, so that a huge file is not loaded first.
    if (bytes > HARD_READ_FACTOR * context.workspace.limits.maxFileBytes) fail('too_large', 'Файл слишком велик для редактирования', { path: target.rel, bytes })
    const content = await handle.readFile()
    // Decoding would turn invalid bytes into U+FFFD, and writing the text back would lose them.
    if (!isUtf8(content)) fail('invalid_params', 'Файл не в кодировке UTF-8: правка испортила бы его', { path: target.rel })
    return { ...target, text: content.toString('utf8'), state: stateOf(stats) }
  } finally {
    await handle.close()
  }
}

/** An edit that is done must not fail because its description outgrows a frame. */
function shortened(diff: string, { workspace }: ToolContext): string {
  const { maxFileBytes } = workspace.limits
  return Buffer.byteLength(diff) <= maxFileBytes ? diff : `${startOf(diff, maxFileBytes)}\n…`
}
