/*
 * Hands the checkpoint's id and the workspace on to `restoreCheckpoint`.
 */
import { restoreCheckpoint } from '../checkpoints/store.ts'
import type { RunTool } from './context.ts'

export const checkpointRestore: RunTool<'checkpoint_restore'> = ({ id }, { workspace }) => restoreCheckpoint(workspace, id)
