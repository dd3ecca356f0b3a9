/*
 * Writes bytes that came with the call, in `context.input`, to a path in the workspace. All
 * refusals come first, then the checkpoint record, then the directories and the file; the new
 * state is remembered last, so that the next write by this chat isn't taken for stale.
 */
import { dirname } from 'node:path'
import { recordBeforeWrite } from '../checkpoints/store.ts'
import { fail } from '../errors.ts'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { sha256 as digest } from '../files/digest.ts'
import { makeDirectory } from '../files/make-directory.ts'
import { fileState } from '../files/regular.ts'
import { rememberSeen } from '../files/seen.ts'
import { resolvePath } from '../security/path-scope.ts'
import type { RunTool } from './context.ts'
import { refuseIfStale, refuseIfWrittenMeanwhile, refuseRepositoryFiles } from './overwrite.ts'
import { isExistingFile } from './target.ts'

export const saveToFolder: RunTool<'save_to_folder'> = async ({ path, overwrite, size, sha256 }, context) => {
  const { input, signal, workspace } = context
  if (!input) return fail('internal', 'Бридж не передал содержимое файла')
  // The digest is computed only when the size already agrees.
  if (input.length !== size || await digest(input) !== sha256) {
    fail('internal', 'Файл повредился при передаче: размер или контрольная сумма не совпали')
  }
  const target = await resolvePath(workspace.root, path)
  if (!target.rel) fail('invalid_params', 'Нужен путь к файлу, а не корень папки', { path })
  refuseRepositoryFiles(target)
  const exists = await isExistingFile(target, 'По этому пути лежит папка')
  if (exists && !overwrite) {
    fail('invalid_params', 'Файл уже существует. Передайте overwrite: true, чтобы заменить его, или выберите другое имя', { path: target.rel, exists: true })
  }
  // Taken before the stale check and passed on to the write, so a change between the two is
  // noticed there and refused as well.
  const state = await fileState(target.abs)
  if (exists) await refuseIfStale(context, target, state)

  await recordBeforeWrite(workspace, target.rel)
  // The last point at which a cancelled call leaves the target and its directories untouched.
  if (signal.aborted) fail('cancelled', 'Вызов отменён')
  await makeDirectory(dirname(target.abs))
  const written = await writeFileAtomic(target.abs, input, state).catch((error) => refuseIfWrittenMeanwhile(error, target))
  await rememberSeen(context, target.abs, written.state, input)
  return { path: target.rel, bytesWritten: written.bytes, created: !exists }
}
