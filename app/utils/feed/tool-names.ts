/*
 * Finds the catalog key for the text of a tool, and takes the names of external tools apart.
 * `toolSignKey` tries the cloud's signs first, then a shared sign, then the tool's own, and ends
 * at a default, so an unknown name gets a key as well. The tables hold names in snake case, and
 * `camelCase` turns them into the last part of a key.
 */
import { canonicalToolName } from '~/utils/devices/tools'
import type { Translate } from '~/utils/kit/translate'

/**
 * Each name needs a text under its camel-case form in the catalogs. `trim` keeps an empty name out
 * of the set.
 */
const SIGNED_TOOLS = new Set(`
  tab_list tab_navigate tab_select tab_drag tab_upload tab_download tab_save tab_wait
  internet_search search_images save_image read_webpage map_website weather_info exchange_rate get_time
  image_generation video_generation video_request remove_background look_image
  read_document read_table transcribe_media inspect_document get_document_content
  search_document_vector search_document_fulltext search_collection_vector search_collection_fulltext
  code_execution share_file share_port job_output job_stop job_list load_skill start_game
  search_chats read_chat list_chats_for_grouping propose_chat_groups apply_chat_group_plan
  ext_open_app ext_edit_app ext_ask_agent
  list_dir read_file find_files search_files git_status git_diff write_file edit_file run_command import_file view_image
  browser_open browser_screenshot browser_close browser_snapshot browser_click browser_type browser_press browser_scroll browser_eval
  read_folder_document save_to_folder list_workspaces device_info
`.trim().split(/\s+/))

/** Tools that share a sign. */
const SHARED_SIGNS = new Map(Object.entries({
  view_file: 'lookImage',
  browser_console: 'browserInspect',
  browser_network: 'browserInspect',
  ext_memory_get: 'extMemoryRead',
  ext_memory_query: 'extMemoryRead',
  ext_memory_set: 'extMemoryWrite',
  ext_memory_remove: 'extMemoryWrite',
  ext_memory_add: 'extMemoryWrite',
  ext_memory_update: 'extMemoryWrite',
  ext_memory_delete: 'extMemoryWrite',
}))

/** Their signs speak of the chat's own computer when its files live there. */
const CLOUD_TOOLS = new Set(['list_dir', 'read_file', 'find_files', 'search_files', 'write_file', 'edit_file', 'run_command'])

/** Where the catalogs have the text that names a running tool. */
export function toolSignKey(name: string, cloud = false): string {
  // Looks at the name as given, before `canonicalToolName`; a tool outside `CLOUD_TOOLS` goes on
  // to the ordinary signs.
  if (cloud && CLOUD_TOOLS.has(name)) return `feed.toolSign.cloud.${camelCase(name)}`
  const canonical = canonicalToolName(name)
  // A canonical `browser_network` gives `browserInspect`, and `get_time` gives `getTime`.
  return `feed.toolSign.${SHARED_SIGNS.get(canonical) ?? (SIGNED_TOOLS.has(canonical) ? camelCase(canonical) : 'default')}`
}

export function toolSign(translate: Translate, name: string, cloud = false): string {
  return translate(toolSignKey(name, cloud))
}

/** The server's key and the tool's own name, when an external server offers the tool. */
export function parseMcpToolName(name: string): { server: string; tool: string } | null {
  // Without a match, `[]` leaves both parts undefined. The tool's name may hold underscores:
  // `mcp_3f9a1c07_create_event` gives `3f9a1c07` and `create_event`.
  const [, server, tool] = /^(?:ext_)?mcp_([0-9a-f]{8})_(.+)$/s.exec(name) ?? []
  return server && tool ? { server, tool } : null
}

/** `createIssue`, `create_issue` → `Create issue`. */
export function humanizeIdentifier(text: string): string {
  // Words are split at capitals before these are lowered: `getHTML` becomes `get HTML`, then `get
  // html`.
  const words = text.replace(/([\p{Ll}\p{Nd}])(\p{Lu})/gu, '$1 $2').replace(/[_.-]+/g, ' ').trim().toLowerCase()
  // A text of nothing but separators, such as `__`, comes back unchanged.
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : text
}

function camelCase(name: string): string {
  return name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
}
