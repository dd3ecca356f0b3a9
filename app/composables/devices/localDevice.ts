import type { DeviceSnapshot } from '~~/code-protocol/device-state'

/** This computer's link as the host last told it; none outside the desktop app. `external`: another program holds the connection. */
export type LocalDevice = Omit<DeviceSnapshot, 'status'> & { status: DeviceSnapshot['status'] | 'external' }

export function useLocalDeviceSnapshot() {
  return useState<LocalDevice | null>('localDevice', () => null)
}

/** The user has disconnected this computer: it links again only when asked, or at the next start. */
export function useLocalDeviceUnlinked() {
  return useState('localDeviceUnlinked', () => false)
}
