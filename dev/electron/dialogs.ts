import type * as Electron from 'electron'
import { BrowserWindow } from './browser-window.ts'
import { partOf } from './part.ts'

type Kind = 'save' | 'open' | 'message'

/** What the host asked the user, with the options it gave. */
export const asked: { kind: Kind; options: object }[] = []
/** A test's answers to the next dialogs: chosen paths, or the number of a button. */
export const answers: (string[] | number | null)[] = []

export const dialog = partOf<Electron.Dialog>('dialog', {
  async showSaveDialog(...args: unknown[]) {
    const path = pathsFor('save', args)[0] ?? ''
    return { canceled: !path, filePath: path }
  },
  async showOpenDialog(...args: unknown[]) {
    const filePaths = pathsFor('open', args)
    return { canceled: !filePaths.length, filePaths }
  },
  async showMessageBox(...args: unknown[]) {
    return { response: buttonFor(args), checkboxChecked: false }
  },
  showMessageBoxSync: (...args: unknown[]) => buttonFor(args),
} as Partial<Electron.Dialog>)

function pathsFor(kind: Kind, args: unknown[]): string[] {
  note(kind, args)
  const answer = answers.shift()
  return Array.isArray(answer) ? answer : []
}

/** Who says nothing presses what Escape would. */
function buttonFor(args: unknown[]): number {
  const { cancelId = 0 } = note('message', args) as Electron.MessageBoxOptions
  const answer = answers.shift()
  return typeof answer === 'number' ? answer : cancelId
}

function note(kind: Kind, args: unknown[]): object {
  const options = (args[0] instanceof BrowserWindow ? args[1] : args[0]) as object
  asked.push({ kind, options })
  return options
}
