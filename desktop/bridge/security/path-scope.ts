import { realpath } from 'node:fs/promises'
import { dirname, join, posix, relative } from 'node:path'
import { fail } from '../errors.ts'
import { hasCode } from '../files/regular.ts'
import { isDeniedPath } from './deny-list.ts'
import { isInside } from './inside.ts'
import { isOwnData } from './own-data.ts'

export interface ResolvedPath {
  /** The real path: every link of its existing part followed. */
  abs: string
  /** From the folder's root; '' for the root itself. */
  rel: string
  exists: boolean
}

const OUTSIDE = 'Путь выходит за пределы папки'
const DENIED = 'Путь в запрещённом списке (секреты, ключи, учётные данные)'

/**
 * What a path from the service may reach: it stays inside the folder, also after links, and names no
 * secret file. `root` is the folder's real path.
 */
export async function resolvePath(root: string, raw?: string): Promise<ResolvedPath> {
  const requested = raw === undefined ? '' : assertRelative(raw)
  const deny = (message: string) => fail('path_denied', message, { path: requested })
  if (isDeniedPath(requested)) deny(DENIED)
  const joined = join(root, requested)
  if (!isInside(root, joined)) deny(OUTSIDE)
  const { real, exists } = await realpathAllowingMissing(joined)
  if (!isInside(root, real)) deny(`${OUTSIDE} (симлинк наружу)`)
  const rel = relative(root, real)
  if (isDeniedPath(rel) || isOwnData(root, rel)) deny(DENIED)
  return { abs: real, rel, exists }
}

export function assertRelative(raw: string): string {
  const deny = (message: string) => fail('path_denied', message, { path: raw })
  if (raw.includes('\0')) deny('Недопустимый символ в пути')
  const path = raw.replaceAll('\\', '/')
  if (/^(\/|[a-z]:\/)/i.test(path)) deny('Абсолютные пути запрещены')
  if (path.startsWith('~')) deny('Пути относительно домашней директории запрещены')
  const normal = posix.normalize(path).replace(/\/+$/, '')
  if (normal === '..' || normal.startsWith('../')) deny(OUTSIDE)
  return normal === '.' ? '' : normal
}

export async function realpathAllowingMissing(abs: string): Promise<{ real: string; exists: boolean }> {
  const missing: string[] = []
  for (let path = abs; ; path = dirname(path)) {
    try {
      return { real: join(await realpath(path), ...missing), exists: missing.length === 0 }
    } catch (error) {
      if (!hasCode(error, 'ENOENT', 'ENOTDIR')) throw error
    }
    if (path === dirname(path)) return { real: abs, exists: false }
    missing.unshift(relative(dirname(path), path))
  }
}
