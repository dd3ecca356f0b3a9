import { realpathSync } from 'node:fs'
import { sep } from 'node:path'

/** The file that this program came from, if that is an AppImage. It runs from a folder that is gone after it ends. */
export const APP_IMAGE = ownAppImage(process.env, process.execPath)

/** Whatever an AppImage starts inherits its variables: in a terminal that is one, they name the terminal. */
export function ownAppImage({ APPIMAGE, APPDIR = '' }: NodeJS.ProcessEnv, program: string): string | undefined {
  try {
    return program.startsWith(realpathSync(APPDIR) + sep) ? APPIMAGE : undefined
  } catch {
    // That folder is gone, or there never was one.
  }
}
