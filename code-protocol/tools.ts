import { z } from 'zod'
import * as browser from './browser.ts'
import * as commands from './commands.ts'
import * as folder from './folder-tools.ts'
import * as tabs from './tabs.ts'

export * from './commands.ts'
export * from './folder-tools.ts'
export { WorkspacePath } from './paths.ts'

/** The access that a chat has to a folder, and the level that a tool needs. */
export const Policy = z.enum(['read', 'edit', 'full'])
export type Policy = z.infer<typeof Policy>

/** A chat's policy at the service. With "auto" the service decides each call by itself. */
export const ChatPolicy = z.enum(['read', 'edit', 'full', 'auto'])
export type ChatPolicy = z.infer<typeof ChatPolicy>

/** What a chat is about in a folder. */
export const FolderMode = z.enum(['documents', 'code'])
export type FolderMode = z.infer<typeof FolderMode>

export const POLICY_RANK: Record<ChatPolicy, number> = { read: 0, edit: 1, full: 2, auto: 2 }

interface ToolRecord { params: z.ZodType; result: z.ZodType; policy: Policy }

/** Every tool of every kind of device: this computer, its own browser, a linked browser. */
export const TOOLS = {
  list_dir: { params: folder.ListDirParams, result: folder.ListDirResult, policy: 'read' },
  read_file: { params: folder.ReadFileParams, result: folder.ReadFileResult, policy: 'read' },
  find_files: { params: folder.FindFilesParams, result: folder.FindFilesResult, policy: 'read' },
  search_files: { params: folder.SearchFilesParams, result: folder.SearchFilesResult, policy: 'read' },
  git_status: { params: folder.GitStatusParams, result: folder.GitStatusResult, policy: 'read' },
  git_diff: { params: folder.GitDiffParams, result: folder.GitDiffResult, policy: 'read' },
  device_info: { params: folder.DeviceInfoParams, result: folder.DeviceInfoResult, policy: 'read' },
  import_file: { params: folder.ImportFileParams, result: folder.ImportFileResult, policy: 'read' },
  read_folder_document: { params: folder.ReadFolderDocumentParams, result: folder.ReadFolderDocumentResult, policy: 'read' },
  write_file: { params: folder.WriteFileParams, result: folder.WriteFileResult, policy: 'edit' },
  edit_file: { params: folder.EditFileParams, result: folder.EditFileResult, policy: 'edit' },
  save_to_folder: { params: folder.SaveToFolderParams, result: folder.SaveToFolderResult, policy: 'edit' },
  checkpoint_list: { params: folder.CheckpointListParams, result: folder.CheckpointListResult, policy: 'read' },
  checkpoint_restore: { params: folder.CheckpointRestoreParams, result: folder.CheckpointRestoreResult, policy: 'edit' },

  run_command: { params: commands.RunCommandParams, result: commands.RunCommandResult, policy: 'full' },
  job_output: { params: commands.JobOutputParams, result: commands.JobOutputResult, policy: 'read' },
  job_stop: { params: commands.JobStopParams, result: commands.JobStopResult, policy: 'read' },
  job_list: { params: commands.JobListParams, result: commands.JobListResult, policy: 'read' },

  browser_open: { params: browser.BrowserOpenParams, result: browser.BrowserOpenResult, policy: 'full' },
  browser_screenshot: { params: browser.BrowserScreenshotParams, result: browser.BrowserScreenshotResult, policy: 'read' },
  browser_console: { params: browser.BrowserConsoleParams, result: browser.BrowserConsoleResult, policy: 'read' },
  browser_network: { params: browser.BrowserNetworkParams, result: browser.BrowserNetworkResult, policy: 'read' },
  browser_close: { params: browser.BrowserCloseParams, result: browser.BrowserCloseResult, policy: 'read' },
  browser_snapshot: { params: browser.BrowserSnapshotParams, result: browser.BrowserSnapshotResult, policy: 'read' },
  browser_scroll: { params: browser.BrowserScrollParams, result: browser.BrowserScrollResult, policy: 'read' },
  browser_click: { params: browser.BrowserClickParams, result: browser.BrowserActionResult, policy: 'full' },
  browser_type: { params: browser.BrowserTypeParams, result: browser.BrowserActionResult, policy: 'full' },
  browser_press: { params: browser.BrowserPressParams, result: browser.BrowserActionResult, policy: 'full' },
  browser_eval: { params: browser.BrowserEvalParams, result: browser.BrowserEvalResult, policy: 'full' },

  tab_list: { params: tabs.TabListParams, result: tabs.TabListResult, policy: 'read' },
  tab_snapshot: { params: tabs.TabSnapshotParams, result: browser.BrowserSnapshotResult, policy: 'read' },
  tab_screenshot: { params: tabs.TabScreenshotParams, result: browser.BrowserScreenshotResult, policy: 'read' },
  tab_scroll: { params: tabs.TabScrollParams, result: browser.BrowserScrollResult, policy: 'read' },
  tab_console: { params: tabs.TabConsoleParams, result: browser.BrowserConsoleResult, policy: 'read' },
  tab_network: { params: tabs.TabNetworkParams, result: browser.BrowserNetworkResult, policy: 'read' },
  tab_request: { params: tabs.TabRequestParams, result: tabs.TabRequestResult, policy: 'read' },
  tab_read: { params: tabs.TabReadParams, result: tabs.TabReadResult, policy: 'read' },
  tab_save: { params: tabs.TabSaveParams, result: tabs.TabSaveResult, policy: 'read' },
  tab_wait: { params: tabs.TabWaitParams, result: tabs.TabWaitResult, policy: 'read' },
  tab_inspect: { params: tabs.TabInspectParams, result: tabs.TabInspectResult, policy: 'read' },
  tab_open: { params: tabs.TabOpenParams, result: tabs.TabOpenResult, policy: 'full' },
  tab_navigate: { params: tabs.TabNavigateParams, result: tabs.TabOpenResult, policy: 'full' },
  tab_close: { params: tabs.TabCloseParams, result: tabs.TabCloseResult, policy: 'full' },
  tab_click: { params: tabs.TabClickParams, result: browser.BrowserActionResult, policy: 'full' },
  tab_type: { params: tabs.TabTypeParams, result: browser.BrowserActionResult, policy: 'full' },
  tab_press: { params: tabs.TabPressParams, result: browser.BrowserActionResult, policy: 'full' },
  tab_select: { params: tabs.TabSelectParams, result: browser.BrowserActionResult, policy: 'full' },
  tab_drag: { params: tabs.TabDragParams, result: browser.BrowserActionResult, policy: 'full' },
  tab_upload: { params: tabs.TabUploadParams, result: tabs.TabUploadResult, policy: 'full' },
  tab_download: { params: tabs.TabDownloadParams, result: tabs.TabDownloadResult, policy: 'full' },
  tab_eval: { params: tabs.TabEvalParams, result: browser.BrowserEvalResult, policy: 'full' },
} as const satisfies Record<string, ToolRecord>

export type ToolName = keyof typeof TOOLS
export const ToolName = z.enum(Object.keys(TOOLS) as [ToolName, ...ToolName[]])

/** A tool's parameters after the check: defaults are filled in. */
export type ToolParams<Name extends ToolName> = z.infer<(typeof TOOLS)[Name]['params']>
export type ToolResult<Name extends ToolName> = z.infer<(typeof TOOLS)[Name]['result']>

export function isToolAllowed(tool: ToolName, policy: ChatPolicy): boolean {
  return POLICY_RANK[policy] >= POLICY_RANK[TOOLS[tool].policy]
}
