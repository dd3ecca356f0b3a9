import { messageOf, parseCheckpoint, type Checkpoint } from './checkpoint.ts'
import { idOf, PAST_PREFIX, stampOf } from './ids.ts'
import type { ShadowRepository } from './shadow.ts'
import { forgetWritten } from './written.ts'

const KEEP_TURNS = 30
const KEEP_RESTORES = 10

/** With what lies between them: one old undo must not keep every later state of the folder for good. */
const KEEP_IN_ALL = 100

/** The oldest first, with those that are no longer offered. */
export async function readCheckpoints(shadow: ShadowRepository): Promise<Checkpoint[]> {
  if (!await shadow.exists()) return []
  const output = await shadow.run(['for-each-ref', '--format=%(refname)%00%(tree)%00%(contents)%00%(creatordate:iso-strict)%00', 'refs/vesk/'])
  const fields = output.split('\0')
  const found: Checkpoint[] = []
  for (let at = 0; at + 3 < fields.length; at += 4) {
    const ref = fields[at]!.trim()
    if (idOf(ref) || ref.startsWith(PAST_PREFIX)) found.push(parseCheckpoint(ref, fields[at + 1]!, fields[at + 2]!, fields[at + 3]!))
  }
  // Git's own dates have whole seconds: a turn and its undo may share one.
  const time = ({ createdAt }: Checkpoint) => Date.parse(createdAt) || 0
  return found.sort((one, other) => time(one) - time(other))
}

/** `changes` are commands that go on from its tree. */
export async function saveCheckpoint(shadow: ShadowRepository, checkpoint: Checkpoint, changes: Buffer[] = []): Promise<void> {
  checkpoint.tree = await shadow.commit(checkpoint.ref, messageOf(checkpoint), checkpoint.tree, changes)
}

/** Offers only the newest. What lies between them is kept: an older one may have to go on from what it knows. */
export async function prune(shadow: ShadowRepository): Promise<void> {
  const found = await readCheckpoints(shadow)
  const ofKind = (kind: string) => found.slice(-KEEP_IN_ALL).filter(({ ref }) => idOf(ref)?.startsWith(kind))
  const offered = new Set([...ofKind('turn:').slice(-KEEP_TURNS), ...ofKind('restore:').slice(-KEEP_RESTORES)])
  const oldest = found.findIndex((checkpoint) => offered.has(checkpoint))
  const commands: string[] = []
  for (const [index, checkpoint] of found.entries()) {
    if (offered.has(checkpoint) || (index > oldest && !idOf(checkpoint.ref))) continue
    if (index > oldest) commands.push(`create ${PAST_PREFIX}${stampOf(checkpoint.createdAt)} ${checkpoint.ref}\n`)
    else await forgetWritten(shadow, checkpoint)
    commands.push(`delete ${checkpoint.ref}\n`)
  }
  if (commands.length) await shadow.run(['update-ref', '--stdin'], { input: commands.join('') })
}
