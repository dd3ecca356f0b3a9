import { z } from 'zod'
import { DeviceEnvironment } from './environment.ts'
import { ProtocolError } from './errors.ts'
import { amount, count, folderId, serviceId } from './fields.ts'
import { INSTRUCTION_FILES_MAX, InstructionFile } from './instructions.ts'
import { ChatJobInfo, JobInfo, Policy, ToolName } from './tools.ts'

export const PROTOCOL_VERSION = 1

/** Anything that JSON can say, or nothing. */
const anything = z.unknown().optional()
const chatId = z.string().min(1).max(64)

/** What every frame but `keepalive` carries. The answer to a frame repeats its id. */
function envelope<Type extends string>(type: Type) {
  return { v: z.literal(PROTOCOL_VERSION), type: z.literal(type), id: z.string().min(1).max(64) }
}

export const WorkspaceVcs = z.object({
  type: z.literal('git'),
  branch: z.string().nullable(),
  remote: z.string().nullable(),
  dirty: z.boolean(),
})
export type WorkspaceVcs = z.infer<typeof WorkspaceVcs>

/** A connected folder as the device announces it; `root` is only for display. */
export const WorkspaceInfo = z.object({
  id: folderId,
  root: z.string(),
  name: z.string(),
  vcs: WorkspaceVcs.nullable(),
})
export type WorkspaceInfo = z.infer<typeof WorkspaceInfo>

export const DeviceKind = z.enum(['computer', 'browser'])
export type DeviceKind = z.infer<typeof DeviceKind>

/** Only `policy` decides anything on the device, and `approved` lifts it for this one call. */
export const CallContext = z.object({
  chatId: serviceId.optional(),
  turnId: serviceId.optional(),
  workspaceId: folderId.optional(),
  policy: Policy,
  approved: z.boolean().optional(),
  approvedBy: z.enum(['user', 'auto']).optional(),
  siteGrant: z.literal('always').optional(),
})
export type CallContext = z.infer<typeof CallContext>

/** File bytes in Base64. They go ahead of the call or the result that they belong to. */
export const BlobChunkMessage = z.object({ ...envelope('blob.chunk'), seq: count, data: z.string(), last: z.boolean() })
export type BlobChunkMessage = z.infer<typeof BlobChunkMessage>

// From the server to the device

export const HelloAckMessage = z.object({
  ...envelope('hello.ack'),
  protocolVersion: amount,
  deviceId: z.string(),
  connectionId: z.string(),
  server: z.object({ name: z.string(), version: z.string() }),
  heartbeatIntervalMs: amount,
  limits: z.object({ maxFrameBytes: amount, maxFileBytes: amount, maxConcurrentCalls: amount, defaultToolTimeoutMs: amount }),
})
export type HelloAckMessage = z.infer<typeof HelloAckMessage>

/** `tool` is any name: a device that doesn't know it says so, instead of losing the call. */
export const ToolCallMessage = z.object({
  ...envelope('tool.call'),
  tool: z.string().min(1),
  params: anything,
  timeoutMs: amount,
  context: CallContext,
})
export type ToolCallMessage = z.infer<typeof ToolCallMessage>

export const ToolCancelMessage = z.object({ ...envelope('tool.cancel'), reason: z.string().max(500).optional() })
export type ToolCancelMessage = z.infer<typeof ToolCancelMessage>

export const WorkspaceAddRequestMessage = z.object(envelope('workspace.add.request'))
export type WorkspaceAddRequestMessage = z.infer<typeof WorkspaceAddRequestMessage>

export const PermissionAskMessage = z.object({ ...envelope('permission.ask'), tool: ToolName, params: anything, prompt: z.string() })
export type PermissionAskMessage = z.infer<typeof PermissionAskMessage>

export const ServerMessage = z.discriminatedUnion('type', [
  HelloAckMessage, ToolCallMessage, BlobChunkMessage, ToolCancelMessage, WorkspaceAddRequestMessage, PermissionAskMessage,
])
export type ServerMessage = z.infer<typeof ServerMessage>

// From the device to the server

export const HelloMessage = z.object({
  ...envelope('hello'),
  protocolVersions: z.array(amount).min(1),
  client: z.object({
    name: z.string(),
    version: z.string(),
    platform: z.string(),
    node: z.string().optional(),
    /** Absent means a computer. */
    kind: DeviceKind.optional(),
    /** The same for the whole life of a process, so that the server can drop its earlier socket. */
    instanceId: z.string().min(16).max(64).optional(),
  }),
  workspaces: z.array(WorkspaceInfo).optional(),
  /** The form of older clients with a single folder. */
  workspace: WorkspaceInfo.optional(),
  capabilities: z.array(z.string()),
  limits: z.object({ maxFileBytes: amount.optional(), maxConcurrentCalls: amount.optional() }).optional(),
})
export type HelloMessage = z.infer<typeof HelloMessage>

export const ToolResultMessage = z.object({
  ...envelope('tool.result'),
  result: anything,
  meta: z.object({ durationMs: count, redacted: z.boolean().default(false), bytes: count.optional() }),
})
export type ToolResultMessage = z.infer<typeof ToolResultMessage>

export const ToolErrorMessage = z.object({ ...envelope('tool.error'), error: ProtocolError })
export type ToolErrorMessage = z.infer<typeof ToolErrorMessage>

export const ToolProgressMessage = z.object({ ...envelope('tool.progress'), stream: z.enum(['stdout', 'stderr']), chunk: z.string() })
export type ToolProgressMessage = z.infer<typeof ToolProgressMessage>

export const WorkspaceUpdateMessage = z.object({ ...envelope('workspace.update'), workspace: WorkspaceInfo })
export type WorkspaceUpdateMessage = z.infer<typeof WorkspaceUpdateMessage>

/** `no_tty`: the device can't ask its user. */
export const WorkspaceAddDeclineReason = z.enum(['no_tty', 'declined', 'invalid', 'timeout'])
export type WorkspaceAddDeclineReason = z.infer<typeof WorkspaceAddDeclineReason>

export const WorkspaceAddResultMessage = z.object({
  ...envelope('workspace.add.result'),
  ok: z.boolean(),
  workspace: WorkspaceInfo.optional(),
  reason: WorkspaceAddDeclineReason.optional(),
})
export type WorkspaceAddResultMessage = z.infer<typeof WorkspaceAddResultMessage>

export const DeviceEnvironmentMessage = z.object({ ...envelope('device.environment'), environment: DeviceEnvironment })
export type DeviceEnvironmentMessage = z.infer<typeof DeviceEnvironmentMessage>

export const WorkspaceInstructionsMessage = z.object({
  ...envelope('workspace.instructions'),
  workspaceId: folderId,
  files: z.array(InstructionFile).max(INSTRUCTION_FILES_MAX),
})
export type WorkspaceInstructionsMessage = z.infer<typeof WorkspaceInstructionsMessage>

/** `tail` is the end of the job's output; `by`: the user stopped it from the panel. */
export const JobEventMessage = z.object({
  ...envelope('job.event'),
  chatId,
  job: JobInfo,
  tail: z.string().max(16_384),
  by: z.literal('user').optional(),
})
export type JobEventMessage = z.infer<typeof JobEventMessage>

export const JobsSnapshotMessage = z.object({ ...envelope('jobs.snapshot'), jobs: z.array(ChatJobInfo).max(64) })
export type JobsSnapshotMessage = z.infer<typeof JobsSnapshotMessage>

export const KeepaliveMessage = z.object({ v: z.literal(PROTOCOL_VERSION), type: z.literal('keepalive') })
export type KeepaliveMessage = z.infer<typeof KeepaliveMessage>

export const PermissionResultMessage = z.object({ ...envelope('permission.result'), granted: z.boolean() })
export type PermissionResultMessage = z.infer<typeof PermissionResultMessage>

export const ClientMessage = z.discriminatedUnion('type', [
  HelloMessage, ToolResultMessage, ToolErrorMessage, ToolProgressMessage, BlobChunkMessage, WorkspaceUpdateMessage,
  WorkspaceAddResultMessage, DeviceEnvironmentMessage, WorkspaceInstructionsMessage, JobEventMessage, JobsSnapshotMessage,
  KeepaliveMessage, PermissionResultMessage,
])
export type ClientMessage = z.infer<typeof ClientMessage>

export function parseServerMessage(raw: string): ServerMessage | undefined {
  return safeParseFrame(raw, ServerMessage)
}

/** Nothing for whatever is no such frame; never throws. */
export function safeParseFrame<Schema extends z.ZodType>(raw: string, schema: Schema): z.infer<Schema> | undefined {
  try {
    return schema.safeParse(JSON.parse(raw)).data
  } catch {
    return undefined
  }
}
