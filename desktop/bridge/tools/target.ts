import { fail } from '../errors.ts'
import { lstatAt } from '../files/directory.ts'
import { openRegularFile, type OpenFile } from '../files/regular.ts'
import { resolvePath, type ResolvedPath } from '../security/path-scope.ts'
import type { ToolContext } from './context.ts'

/** `read_file` and `edit_file` take no file beyond so many times `maxFileBytes`. */
export const HARD_READ_FACTOR = 8

/** The file that a call names, opened; whoever asks closes it. */
export async function openTarget(path: string, { workspace }: ToolContext, directoryMessage?: string): Promise<ResolvedPath & OpenFile> {
  const target = await resolvePath(workspace.root, path)
  if (!target.exists) fail('not_found', 'Файл не найден', { path })
  const file = await openRegularFile(target.abs)
  if (file) return { ...target, ...file }
  return refuse(target, directoryMessage)
}

/** A path that is to be written may be missing, but nothing other than a file may be there. */
export async function isExistingFile(target: ResolvedPath, directoryMessage?: string): Promise<boolean> {
  if (!target.exists) return false
  return (await lstatAt(target.abs)).isFile() || refuse(target, directoryMessage)
}

async function refuse({ abs, rel }: ResolvedPath, directoryMessage = 'Путь является директорией'): Promise<never> {
  const isDirectory = await lstatAt(abs).then((stats) => stats.isDirectory(), () => false)
  return fail('invalid_params', isDirectory ? directoryMessage : 'Путь не является файлом', { path: rel })
}
