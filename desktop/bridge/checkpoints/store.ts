/**
 * Undo, as the tools use it. `record.ts` finds out what a folder holds, `plan.ts` what a restore has to
 * change, `restore.ts` changes it; `history.ts` keeps the checkpoints in the folder's shadow repository.
 */
import { join } from 'node:path'
import type { CheckpointInfo, CheckpointRestoreResult } from '../../../code-protocol/tools.ts'
import { fail } from '../errors.ts'
import { lstatAt } from '../files/directory.ts'
import { gitBinary } from '../git.ts'
import { atOnce } from '../util/at-once.ts'
import { logFailure } from '../util/log.ts'
import type { Workspace } from '../workspace.ts'
import { describe, covers, type Checkpoint } from './checkpoint.ts'
import { completeEarlier, isEarlier } from './earlier.ts'
import { prune, readCheckpoints, saveCheckpoint } from './history.ts'
import { idOf, refFor, RESTORE_PREFIX, stampOf, turnRef } from './ids.ts'
import { isDue, planRestore, type Change } from './plan.ts'
import { inTurn } from './queue.ts'
import { learn, recordFolder } from './record.ts'
import { applyChanges } from './restore.ts'
import { ShadowRepository } from './shadow.ts'
import { noteWritten, readWritten } from './written.ts'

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
      if (!isTaken) {
        const { record } = await recordFolder(shadow)
        await keep(workspace, shadow, { ref, facts: { kind: 'turn', chatId, turnId }, createdAt: await nextMoment(workspace, shadow), ...record })
      }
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
    if (known && covers(known, path)) return await noteWritten(shadow, known, [path])
    await inTurn(workspace.id, async () => {
      const checkpoint = await findNewest(workspace, shadow)
      if (!checkpoint || (await readWritten(shadow, [checkpoint])).has(path)) return
      try {
        const isHeld = (await shadow.entries(checkpoint.tree)).has(path)
        if (!isHeld) await saveCheckpoint(shadow, checkpoint, (await learn(shadow, checkpoint, [path])).commands)
      } finally {
        // Also after a failure: a restore names the file, and the next write doesn't record this one as the user's.
        await noteWritten(shadow, checkpoint, [path])
      }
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

    const now = await recordFolder(shadow)
    if (isEarlier(target)) await completeEarlier(shadow, target, now)
    const plan = await planRestore(shadow, target, since.slice(1), await readWritten(shadow, since), now)
    const createdAt = await nextMoment(workspace, shadow)
    const undo = { ref: RESTORE_PREFIX + stampOf(createdAt), facts: { kind: 'restore', from: id }, createdAt, ...now.record }
    await keep(workspace, shadow, undo, await findHidden(shadow, undo, plan.changes))
    // What the undo checkpoint can't hold stays as it is.
    const kept = plan.changes.map(({ path }) => path).filter((path) => undo.skipped.has(path))
    const changes = plan.changes.filter((change) => isDue(change) && !undo.skipped.has(change.path))
    await noteWritten(shadow, undo, changes.map(({ path }) => path))

    const { changed, left } = await applyChanges(shadow, changes, target, since.slice(1), now)
    pruneLater(workspace, shadow)
    return {
      undoId: idOf(undo.ref)!,
      changed: changed.slice(0, MAX_CHANGED_NAMES),
      changedTotal: changed.length,
      skipped: [...target.skipped.difference(new Set(changed)).union(new Set([...plan.unknown, ...kept, ...left]))].sort(),
    }
  })
}

/**
 * Files that are about to be replaced although the folder's rules hide them now: they belong in the undo
 * checkpoint as well. Gives the commands for it.
 */
async function findHidden(shadow: ShadowRepository, undo: Checkpoint, changes: Change[]): Promise<Buffer[]> {
  const unseen: string[] = []
  await atOnce(64, changes.filter(({ now }) => !now), async ({ path }) => {
    const isThere = await lstatAt(join(shadow.root, path)).then(() => true, () => false)
    if (isThere || !covers(undo, path)) unseen.push(path)
  })
  const { files, commands } = await learn(shadow, undo, unseen)
  for (const change of changes) change.now ??= files.get(change.path)
  return commands
}

async function keep(workspace: Workspace, shadow: ShadowRepository, checkpoint: Checkpoint, changes?: Buffer[]): Promise<void> {
  await saveCheckpoint(shadow, checkpoint, changes)
  newest.set(workspace.id, checkpoint)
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

/** Behind the call that asked for it, which doesn't wait. */
function pruneLater(workspace: Workspace, shadow: ShadowRepository): void {
  inTurn(workspace.id, async () => {
    await prune(shadow)
    await shadow.tidy()
  }).catch((error: unknown) => logFailure('[bridge] старые снапшоты не убрались', workspace.id, textOf(error)))
}

const textOf = (error: unknown) => error instanceof Error ? error.message : String(error)
