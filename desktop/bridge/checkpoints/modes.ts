import type { BigIntStats } from 'node:fs'

/** Of a file's mode git keeps only whether it may run. Most rights are the same: only the others have an entry. */
export interface Rights { usual?: number; others: Map<string, number> }

const RIGHTS = 0o7777
const TYPE = 0o170000
const FILE = 0o100000
const LINK = 0o120000

/** Links have no rights of their own. */
export function modeOf(stats: BigIntStats): number {
  return stats.isSymbolicLink() ? LINK : Number(stats.mode)
}

export function isLink(mode: number): boolean {
  return (mode & TYPE) === LINK
}

export function rightsIn(mode: number): number {
  return mode & RIGHTS
}

export function describeRights(modes: [string, number][]): Rights {
  const counts = new Map<number, number>()
  for (const [, mode] of modes) counts.set(rightsIn(mode), (counts.get(rightsIn(mode)) ?? 0) + 1)
  const [usual] = [...counts].sort(([, one], [, other]) => other - one)[0] ?? []
  const others = modes.filter(([, mode]) => rightsIn(mode) !== usual)
  return { usual, others: new Map(others.map(([path, mode]) => [path, rightsIn(mode)])) }
}

export function rightsOf({ usual, others }: Rights, path: string): number | undefined {
  return others.get(path) ?? usual
}

/** What git keeps of a mode, made whole. */
export function withRights(rights: Rights, path: string, gitMode: number): number {
  return isLink(gitMode) ? gitMode : FILE | (rightsOf(rights, path) ?? rightsIn(gitMode))
}
