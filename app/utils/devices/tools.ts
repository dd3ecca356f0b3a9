/**
 * The tools of the user's computers and browsers that the interface has words for. The bridge's own table differs:
 * the service carries some of these out itself, and some of the bridge's never show as a step.
 */
export const DEVICE_TOOLS: ReadonlySet<string> = new Set([
  // Folders and the computer
  'list_dir', 'read_file', 'find_files', 'search_files', 'git_status', 'git_diff', 'write_file', 'edit_file', 'run_command', 'import_file',
  'view_image', 'read_folder_document', 'save_to_folder', 'list_workspaces', 'device_info', 'job_output', 'job_stop', 'job_list', 'share_port',
  // The assistant's own browser
  'browser_open', 'browser_screenshot', 'browser_console', 'browser_network', 'browser_close', 'browser_snapshot', 'browser_click',
  'browser_type', 'browser_press', 'browser_scroll', 'browser_eval',
  // The user's tabs
  'tab_list', 'tab_open', 'tab_navigate', 'tab_close', 'tab_snapshot', 'tab_screenshot', 'tab_scroll', 'tab_click', 'tab_type', 'tab_press',
  'tab_select', 'tab_drag', 'tab_console', 'tab_network', 'tab_request', 'tab_read', 'tab_save', 'tab_wait', 'tab_eval', 'tab_upload', 'tab_download',
])

/** Tools whose steps show what changed in a file. */
export const WRITE_TOOLS: ReadonlySet<string> = new Set(['write_file', 'edit_file'])

/** Tools of the user's tabs that share their words with one of the assistant's browser. */
const TOOL_ALIASES = new Map(Object.entries({
  tab_open: 'browser_open',
  tab_close: 'browser_close',
  tab_snapshot: 'browser_snapshot',
  tab_read: 'browser_snapshot',
  tab_screenshot: 'browser_screenshot',
  tab_scroll: 'browser_scroll',
  tab_click: 'browser_click',
  tab_type: 'browser_type',
  tab_press: 'browser_press',
  tab_console: 'browser_console',
  tab_network: 'browser_network',
  tab_request: 'browser_network',
  tab_eval: 'browser_eval',
}))

export function isDeviceTool(name: string | null | undefined): boolean {
  return DEVICE_TOOLS.has(name ?? '')
}

export function canonicalToolName(name: string): string {
  return TOOL_ALIASES.get(name) ?? name
}
