import { covers, type Checkpoint, type Recorded } from './checkpoint.ts'
import { withRights } from './modes.ts'
import type { RecordedNow } from './record.ts'
import type { Entry, ShadowRepository } from './shadow.ts'
import type { StatIndex } from './stat-index.ts'

/** One path that differs between now and the checkpoint. */
export interface Change {
  path: string
  /** Absent: nothing is there. */
  now?: Entry
  wanted?: Entry
}

/**
 * What has to change for the folder to be as it was at the checkpoint. Of files that it doesn't cover, only
 * those are taken back that the assistant has written since, to what the next record that covers them says.
 * `unknown` are those that none does.
 */
export async function planRestore(
  shadow: ShadowRepository, target: Checkpoint, later: Recorded[], written: Set<string>, { record, files }: RecordedNow,
): Promise<{ changes: Change[]; unknown: string[] }> {
  const differing = await listChanges(shadow, record.tree, target.tree)
  const changes = listOtherRights(target, files, differing)
  let open: Change[] = []
  for (const path of new Set([...differing.keys(), ...written])) {
    const change = differing.get(path) ?? { path }
    if (!differing.has(path) && files.has(path)) continue
    if (change.wanted || covers(target, path)) changes.push(withModes(change, files, target))
    else if (written.has(path)) open.push(change)
  }
  for (const next of later) {
    if (!open.length) break
    const entries = await shadow.entries(next.tree)
    const isKnown = ({ path }: Change) => entries.has(path) || covers(next, path)
    changes.push(...open.filter(isKnown).map((change) => withModes({ ...change, wanted: entries.get(change.path) }, files, next)))
    open = open.filter((change) => !isKnown(change))
  }
  return { changes, unknown: open.map(({ path }) => path) }
}

/** Files with the same content, and only other rights. */
function listOtherRights(target: Recorded, files: StatIndex, differing: Map<string, Change>): Change[] {
  const changes: Change[] = []
  for (const path of files.paths) {
    const mode = files.modeOf(path)
    const wanted = withRights(target.rights, path, mode)
    if (wanted !== mode && !differing.has(path)) changes.push({ path, now: { mode, blob: '' }, wanted: { mode: wanted, blob: '' } })
  }
  return changes
}

/** By path, as git tells them apart. */
async function listChanges(shadow: ShadowRepository, from: string, to: string): Promise<Map<string, Change>> {
  const fields = await shadow.paths(['diff-tree', '-r', '-z', '--no-renames', from, to])
  const changes = new Map<string, Change>()
  for (let at = 0; at + 1 < fields.length; at += 2) {
    const [oldMode = '', newMode = '', oldBlob = '', newBlob = ''] = fields[at]!.slice(1).split(' ')
    const entry = (mode: string, blob: string) => Number(mode) ? { mode: parseInt(mode, 8), blob } : undefined
    changes.set(fields[at + 1]!, { path: fields[at + 1]!, now: entry(oldMode, oldBlob), wanted: entry(newMode, newBlob) })
  }
  return changes
}

/** With the rights that git doesn't keep. */
function withModes({ path, now, wanted }: Change, files: StatIndex, record: Recorded): Change {
  return {
    path,
    now: now && { ...now, mode: files.modeOf(path) },
    wanted: wanted && { ...wanted, mode: withRights(record.rights, path, wanted.mode) },
  }
}

/** False when nothing is left to do, as for a hidden file that is as it was. */
export function isDue({ now, wanted }: Change): boolean {
  return now?.blob !== wanted?.blob || now?.mode !== wanted?.mode
}
