import { dirname, join } from 'node:path'
import { inDirectory, onEntry } from '../files/directory.ts'
import { makeDirectory } from '../files/make-directory.ts'
import type { Recorded } from './checkpoint.ts'
import { rightsIn, rightsOf } from './modes.ts'
import type { ShadowRepository } from './shadow.ts'

/** Those of a checkpoint, with their rights as far as it knows them. */
export async function listDirectories(shadow: ShadowRepository, { tree, directories }: Recorded): Promise<Map<string, number | undefined>> {
  const paths = new Set(await shadow.paths(['ls-tree', '-r', '-d', '-z', '--name-only', tree]))
  for (const path of directories.others.keys()) {
    for (let at = path; at !== '.'; at = dirname(at)) paths.add(at)
  }
  return new Map([...paths].map((path) => [path, rightsOf(directories, path)]))
}

/** A directory that a checkpoint doesn't cover: the next record that came by tells. */
export function wasThere(later: Recorded[], path: string): boolean {
  const knowing = later.find(({ absent, directories }) => absent.has(path) || directories.others.has(path))
  return !knowing || knowing.directories.others.has(path)
}

/** What a removed file leaves empty, as far as it isn't wanted. */
export async function removeEmpty(root: string, directory: string, isWanted: (path: string) => boolean): Promise<void> {
  for (let path = directory; path !== '.' && !isWanted(path); path = dirname(path)) {
    const isRemoved = await onEntry(join(root, path), ({ rmdir }, entry) => rmdir(entry)).then(() => true, () => false)
    if (!isRemoved) return
  }
}

/** Makes what is missing and gives all their rights. `present` are the modes of those that were there before. */
export async function restoreDirectories(root: string, wanted: Map<string, number | undefined>, present: Map<string, number>): Promise<void> {
  const due = [...wanted].filter(([path, rights]) => !present.has(path) || (rights !== undefined && rightsIn(present.get(path)!) !== rights))
  const own: [string, number | undefined][] = []
  for (const [path, rights] of due) {
    const abs = join(root, path)
    const isMade = await makeDirectory(abs).then(() => true, () => false)
    if (isMade) own.push([abs, rights])
  }
  // The deepest first: a directory may forbid what is done below it.
  for (const [abs, rights] of own.sort().reverse()) {
    if (rights !== undefined) await inDirectory(abs, ({ chmod }, here) => chmod(here, rights)).catch(() => {})
  }
}
