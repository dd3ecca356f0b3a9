import type { DeviceEnvironment } from '../../code-protocol/environment.ts'
import type { InstructionFile } from '../../code-protocol/instructions.ts'
import type { JobEventMessage, WorkspaceVcs } from '../../code-protocol/messages.ts'
import type { ChatJobInfo } from '../../code-protocol/tools.ts'
import type { DispatchTool } from './calls.ts'

type Unsubscribe = () => void

/** What the device link uses of this computer's tools. Handed in, so that neither side imports the other. */
export interface DeviceTools {
  dispatchTool: DispatchTool
  /** The names that the service may call, then what else this device can do. */
  capabilities: () => string[]
  gitInfo: (root: string) => Promise<WorkspaceVcs | null>
  rules?: ProjectRules
  environment?: EnvironmentProbe
  jobs?: Jobs
}

export interface ProjectRules {
  readRootInstructions: (root: string) => Promise<InstructionFile[]>
  /** Changes whenever a rule file of the root does. */
  rootInstructionsSignature: (root: string) => Promise<string>
}

export interface EnvironmentProbe {
  getEnvironment: () => Promise<DeviceEnvironment>
  onEnvironmentChange: (listener: (environment: DeviceEnvironment) => void) => Unsubscribe
}

export type JobFinishedEvent = Pick<JobEventMessage, 'chatId' | 'job' | 'tail' | 'by'>

/** The background jobs. */
export interface Jobs {
  readonly running: boolean
  onFinished: (listener: (event: JobFinishedEvent) => void) => Unsubscribe
  onChange: (listener: () => void) => Unsubscribe
  snapshot: () => ChatJobInfo[]
  stopWorkspace: (workspaceId: string) => void
  shutdown: () => void
}
