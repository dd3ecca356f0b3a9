import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CheckpointInfo, CheckpointRestoreResult } from '../../../code-protocol/tools.ts'
import { fail } from '../errors.ts'
import { gitBinary } from '../git.ts'
import { atOnce } from '../util/at-once.ts'
import { logFailure } from '../util/log.ts'
import type { Workspace } from '../workspace.ts'
import { describe, knowsAbsence, messageOf, parseCheckpoint, type Checkpoint, type Recorded } from './checkpoint.ts'
import { idOf, PAST_PREFIX, refFor, RESTORE_PREFIX, stampOf, turnRef } from './ids.ts'
import { isDue, modeIn, planRestore, type Change } from './plan.ts'
import { inTurn } from './queue.ts'
import { addToRecord, recordFolder } from './record.ts'
import { applyChanges } from './restore.ts'
import { ShadowRepository } from './shadow.ts'
import { forgetWritten, noteWritten, readWritten } from './written.ts'

const KEEP_TURNS = 30
const KEEP_RESTORES = 10
const MAX_CHANGED_NAMES = 200

/** Turns whose checkpoint was taken or has failed: their later calls ask git nothing. */
const handled = new Set<string>()
const MAX_HANDLED = 1000

/** The last checkpoint of each folder, once one was taken or asked for. */
const newest = new Map<string, Checkpoint>()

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
      if (!isTaken) await keep(workspace, shadow, { ref, facts: { kind: 'turn', chatId, turnId }, createdAt: await nextMoment(workspace, shadow), ...(await recordFolder(shadow)).record })
      // Not after a failure: what was read in vain spares the next turn half of the work.
      pruneLater(workspace, shadow)
    } catch (error) {
      logFailure('[bridge] снапшот папки перед ходом не удался', workspace.id, textOf(error))
    }
    handled.add(key)
    if (handled.size > MAX_HANDLED) handled.delete(handled.values().next().value!)
  })
}

/**
 * What a tool is about to write comes back with the turn, also where the folder's rules hide it or the
 * checkpoint had no room for it. Never fails, as little as the checkpoint does.
 */
export async function recordBeforeWrite(workspace: Workspace, path: string): Promise<void> {
  try {
    const shadow = await ShadowRepository.of(workspace)
    const known = newest.get(workspace.id)
    if (known && knowsAbsence(known, path)) return await noteWritten(shadow, known, [path])
    await inTurn(workspace.id, async () => {
      const checkpoint = await findNewest(workspace, shadow)
      if (!checkpoint || (await readWritten(shadow, [checkpoint])).has(path)) return
      const isHeld = (await shadow.paths(['ls-tree', '-z', '--name-only', checkpoint.tree, path])).length > 0
      if (!isHeld) {
        await addToRecord(shadow, checkpoint, [path])
        await save(shadow, checkpoint)
      }
      await noteWritten(shadow, checkpoint, [path])
    })
  } catch (error) {
    logFailure('[bridge] файл перед записью не сохранён в снапшоте', workspace.id, textOf(error))
  }
}

export function listCheckpoints(workspace: Workspace, chatId?: string): Promise<CheckpointInfo[]> {
  return inTurn(workspace.id, async () => {
    const shadow = await ShadowRepository.of(workspace)
    const checkpoints = (await readCheckpoints(shadow)).filter(({ ref }) => idOf(ref)).map(describe).reverse()
    return checkpoints.filter((checkpoint) => chatId === undefined || checkpoint.kind === 'restore' || checkpoint.chatId === chatId)
  })
}

/** Puts the folder back; what it was until now becomes a checkpoint of its own first. */
export function restoreCheckpoint(workspace: Workspace, id: string): Promise<CheckpointRestoreResult> {
  return inTurn(workspace.id, async () => {
    const ref = refFor(id)
    const shadow = await ShadowRepository.of(workspace)
    if (!await shadow.exists()) fail('not_found', 'Для этой папки нет снапшотов')
    const known = await readCheckpoints(shadow)
    const target = known.find((checkpoint) => checkpoint.ref === ref) ?? fail('not_found', 'Снапшот не найден — возможно, он уже удалён как старый')
    const since = known.slice(known.indexOf(target))

    const { record, files } = await recordFolder(shadow)
    const plan = await planRestore(shadow, target, since.slice(1), await readWritten(shadow, since), record, files)
    await recordHidden(shadow, record, plan.changes)
    const changes = plan.changes.filter(isDue)
    const createdAt = await nextMoment(workspace, shadow)
    const undo = { ref: RESTORE_PREFIX + stampOf(createdAt), facts: { kind: 'restore', from: id }, createdAt, ...record }
    await keep(workspace, shadow, undo)
    await noteWritten(shadow, undo, changes.map(({ path }) => path))

    const { changed, left } = await applyChanges(shadow, changes, target, record)
    pruneLater(workspace, shadow)
    return {
      undoId: idOf(undo.ref)!,
      changed: changed.slice(0, MAX_CHANGED_NAMES),
      changedTotal: changed.length,
      skipped: [...target.skipped.difference(new Set(changed)).union(new Set([...plan.unknown, ...left]))].sort(),
    }
  })
}

/** Files that are about to be replaced belong in the undo checkpoint although the folder's rules hide them now. */
async function recordHidden(shadow: ShadowRepository, undo: Recorded, changes: Change[]): Promise<void> {
  const missing: Change[] = []
  await atOnce(64, changes.filter(({ now }) => !now), async (change) => {
    const isThere = await lstat(join(shadow.root, change.path)).then(() => true, () => false)
    if (isThere || !knowsAbsence(undo, change.path)) missing.push(change)
  })
  if (!missing.length) return
  await addToRecord(shadow, undo, missing.map(({ path }) => path))
  const entries = await shadow.entries(undo.tree)
  for (const change of missing) {
    const now = entries.get(change.path)
    if (now) change.now = { ...now, mode: modeIn(undo, change.path, now.mode) }
  }
}

async function keep(workspace: Workspace, shadow: ShadowRepository, checkpoint: Checkpoint): Promise<void> {
  await save(shadow, checkpoint)
  newest.set(workspace.id, checkpoint)
}

async function save(shadow: ShadowRepository, checkpoint: Checkpoint): Promise<void> {
  await shadow.commit(checkpoint.ref, messageOf(checkpoint), checkpoint.tree)
}

async function findNewest(workspace: Workspace, shadow: ShadowRepository): Promise<Checkpoint | undefined> {
  const found = newest.get(workspace.id) ?? (await readCheckpoints(shadow)).at(-1)
  if (found) newest.set(workspace.id, found)
  return found
}

/** Later than every checkpoint, also when the clock was set back: their order tells what came since. */
async function nextMoment(workspace: Workspace, shadow: ShadowRepository): Promise<string> {
  const last = await findNewest(workspace, shadow)
  return new Date(Math.max(Date.now(), last ? Date.parse(last.createdAt) + 1 : 0)).toISOString()
}

/** The oldest first, with those that are no longer offered. */
async function readCheckpoints(shadow: ShadowRepository): Promise<Checkpoint[]> {
  if (!await shadow.exists()) return []
  const output = await shadow.run(['for-each-ref', '--format=%(refname)%00%(tree)%00%(contents)%00%(creatordate:iso-strict)%00', 'refs/vesk/'])
  const fields = output.split('\0')
  const found: Checkpoint[] = []
  for (let at = 0; at + 3 < fields.length; at += 4) {
    const [ref, tree, message, date] = fields.slice(at, at + 4) as [string, string, string, string]
    if (idOf(ref.trim()) || ref.trim().startsWith(PAST_PREFIX)) found.push(parseCheckpoint(ref.trim(), tree, message, date))
  }
  const time = ({ createdAt }: Checkpoint) => Date.parse(createdAt) || 0
  return found.sort((one, other) => time(one) - time(other))
}

/** Behind the call that asked for it, which doesn't wait. */
function pruneLater(workspace: Workspace, shadow: ShadowRepository): void {
  inTurn(workspace.id, async () => {
    const found = await readCheckpoints(shadow)
    const [turns, restores] = ['turn:', 'restore:'].map((kind) => found.filter(({ ref }) => idOf(ref)?.startsWith(kind)))
    const offered = new Set([...turns!.slice(-KEEP_TURNS), ...restores!.slice(-KEEP_RESTORES)])
    const start = found.findIndex((checkpoint) => offered.has(checkpoint))
    const commands: string[] = []
    for (const [index, checkpoint] of found.entries()) {
      if (offered.has(checkpoint)) continue
      const past = PAST_PREFIX + stampOf(checkpoint.createdAt)
      if (checkpoint.ref === past && index > start) continue
      if (index > start) commands.push(`update ${past} ${checkpoint.ref}\n`)
      else await forgetWritten(shadow, checkpoint)
      commands.push(`delete ${checkpoint.ref}\n`)
    }
    if (commands.length) await shadow.run(['update-ref', '--stdin'], { input: commands.join('') })
    await shadow.tidy()
  }).catch((error: unknown) => logFailure('[bridge] старые снапшоты не убрались', workspace.id, textOf(error)))
}

const textOf = (error: unknown) => error instanceof Error ? error.message : String(error)
