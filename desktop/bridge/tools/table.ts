import type { ToolName } from '../../../code-protocol/tools.ts'
import { checkpointList } from './checkpoint-list.ts'
import { checkpointRestore } from './checkpoint-restore.ts'
import type { Tool } from './context.ts'
import { editFile } from './edit-file.ts'
import { findFiles } from './find-files.ts'
import { gitDiff } from './git-diff.ts'
import { gitStatus } from './git-status.ts'
import { importFile } from './import-file.ts'
import { listDir } from './list-dir.ts'
import { readFile } from './read-file.ts'
import { saveToFolder } from './save-to-folder.ts'
import { searchFiles } from './search-files.ts'
import { writeFile } from './write-file.ts'

/**
 * What this computer can do for the assistant: a new tool is a file beside this one and a line here.
 * The service learns the names in this order.
 */
export const HANDLERS: { [Name in ToolName]?: Tool<Name> } = {
  list_dir: { run: listDir },
  read_file: { run: readFile },
  find_files: { run: findFiles },
  search_files: { run: searchFiles },
  git_status: { run: gitStatus },
  git_diff: { run: gitDiff },
  import_file: { run: importFile, unredacted: true },
  write_file: { run: writeFile, changes: true },
  edit_file: { run: editFile, changes: true },
  save_to_folder: { run: saveToFolder, changes: true },
  checkpoint_list: { run: checkpointList },
  checkpoint_restore: { run: checkpointRestore },
}
