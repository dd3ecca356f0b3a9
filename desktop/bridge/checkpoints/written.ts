import { appendFile, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Checkpoint } from './checkpoint.ts'
import { stampOf } from './ids.ts'
import type { ShadowRepository } from './shadow.ts'

/**
 * Beside each checkpoint stands what the assistant wrote while it was the newest: these files are taken
 * back also where the folder's rules hide them by then.
 */
export async function noteWritten(shadow: ShadowRepository, checkpoint: Checkpoint, paths: string[]): Promise<void> {
  await appendFile(fileOf(shadow, checkpoint), paths.map((path) => `\0${path}`).join(''))
}

export async function readWritten(shadow: ShadowRepository, checkpoints: Checkpoint[]): Promise<Set<string>> {
  const lists = await Promise.all(checkpoints.map((checkpoint) => readFile(fileOf(shadow, checkpoint), 'utf8').catch(() => '')))
  return new Set(lists.flatMap((list) => list.split('\0')).filter(Boolean))
}

export async function forgetWritten(shadow: ShadowRepository, checkpoint: Checkpoint): Promise<void> {
  await rm(fileOf(shadow, checkpoint), { force: true })
}

function fileOf({ dir }: ShadowRepository, { createdAt }: Checkpoint): string {
  return join(dir, `written-${stampOf(createdAt)}`)
}
