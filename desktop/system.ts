/*
 * Registers three commands, which answer from Electron and the app's own constants or open a page
 * of the system's settings.
 */
import { app, shell } from 'electron'
import { command } from './commands.ts'
import { APP_VERSION, CONTOUR, VESK_ENDPOINTS } from './identity.ts'

const MICROPHONE_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'

command('system_languages', () => app.getPreferredSystemLanguages())

command('open_microphone_settings', async () => {
  // The address below belongs to macOS, so elsewhere the caller gets an error to show.
  if (process.platform !== 'darwin') throw new Error('Доступ к микрофону настраивается в параметрах звука системы')
  await shell.openExternal(MICROPHONE_SETTINGS)
})

command('app_info', () => ({
  contour: CONTOUR,
  version: APP_VERSION,
  endpoints: VESK_ENDPOINTS,
  userData: app.getPath('userData'),
  node: process.versions.node,
}))
