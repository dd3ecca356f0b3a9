import { canonicalToolName } from '~/utils/devices/tools'
import { clipText } from '~/utils/kit/clip-text'

/** What a tool was called with. The assistant writes it, so any field may be missing or of another type. */
export type ToolArguments = Record<string, unknown> | null | undefined

export function textArgument(args: ToolArguments, name: string): string {
  const value = args?.[name]
  return typeof value === 'string' ? value : ''
}

/** Where the object of a call stands; elsewhere it is `path`. */
const TARGETS = new Map(Object.entries({
  tab_navigate: 'url',
  browser_open: 'url',
  run_command: 'command',
  search_files: 'pattern',
  find_files: 'glob',
  browser_type: 'text',
  browser_press: 'key',
  browser_snapshot: 'selector',
}))

/** What a step works on: a file, an address, a command. */
export function toolTarget(tool: string, args: ToolArguments): string {
  const name = canonicalToolName(tool)
  const target = textArgument(args, TARGETS.get(name) ?? 'path')
  return name === 'list_dir' ? target || '.' : target
}

/** What the assistant says it wants with the call. */
export function toolIntent(args: ToolArguments): string {
  const intent = textArgument(args, 'intent').replace(/\s+/g, ' ').trim()
  return clipText(intent.replace(/[.…]+$/, '').trim(), 80)
}

/** What a search in documents looks for. */
export function documentQuery(tool: string, args: ToolArguments): string {
  return tool === 'read_folder_document' ? textArgument(args, 'query').trim() : ''
}

const FOLDER = /"[^"]*"|'[^']*'|\S+/.source
const ONLY_CHANGES_FOLDER = new RegExp(`^cd\\s+(?:${FOLDER})$`)
const CHANGES_FOLDER_FIRST = new RegExp(`^cd\\s+(?:${FOLDER})\\s*&&\\s*(?=\\S)`)

/** A command in a few words: the reason that the assistant gave, else what it runs first. */
export function commandHeadline(args: ToolArguments): string {
  const reason = textArgument(args, 'reason').trim()
  if (reason) return clipText(reason.split(/(?<=[.!?…])\s|[\r\n]/, 1)[0]!.trim().replace(/\.$/, ''), 80)

  const lines = textArgument(args, 'command').split(/[\r\n]+/).map((line) => line.trim()).filter(Boolean)
  let line = lines.find((each) => !ONLY_CHANGES_FOLDER.test(each)) ?? lines[0] ?? ''
  while (CHANGES_FOLDER_FIRST.test(line)) line = line.replace(CHANGES_FOLDER_FIRST, '')
  return clipText(line.split(/&&|[;|]/, 1)[0]!.trim(), 60)
}
