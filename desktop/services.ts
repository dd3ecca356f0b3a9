/*
 * Connects the macOS services menu to the app: the add-on's requests go to openFiles or showQuick.
 */
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { app } from 'electron'
import { openFiles } from './opened-files.ts'
import { showQuick } from './quick-ask.ts'

interface ServicesAddOn {
  register(onRequest: (request: { text?: string; files?: string[] }) => void): void
}

/** The entry "Спросить Vesk Ai" in the services menu of macOS; a native add-on offers it. */
export function setupServices(): void {
  const folder = app.isPackaged ? join(process.resourcesPath, 'native') : join(app.getAppPath(), 'dist-native')
  const path = join(folder, 'vesk-services.node')
  if (process.platform !== 'darwin' || !existsSync(path)) {
    console.warn(`[services] нет нативного модуля ${path} — «Спросить Vesk Ai» в «Службах» не работает`)
    return
  }
  // An import statement can't load a native .node file, so a require function is made for it.
  const addOn = createRequire(import.meta.url)(path) as ServicesAddOn
  addOn.register(({ text, files }) => {
    // Files win when a request has both, and its text is then dropped. Blank text without files
    // does nothing.
    if (files?.length) openFiles(files)
    else if (text?.trim()) showQuick(text)
  })
}
