import type { CheckpointInfo, CheckpointRestoreResult } from '../../../code-protocol/tools.ts'
import { fail } from '../errors.ts'
import { gitBinary } from '../git.ts'
import { logFailure } from '../util/log.ts'
import type { Workspace } from '../workspace.ts'
import { idOf, refFor, RESTORE_PREFIX, stampOf, turnRef } from './ids.ts'
import { inTurn } from './queue.ts'
import { recordFolder, recordHidden, type Recorded } from './record.ts'
import { applyChanges, findHidden, listChanges, wereAbsent, type Checkpoint } from './restore.ts'
import { ShadowRepository } from './shadow.ts'

const KEEP_TURNS = 30
const KEEP_RESTORES = 10
const MAX_CHANGED_NAMES = 200

/** Turns whose checkpoint was taken or has failed: their later calls ask git nothing. */
const handled = new Set<string>()
const MAX_HANDLED = 1000

/**
 * Records the folder before the assistant first changes it in a turn. Never fails: without a
 * checkpoint the call goes on, and a later one of the same turn would record a half-changed folder.
 */
export async function ensureTurnCheckpoint(workspace: Workspace, chatId: string, turnId: string): Promise<void> {
  const ref = turnRef(chatId, turnId)
  const key = `${workspace.id} ${ref}`
  if (handled.has(key)) return
  await inTurn(workspace.id, async () => {
    if (handled.has(key) || !await gitBinary()) return
    const shadow = await ShadowRepository.of(workspace)
    try {
      const isTaken = await shadow.exists() && (await shadow.try(['rev-parse', '-q', '--verify', ref])).code === 0
      if (!isTaken) await keep(shadow, ref, await recordFolder(shadow), { kind: 'turn', chatId, turnId })
      // Not after a failure: what was read in vain spares the next turn half of the work.
      pruneLater(workspace, shadow)
    } catch (error) {
      logFailure('[bridge] снапшот папки перед ходом не удался', workspace.id, textOf(error))
    }
    handled.add(key)
    if (handled.size > MAX_HANDLED) handled.delete(handled.values().next().value!)
  })
}

export function listCheckpoints(workspace: Workspace, chatId?: string): Promise<CheckpointInfo[]> {
  return inTurn(workspace.id, async () => {
    const shadow = await ShadowRepository.of(workspace)
    if (!await shadow.exists()) return []
    const checkpoints = (await readCheckpoints(shadow)).map(({ info }) => info)
    return checkpoints.filter((checkpoint) => chatId === undefined || checkpoint.kind === 'restore' || checkpoint.chatId === chatId)
  })
}

/** Puts the folder back; what it was until now becomes a checkpoint of its own first. */
export function restoreCheckpoint(workspace: Workspace, id: string): Promise<CheckpointRestoreResult> {
  return inTurn(workspace.id, async () => {
    const ref = refFor(id)
    const shadow = await ShadowRepository.of(workspace)
    if (!await shadow.exists()) fail('not_found', 'Для этой папки нет снапшотов')
    const target = await findCheckpoint(shadow, ref)

    const undo = await recordFolder(shadow)
    const hidden = await findHidden(shadow, undo, target)
    if (hidden.length) undo.tree = await recordHidden(shadow, hidden)
    const changes = await listChanges(shadow, undo.tree, target.commit)
    const stamp = stampOf(new Date())
    await keep(shadow, RESTORE_PREFIX + stamp, undo, { kind: 'restore', from: id, absent: await wereAbsent(shadow, changes) })

    const { changed, left } = await applyChanges(shadow, changes, undo, target)
    pruneLater(workspace, shadow)
    return {
      undoId: `restore:${stamp}`,
      changed: changed.slice(0, MAX_CHANGED_NAMES),
      changedTotal: changed.length,
      skipped: [...new Set([...target.skipped, ...left])].sort(),
    }
  })
}

async function keep(shadow: ShadowRepository, ref: string, { tree, skipped, excludes }: Recorded, facts: Record<string, unknown>): Promise<void> {
  const message = JSON.stringify({ ...facts, skipped, excludes: excludes || undefined, createdAt: new Date().toISOString() })
  const commit = (await shadow.run(['commit-tree', tree, '-F', '-'], { input: message })).trim()
  await shadow.run(['update-ref', ref, commit])
}

async function findCheckpoint(shadow: ShadowRepository, ref: string): Promise<Checkpoint> {
  const { code, stdout } = await shadow.try(['rev-parse', '-q', '--verify', `${ref}^{commit}`])
  if (code !== 0) fail('not_found', 'Снапшот не найден — возможно, он уже удалён как старый')
  const commit = stdout.trim()
  const record = parseRecord(await shadow.run(['log', '-1', '--format=%B', commit]))
  const excludes = typeof record.excludes === 'string' ? record.excludes : ''
  return { commit, skipped: texts(record.skipped), absent: texts(record.absent), excludes }
}

/** The newest first. Git's own dates have whole seconds: a turn and its undo may share one. */
async function readCheckpoints(shadow: ShadowRepository): Promise<{ ref: string; info: CheckpointInfo }[]> {
  const output = await shadow.run(['for-each-ref', '--format=%(refname)%00%(contents)%00%(creatordate:iso-strict)%00', 'refs/vesk/'])
  const fields = output.split('\0')
  const found: { ref: string; info: CheckpointInfo }[] = []
  for (let at = 0; at + 2 < fields.length; at += 3) {
    const ref = fields[at]!.trim()
    const id = idOf(ref)
    if (id) found.push({ ref, info: describe(id, parseRecord(fields[at + 1]!), fields[at + 2]!) })
  }
  const time = ({ info }: { info: CheckpointInfo }) => Date.parse(info.createdAt) || 0
  return found.sort((one, other) => time(other) - time(one))
}

function describe(id: string, record: Record<string, unknown>, date: string): CheckpointInfo {
  const text = (key: string) => typeof record[key] === 'string' ? { [key]: record[key] } : {}
  return {
    id,
    kind: id.startsWith('turn:') ? 'turn' : 'restore',
    ...text('chatId'),
    ...text('turnId'),
    createdAt: date,
    ...text('createdAt'),
    skipped: texts(record.skipped),
  }
}

function parseRecord(message: string): Record<string, unknown> {
  try {
    const record: unknown = JSON.parse(message)
    return record && typeof record === 'object' ? record as Record<string, unknown> : {}
  } catch {
    return {}
  }
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []
}

/** Behind the call that asked for it, which doesn't wait. */
function pruneLater(workspace: Workspace, shadow: ShadowRepository): void {
  inTurn(workspace.id, async () => {
    const found = await readCheckpoints(shadow)
    const old = [
      ...found.filter(({ info }) => info.kind === 'turn').slice(KEEP_TURNS),
      ...found.filter(({ info }) => info.kind === 'restore').slice(KEEP_RESTORES),
    ]
    for (const { ref } of old) await shadow.try(['update-ref', '-d', ref])
    await shadow.tidy()
  }).catch((error: unknown) => logFailure('[bridge] старые снапшоты не убрались', workspace.id, textOf(error)))
}

const textOf = (error: unknown) => error instanceof Error ? error.message : String(error)
