import type { ToolContext } from '../tools/context.ts'
import type { FileState } from './regular.ts'

const MAX_REMEMBERED = 10_000

/** In which state a chat last read or wrote a file, by chat and path. */
const seen = new Map<string, FileState>()

export function rememberSeen(context: ToolContext, path: string, state: FileState): void {
  const key = keyOf(context, path)
  if (!key) return
  seen.delete(key)
  seen.set(key, state)
  if (seen.size > MAX_REMEMBERED) seen.delete(seen.keys().next().value!)
}

/** Somebody else has written the file since: what the chat knows of it is out of date. */
export function hasChangedSinceSeen(context: ToolContext, path: string, state: FileState): boolean {
  const known = seen.get(keyOf(context, path) ?? '')
  return known !== undefined && known !== state
}

function keyOf({ call }: ToolContext, path: string): string | undefined {
  return call?.chatId ? `${call.chatId}\0${path}` : undefined
}
