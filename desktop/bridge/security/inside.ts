import { isAbsolute, relative } from 'node:path'

/** For real paths; a folder is inside itself. */
export function isInside(root: string, candidate: string): boolean {
  const path = relative(root, candidate)
  return path !== '..' && !path.startsWith('../') && !isAbsolute(path)
}
