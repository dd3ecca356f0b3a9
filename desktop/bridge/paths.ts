import { dirname, join } from 'node:path'

export interface DevicePaths {
  /** Credentials, the folder list and the checkpoints. */
  data: string
  /** What sandboxed commands must reach; it lies outside the user data, which they don't see. */
  runtime: string
}

let paths: DevicePaths | undefined

export function setDevicePaths(given: DevicePaths): void {
  paths = given
}

export const dataDir = () => known().data
export const checkpointsDir = () => join(known().data, 'checkpoints')
export const pythonDir = () => join(known().runtime, 'python')
export const sandboxDir = () => join(known().runtime, 'sandbox')

/** All that the app keeps on this computer; none before the folders are set. */
export function ownFolders(): string[] {
  return paths ? [dirname(paths.data), paths.runtime] : []
}

function known(): DevicePaths {
  if (!paths) throw new Error('Каталоги устройства не заданы')
  return paths
}
