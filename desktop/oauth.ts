/*
 * Starts or cancels a sign-in; its result reaches the page before the window is shown.
 */
import { command, emit } from './commands.ts'
import { beginOAuth, cancelOAuth } from './loopback-sign-in.ts'
import { showMainWindow } from './main-window.ts'

command('oauth_begin', () => beginOAuth((result) => {
  emit('oauth://result', result)
  showMainWindow()
}))
command('oauth_cancel', cancelOAuth)
