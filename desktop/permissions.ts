import { session, systemPreferences } from 'electron'
import type { MediaAccessPermissionRequest } from 'electron'

/** What the app's own pages may do without a question. */
const GRANTED = ['clipboard-sanitized-write', 'fullscreen']

/** Beyond that they may hear the microphone, if the system agrees. Nobody else may do anything. */
export function setupPermissions(isAppOrigin: (url: string) => boolean): void {
  session.defaultSession.setPermissionRequestHandler((_, permission, answer, details) => {
    if (!isAppOrigin(details.requestingUrl)) return answer(false)
    if (GRANTED.includes(permission)) return answer(true)
    if (permission !== 'media' || !isOnlyAudio(details as MediaAccessPermissionRequest)) return answer(false)
    askForMicrophone().then(answer, () => answer(false))
  })
  session.defaultSession.setPermissionCheckHandler((_, permission, origin) =>
    isAppOrigin(origin) && (permission === 'media' || GRANTED.includes(permission)))
}

function isOnlyAudio({ mediaTypes = [] }: MediaAccessPermissionRequest): boolean {
  return mediaTypes.length > 0 && mediaTypes.every((type) => type === 'audio')
}

async function askForMicrophone(): Promise<boolean> {
  // Linux asks nobody: there the sound settings decide.
  return process.platform === 'darwin' ? systemPreferences.askForMediaAccess('microphone') : true
}
