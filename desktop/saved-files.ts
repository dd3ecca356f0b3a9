/*
 * Saves data from the page where the user chooses, and shows saved files in the file manager. The
 * two commands share savedPaths: saveFile adds a path, and revealFile refuses one that isn't
 * there.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { app, dialog, shell } from 'electron'
import type { BrowserWindow, SaveDialogOptions } from 'electron'
import { command, stringArg } from './commands.ts'
import { cleanFileName, extensionFilter } from './file-names.ts'
import { getMainWindow } from './main-window.ts'

/** Only what was saved in this run can be shown, so that the page can't point the file manager anywhere. */
const savedPaths = new Set<string>()

export async function saveFile(window: BrowserWindow | null, name: unknown, data: unknown): Promise<string | null> {
  const bytes = data instanceof ArrayBuffer ? new Uint8Array(data) : data
  // Checked before the dialog opens, so the user isn't asked for a place when there is nothing to
  // write.
  if (!(bytes instanceof Uint8Array)) throw new Error('содержимое файла не пришло')
  const fileName = cleanFileName(name)
  const options: SaveDialogOptions = {
    title: 'Сохранить файл',
    defaultPath: join(app.getPath('downloads'), fileName),
    filters: extensionFilter(fileName),
    // Linux replaces a file without a word otherwise.
    properties: ['showOverwriteConfirmation'],
  }
  const { canceled, filePath } = await (window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options))
  // Null tells the caller that the user cancelled; a failed write rejects instead.
  if (canceled || !filePath) return null
  await writeFile(filePath, bytes)
  // Added only after the write succeeds. The lookup compares exact strings, so the page must hand
  // back the path it was given.
  savedPaths.add(filePath)
  return filePath
}

export function revealFile(path: string): void {
  if (!savedPaths.has(path)) throw new Error('Файл не из этого приложения')
  shell.showItemInFolder(path)
}

command('save_file', ({ name, data }) => saveFile(getMainWindow(), name, data))
command('reveal_file', (args) => revealFile(stringArg(args, 'path')))
