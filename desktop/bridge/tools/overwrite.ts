import { MARKER } from '../../../code-protocol/redaction.ts'
import { fail } from '../errors.ts'
import { FileChangedError } from '../files/atomic-write.ts'
import { readRegularFile, type FileState } from '../files/regular.ts'
import { hasChangedSinceSeen } from '../files/seen.ts'
import type { ResolvedPath } from '../security/path-scope.ts'
import type { ToolContext } from './context.ts'

/** These files decide which programs the user's git starts, and no checkpoint holds them. */
export function refuseRepositoryFiles({ rel }: ResolvedPath): void {
  if (/(^|\/)\.git(\/|$)/i.test(rel)) fail('path_denied', 'Служебные файлы git нельзя менять напрямую: откат их не вернёт', { path: rel })
}

/** What somebody wrote after the chat had read the file would be lost without a word. */
export async function refuseIfStale(context: ToolContext, { abs, rel }: ResolvedPath, state: FileState): Promise<void> {
  if (await hasChangedSinceSeen(context, abs, state)) refuseChanged(rel)
}

export function refuseIfWrittenMeanwhile(error: unknown, { rel }: ResolvedPath): never {
  if (error instanceof FileChangedError) refuseChanged(rel)
  throw error
}

/** The model sees a marker where the file has a secret: written back, it would replace the secret. */
export async function refuseMarkers(content: string, { abs, rel }: ResolvedPath, existing?: string): Promise<void> {
  const markers = content.match(MARKER)
  if (!markers) return
  const before = existing ?? (await readRegularFile(abs))?.toString('utf8') ?? ''
  if (markers.length <= (before.match(MARKER)?.length ?? 0)) return
  fail('invalid_params', `Метка ${markers[0]} заменила бы в файле настоящее значение, скрытое от вас. Меняйте файл через edit_file, не затрагивая это место`, { path: rel })
}

function refuseChanged(path: string): never {
  fail('invalid_params', 'Файл изменился после того, как вы его прочитали. Прочитайте его снова и повторите запись', { path, changed: true })
}
