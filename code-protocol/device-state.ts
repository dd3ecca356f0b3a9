import type { ErrorCode } from './errors.ts'

/** This computer's link as the interface sees it: `bridge_snapshot`, then each `bridge://snapshot`. */
export interface DeviceSnapshot {
  status: DeviceStatus
  statusText: string
  /** Null when the computer is not linked. */
  deviceId: string | null
  deviceName: string | null
  folders: DeviceFolder[]
  /** Newest first. */
  recent: RecentCall[]
  /** The service refused the device's token: link it again with the user's. */
  needsRelink: boolean
  version: string
  /** System and processor, such as "linux-x64". */
  platform: string
}

export type DeviceStatus = 'linking' | 'unlinked' | 'error' | 'paused' | 'online' | 'connecting'

export interface DeviceFolder { id: string; root: string; name: string; branch: string | null }

export interface RecentCall {
  id: string
  /** Milliseconds since the epoch: its start, then its end. */
  at: number
  tool: string
  summary: string
  /** The folder's name. */
  workspace: string
  done: boolean
  error: ErrorCode | null
}
