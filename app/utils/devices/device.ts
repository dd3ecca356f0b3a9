import type { WorkspaceInfo } from '~~/code-protocol/messages'

/** A device that is linked to the account. */
export interface Device {
  id: string
  name: string
  platform: string | null
  /** `browser` is the companion extension. */
  kind: 'computer' | 'browser'
  workspaces: WorkspaceInfo[]
  online: boolean
  revoked: boolean
  last_seen_at: string | null
  /** The computer that this program runs on. */
  isLocal?: boolean
}

/** A device as the account's registry has it. */
export interface DeviceRecord { id: number | string; name?: string | null; platform?: string | null; kind?: string | null; revoked?: boolean | null; last_seen_at?: string | null }

/** A device as the chat service sees it just now. */
export interface LiveDevice { deviceId: number | string; online?: boolean; workspaces?: WorkspaceInfo[]; lastSeenAt?: string | null }

export function normalizeDevice(record: DeviceRecord): Device {
  return {
    id: String(record.id),
    name: record.name ?? 'Устройство',
    platform: record.platform ?? null,
    kind: record.kind === 'browser' ? 'browser' : 'computer',
    workspaces: [],
    online: false,
    revoked: record.revoked ?? false,
    last_seen_at: record.last_seen_at ?? null,
  }
}

/** The registry's devices with what the chat service knows of them. */
export function mergeDevices(registry: DeviceRecord[], live: LiveDevice[]): Device[] {
  const liveById = new Map(live.map((device) => [String(device.deviceId), device]))
  return registry.map(normalizeDevice).filter(({ revoked }) => !revoked).map((device) => {
    const now = liveById.get(device.id)
    return {
      ...device,
      workspaces: now?.workspaces ?? device.workspaces,
      online: now?.online ?? false,
      last_seen_at: now?.lastSeenAt ?? device.last_seen_at,
    }
  })
}

export function localFirst(devices: Device[], localId: string | null): Device[] {
  const marked = devices.map((device) => ({ ...device, isLocal: device.id === localId }))
  return [...marked.filter(({ isLocal }) => isLocal), ...marked.filter(({ isLocal }) => !isLocal)]
}

/** The name that goes with a chosen folder; a device's only folder is meant when none is chosen. */
export function workspaceNameOf(device: Device | null, workspaceId: string | null): string | null {
  const workspaces = device?.workspaces ?? []
  const chosen = workspaceId ? workspaces.find(({ id }) => id === workspaceId) : workspaces.length === 1 ? workspaces[0] : undefined
  return chosen?.name ?? null
}
