import { app } from 'electron'
import { command, emit } from './commands.ts'
import { showMainWindow } from './main-window.ts'
import { readOpenedFiles } from './read-opened-files.ts'

/** Files that the user opened with the app, until the page takes them. */
let waiting: string[] = []

/** From before the app is ready, so that the files it was started with are there too. */
export function listenOpenFiles(): void {
  app.on('open-file', (event, path) => {
    event.preventDefault()
    waiting.push(path)
    if (app.isReady()) announce()
  })
}

export function openFiles(paths: string[]): void {
  waiting.push(...paths)
  announce()
}

export function hasPendingFiles(): boolean {
  return waiting.length > 0
}

command('open_files_take', () => {
  const paths = waiting
  waiting = []
  return readOpenedFiles(paths)
})

function announce(): void {
  showMainWindow()
  emit('app://open-files')
}
