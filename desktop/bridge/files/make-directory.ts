import { basename, dirname } from 'node:path'
import { inDirectory } from './directory.ts'
import { hasCode } from './regular.ts'

/** The directory at a real path, and those above it that are missing. */
export async function makeDirectory(path: string): Promise<void> {
  const make = () => inDirectory(dirname(path), (parent) => parent.mkdir(basename(path))).catch((error) => {
    if (!hasCode(error, 'EEXIST')) throw error
  })
  await make().catch(async (error) => {
    if (!hasCode(error, 'ENOENT')) throw error
    await makeDirectory(dirname(path))
    await make()
  })
}
