import { realpathSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { ownFolders } from '../paths.ts'
import { isInside } from './inside.ts'

const known = new Map<string, string[]>()

/**
 * The app's own folders inside a connected one, relative to it: somebody may connect the whole home
 * folder, and with it this computer's credentials, the assistant's browser and the checkpoints.
 */
export function ownDataIn(root: string): string[] {
  const folders = ownFolders()
  const key = [root, ...folders].join('\0')
  const found = known.get(key) ?? folders.map(realPath).filter((folder) => folder !== root && isInside(root, folder)).map((folder) => relative(root, folder))
  known.set(key, found)
  return found
}

export function isOwnData(root: string, rel: string): boolean {
  return ownDataIn(root).some((own) => rel === own || rel.startsWith(`${own}/`))
}

/** The folder may not be there yet; the one that holds it is. */
function realPath(folder: string): string {
  try {
    return join(realpathSync(dirname(folder)), basename(folder))
  } catch {
    return folder
  }
}
