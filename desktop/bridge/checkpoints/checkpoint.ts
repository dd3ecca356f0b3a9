import type { CheckpointInfo } from '../../../code-protocol/tools.ts'
import { isWithin } from './folder.ts'
import { idOf } from './ids.ts'
import type { Rights } from './modes.ts'

/** What is known of a folder at one moment. */
export interface Recorded {
  /** Git's tree of the files and links. */
  tree: string
  /** These should be in it, but are too large or can't be read. */
  skipped: Set<string>
  /** The folder's rules leave these out. */
  hidden: Set<string>
  /** Below what is left out, yet known not to have been there. */
  absent: Set<string>
  /** Of the files. */
  rights: Rights
  /** The same for directories, and with them all that hold no file of the tree. */
  directories: Rights
}

export interface Checkpoint extends Recorded {
  ref: string
  /** `kind`, and what the checkpoint was taken for. */
  facts: Record<string, unknown>
  createdAt: string
}

/** Whether the tree tells all about a path: if it isn't in it, nothing was there. */
export function covers({ skipped, hidden, absent }: Recorded, path: string): boolean {
  return absent.has(path) || !(isWithin(hidden, path) || isWithin(skipped, path))
}

export function messageOf({ facts, createdAt, skipped, hidden, absent, rights, directories }: Checkpoint): string {
  const listed = ({ usual, others }: Rights) => ({ usual, others: [...others] })
  return JSON.stringify({
    ...facts, skipped: [...skipped].sort(), createdAt,
    hidden: [...hidden], absent: [...absent], rights: listed(rights), directories: listed(directories),
  })
}

/** `date` stands in for what the message doesn't say. */
export function parseCheckpoint(ref: string, tree: string, message: string, date: string): Checkpoint {
  const { skipped, createdAt, hidden, absent, rights, directories, ...facts } = parseRecord(message)
  return {
    ref,
    tree,
    facts,
    createdAt: typeof createdAt === 'string' ? createdAt : date,
    skipped: texts(skipped),
    // Without the list, nothing counts as not there.
    hidden: hidden ? texts(hidden) : new Set(['']),
    absent: texts(absent),
    rights: parseRights(rights),
    directories: parseRights(directories),
  }
}

export function describe({ ref, facts, createdAt, skipped }: Checkpoint): CheckpointInfo {
  const id = idOf(ref)!
  const text = (key: string) => typeof facts[key] === 'string' ? { [key]: facts[key] } : {}
  return { id, kind: id.startsWith('turn:') ? 'turn' : 'restore', ...text('chatId'), ...text('turnId'), createdAt, skipped: [...skipped].sort() }
}

function parseRecord(message: string): Record<string, unknown> {
  try {
    const record: unknown = JSON.parse(message)
    return record && typeof record === 'object' ? record as Record<string, unknown> : {}
  } catch {
    return {}
  }
}

function parseRights(value: unknown): Rights {
  const { usual, others } = (value ?? {}) as { usual?: number; others?: [string, number][] }
  return { usual, others: new Map(others) }
}

function texts(value: unknown): Set<string> {
  return new Set(Array.isArray(value) ? value.filter((each) => typeof each === 'string') : [])
}
