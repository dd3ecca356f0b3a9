import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type * as Electron from 'electron'
import { BrowserWindow } from './browser-window.ts'
import { partOf } from './part.ts'
import { settings } from './settings.ts'

type Kind = 'save' | 'open' | 'message'

/** What the host asked the user, with the options it gave. */
export const asked: { kind: Kind; options: object }[] = []
/** A test's answers to the next dialogs: chosen paths, or the number of a button. */
export const answers: (string[] | number | null)[] = []

export const dialog = partOf<Electron.Dialog>('dialog', {
  async showSaveDialog(...args: unknown[]) {
    const [filePath = ''] = await choose('save', note('save', args))
    return { canceled: !filePath, filePath }
  },
  async showOpenDialog(...args: unknown[]) {
    const filePaths = await choose('open', note('open', args))
    return { canceled: !filePaths.length, filePaths }
  },
  async showMessageBox(...args: unknown[]) {
    return { response: buttonFor(note('message', args)), checkboxChecked: false }
  },
} as Partial<Electron.Dialog>)

function note(kind: Kind, args: unknown[]): object {
  const options = (args[0] instanceof BrowserWindow ? args[1] : args[0]) as object
  asked.push({ kind, options })
  return options
}

async function choose(kind: 'save' | 'open', options: Electron.SaveDialogOptions & Electron.OpenDialogOptions): Promise<string[]> {
  const answer = answers.shift()
  if (answer !== undefined) return Array.isArray(answer) ? answer : []
  return settings.isHeadless ? [] : askOnScreen(kind, options)
}

/** Who says nothing presses what Escape would. */
function buttonFor({ cancelId = 0 }: { cancelId?: number }): number {
  const answer = answers.shift()
  return typeof answer === 'number' ? answer : cancelId
}

/** A person at a real screen gets the chooser that most Linux desktops have. Without it a file goes where it was offered. */
async function askOnScreen(kind: 'save' | 'open', { title = '', defaultPath = '', properties = [] }: Electron.SaveDialogOptions & Electron.OpenDialogOptions): Promise<string[]> {
  const flags = [kind === 'save' && '--save', properties.includes('openDirectory' as never) && '--directory'].filter((flag) => flag !== false)
  try {
    const { stdout } = await promisify(execFile)('zenity', ['--file-selection', `--title=${title}`, `--filename=${defaultPath}`, ...flags])
    return stdout.trim().split('\n').filter(Boolean)
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    return isMissing && kind === 'save' ? [defaultPath] : []
  }
}
