import { z } from 'zod'
import { DeviceEnvironment } from './environment.ts'
import { ProtocolError } from './errors.ts'
import { amount, count, folderId, serviceId } from './fields.ts'
import { InstructionFile } from './instructions.ts'
import { DeviceKind, WorkspaceInfo } from './messages.ts'
import { AccessLevel, ChatPolicy, ToolName } from './tools.ts'

// How the service's chat core talks to its bridge server. The device never sees these records.

export const ToolCallRequest = z.object({
  tool: ToolName,
  params: z.unknown().optional(),
  timeoutMs: amount.optional(),
  /** Bytes that were uploaded before and go to the device ahead of the call. */
  blobId: z.string().optional(),
  context: z.object({
    /** For the audit only: the device token says whose device it is. */
    userId: serviceId.optional(),
    chatId: serviceId.optional(),
    turnId: serviceId.optional(),
    workspaceId: folderId.optional(),
    /** For the chat's main folder, `primaryWorkspaceId`; `grants` holds those of the others. */
    policy: ChatPolicy,
    primaryWorkspaceId: folderId.optional(),
    grants: z.record(z.string(), ChatPolicy).optional(),
    /** The ceiling that the assistant's owner set; absent means none. */
    maxLevel: AccessLevel.optional(),
    approved: z.boolean().optional(),
    approvedBy: z.enum(['user', 'auto']).optional(),
    verdictId: z.string().max(64).optional(),
    siteGrant: z.literal('always').optional(),
  }),
})
export type ToolCallRequest = z.infer<typeof ToolCallRequest>

export const ToolCallResponse = z.discriminatedUnion('ok', [
  z.object({
    ok: z.literal(true),
    result: z.unknown().optional(),
    meta: z.object({ durationMs: count, redacted: z.boolean() }),
  }),
  z.object({ ok: z.literal(false), error: ProtocolError }),
])
export type ToolCallResponse = z.infer<typeof ToolCallResponse>

export const ToolCancelRequest = z.object({ callId: z.string().min(1), reason: z.string().max(500).optional() })
export type ToolCancelRequest = z.infer<typeof ToolCancelRequest>

/** The defaults are those of records that older clients and servers left. */
export const DeviceInfo = z.object({
  deviceId: z.string(),
  name: z.string(),
  platform: z.string(),
  kind: DeviceKind.default('computer'),
  workspaces: z.array(WorkspaceInfo),
  capabilities: z.array(z.string()).default([]),
  environment: DeviceEnvironment.nullable().default(null),
  /** By folder; only when one device is asked for. */
  instructions: z.record(z.string(), z.array(InstructionFile)).optional(),
  online: z.boolean(),
  lastSeenAt: z.string(),
})
export type DeviceInfo = z.infer<typeof DeviceInfo>

export const DeviceListResponse = z.object({ devices: z.array(DeviceInfo) })
export type DeviceListResponse = z.infer<typeof DeviceListResponse>
