import { z } from 'zod'
import { count } from './fields.ts'

/** Null: the program is there, its version can't be told. */
export const Version = z.string().max(64).nullable()
export type Version = z.infer<typeof Version>

export const EnvironmentTool = z.object({
  id: z.string().min(1).max(32),
  kind: z.enum(['runtime', 'document', 'package_manager', 'utility']),
  version: Version,
})
export type EnvironmentTool = z.infer<typeof EnvironmentTool>

/** `id` is any text, so that an older server can read the profile of a client with a new shell. */
export const EnvironmentShell = z.object({
  id: z.string().min(1).max(32),
  version: Version,
  default: z.boolean(),
})
export type EnvironmentShell = z.infer<typeof EnvironmentShell>

/** What this computer is and has, as the service and its model see it. */
export const DeviceEnvironment = z.object({
  collectedAt: z.string(),
  os: z.object({
    family: z.enum(['linux', 'darwin', 'windows', 'other']),
    name: z.string().max(128),
    version: Version,
    arch: z.string().max(32),
    kernel: Version,
  }),
  locale: z.string().max(64).nullable(),
  timezone: z.string().max(64).nullable(),
  resources: z.object({ memoryMb: count, cpus: count, diskFreeMb: count.nullable() }),
  shells: z.array(EnvironmentShell).max(16),
  python: z.object({
    system: Version,
    managed: z.object({
      /** Absent means ready: older clients don't send it. */
      state: z.enum(['absent', 'installing', 'ready', 'failed']).optional(),
      version: Version,
      packages: z.array(z.string().max(64)).max(64),
    }).nullable(),
  }),
  browser: z.object({
    state: z.enum(['absent', 'installing', 'ready', 'failed', 'unsupported']),
    version: Version,
  }).nullish(),
  tools: z.array(EnvironmentTool).max(64),
  missing: z.array(z.string().max(32)).max(64),
  elevation: z.object({
    method: z.enum(['sudo', 'pkexec', 'uac', 'authorization', 'none']),
    privileged: z.boolean(),
  }),
  isolation: z.object({
    available: z.array(z.enum(['bwrap', 'landlock', 'seatbelt', 'restricted-token'])).max(8),
    enforced: z.boolean(),
    /** No sandbox yet, but a one-time setup with administrator rights can give one. */
    setup: z.literal('apparmor').optional(),
  }),
})
export type DeviceEnvironment = z.infer<typeof DeviceEnvironment>
