import type { DeviceTools } from './device-tools.ts'
import { capabilities, dispatchTool } from './dispatcher.ts'
import { gitInfo } from './git.ts'
import { readRootInstructions, rootInstructionsSignature } from './instructions.ts'

/** What this computer itself has to offer the assistant. */
export const localTools: DeviceTools = {
  dispatchTool,
  capabilities,
  gitInfo,
  rules: { readRootInstructions, rootInstructionsSignature },
}
