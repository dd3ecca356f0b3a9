import { z } from 'zod'
import { amount, count } from './fields.ts'
import { WorkspacePath } from './paths.ts'

export const CommandShell = z.enum(['bash', 'sh', 'zsh', 'powershell', 'cmd'])
export type CommandShell = z.infer<typeof CommandShell>

/** In rising order; the first three are the folder policies. */
export const AccessLevel = z.enum(['read', 'edit', 'full', 'unsandboxed', 'admin'])
export type AccessLevel = z.infer<typeof AccessLevel>

/** The time that the person at the computer has to confirm an administrator command. */
export const CONFIRM_BUDGET_MS = 60_000

export const RunCommandParams = z.object({
  command: z.string().min(1).max(8192),
  shell: CommandShell.optional(),
  cwd: WorkspacePath.optional(),
  timeoutMs: amount.optional(),
  sandbox: z.boolean().optional(),
  elevation: z.boolean().optional(),
  reason: z.string().max(2000).optional(),
  background: z.boolean().optional(),
})
export type RunCommandParams = z.infer<typeof RunCommandParams>

export function commandLevel({ elevation, sandbox }: Pick<RunCommandParams, 'elevation' | 'sandbox'>): AccessLevel {
  if (elevation === true) return 'admin'
  return sandbox === false ? 'unsandboxed' : 'full'
}

const jobId = z.string().min(1).max(64)

export const JobInfo = z.object({
  id: jobId,
  command: z.string(),
  /** Relative to the folder root, which is "". */
  cwd: z.string(),
  state: z.enum(['running', 'exited', 'killed']),
  exitCode: z.int().nullable(),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
  isolation: z.enum(['bwrap', 'landlock', 'seatbelt', 'restricted-token', 'none']),
  /** All bytes ever written: where the next new piece of output begins. */
  outputBytes: count,
  killReason: z.enum(['stopped', 'idle', 'workspace_removed', 'shutdown', 'lifetime']).optional(),
})
export type JobInfo = z.infer<typeof JobInfo>

export const ChatJobInfo = JobInfo.extend({ chatId: z.string().min(1).max(64) })
export type ChatJobInfo = z.infer<typeof ChatJobInfo>

/** A stream that was too long for the answer and lies whole in the folder. */
export const SpillRef = z.object({ bytes: count, omittedBytes: count, path: z.string().optional() })
export type SpillRef = z.infer<typeof SpillRef>

export const HelperOutput = z.object({
  images: z.array(z.object({ label: z.string(), sha256: z.string(), size: count, mime: z.string() })),
  share: z.array(z.string()),
  dropped: count.optional(),
  errors: z.array(z.string()).optional(),
})
export type HelperOutput = z.infer<typeof HelperOutput>

/** `backup`, `detachedAfterMs`, `spill` and `helper` come from other devices than the desktop. */
export const RunCommandResult = z.object({
  exitCode: z.int().nullable(),
  stdout: z.string(),
  stderr: z.string(),
  timedOut: z.boolean(),
  shell: CommandShell.optional(),
  isolation: z.enum(['bwrap', 'landlock', 'seatbelt', 'restricted-token', 'none', 'elevated']).optional(),
  /** Repositories that a sandboxed command made and whose hooks must not run outside of it. */
  blockedRepos: z.array(z.string()).optional(),
  backup: z.object({
    dir: z.string().optional(),
    registry: z.array(z.object({
      key: z.string(),
      existed: z.boolean(),
      file: z.string().optional(),
      error: z.string().optional(),
    })),
    restorePoint: z.object({
      status: z.enum(['created', 'recent', 'unavailable', 'failed']),
      detail: z.string().optional(),
    }),
  }).optional(),
  truncated: z.boolean(),
  job: JobInfo.optional(),
  detachedAfterMs: count.optional(),
  spill: z.object({ stdout: SpillRef.optional(), stderr: SpillRef.optional() }).optional(),
  helper: HelperOutput.optional(),
})
export type RunCommandResult = z.infer<typeof RunCommandResult>

export const JobOutputParams = z.object({
  jobId,
  since: count.optional(),
  waitMs: count.max(30_000).optional(),
})
export type JobOutputParams = z.infer<typeof JobOutputParams>

export const JobOutputResult = z.object({
  job: JobInfo,
  output: z.string(),
  /** Later than `since` when the start has left the buffer; `dropped` counts what is lost. */
  from: count,
  next: count,
  dropped: count,
  more: z.boolean(),
})
export type JobOutputResult = z.infer<typeof JobOutputResult>

export const JobStopParams = z.object({ jobId, by: z.literal('user').optional() })
export type JobStopParams = z.infer<typeof JobStopParams>
export const JobStopResult = z.object({ job: JobInfo })
export type JobStopResult = z.infer<typeof JobStopResult>

export const JobListParams = z.object({})
export type JobListParams = z.infer<typeof JobListParams>
export const JobListResult = z.object({ jobs: z.array(JobInfo) })
export type JobListResult = z.infer<typeof JobListResult>
