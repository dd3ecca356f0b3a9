import { session, systemPreferences } from 'electron'
import type { MediaAccessPermissionRequest } from 'electron'

/** The app's own pages may write to the clipboard and, if the system agrees, hear the microphone. Nobody may do more. */
export function setupPermissions(isAppOrigin: (url: string) => boolean): void {
  session.defaultSession.setPermissionRequestHandler((_, permission, answer, details) => {
    if (!isAppOrigin(details.requestingUrl)) return answer(false)
    if (permission === 'clipboard-sanitized-write') return answer(true)
    if (permission !== 'media' || !isOnlyAudio(details as MediaAccessPermissionRequest)) return answer(false)
    askForMicrophone().then(answer, () => answer(false))
  })
  session.defaultSession.setPermissionCheckHandler((_, permission, origin) =>
    isAppOrigin(origin) && (permission === 'media' || permission === 'clipboard-sanitized-write'))
}

function isOnlyAudio({ mediaTypes = [] }: MediaAccessPermissionRequest): boolean {
  return mediaTypes.length > 0 && mediaTypes.every((type) => type === 'audio')
}

async function askForMicrophone(): Promise<boolean> {
  // Linux asks nobody: there the sound settings decide.
  return process.platform === 'darwin' ? systemPreferences.askForMediaAccess('microphone') : true
}
