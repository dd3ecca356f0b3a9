/*
 * Answers with the chat's checkpoints in the workspace; without a git binary it says unavailable
 * instead of failing.
 */
import { listCheckpoints } from '../checkpoints/store.ts'
import { gitBinary } from '../git.ts'
import type { RunTool } from './context.ts'

export const checkpointList: RunTool<'checkpoint_list'> = async ({ chatId }, { workspace }) => {
  if (!await gitBinary()) return { available: false, checkpoints: [] }
  return { available: true, checkpoints: await listCheckpoints(workspace, chatId) }
}
