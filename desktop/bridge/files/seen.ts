import type { ToolContext } from '../tools/context.ts'
import { sha256 } from './digest.ts'
import { readRegularFile, type FileState } from './regular.ts'

interface Seen { state: FileState; digest: string }

const MAX_REMEMBERED = 10_000

/** What a chat last read or wrote of a file, by chat and path. */
const seen = new Map<string, Seen>()

export async function rememberSeen(context: ToolContext, path: string, state: FileState, content: Buffer): Promise<void> {
  const key = keyOf(context, path)
  if (!key) return
  const digest = await sha256(content)
  seen.delete(key)
  seen.set(key, { state, digest })
  if (seen.size > MAX_REMEMBERED) seen.delete(seen.keys().next().value!)
}

/** Somebody else has written the file since: what the chat knows of it is out of date. */
export async function hasChangedSinceSeen(context: ToolContext, path: string, state: FileState): Promise<boolean> {
  const known = seen.get(keyOf(context, path) ?? '')
  if (!known || known.state === state) return false
  const content = await readRegularFile(path)
  return !content || await sha256(content) !== known.digest
}

function keyOf({ call }: ToolContext, path: string): string | undefined {
  return call?.chatId ? `${call.chatId}\0${path}` : undefined
}
