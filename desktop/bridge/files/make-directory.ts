import { dirname } from 'node:path'
import { inDirectory, onEntry } from './directory.ts'
import { hasCode } from './regular.ts'

/** Sees to it that there is a directory at a real path, and all that lead there. */
export async function makeDirectory(path: string): Promise<void> {
  const make = () => onEntry(path, ({ mkdir }, entry) => mkdir(entry)).catch(async (error) => {
    if (!hasCode(error, 'EEXIST')) throw error
    // Or something else is there.
    await inDirectory(path, async () => {})
  })
  await make().catch(async (error) => {
    if (!hasCode(error, 'ENOENT')) throw error
    await makeDirectory(dirname(path))
    await make()
  })
}
