import { existsSync } from 'node:fs'
import { join } from 'node:path'

const NAMES = ['chromium', 'google-chrome', 'google-chrome-stable', 'chromium-browser']
const MAC_PROGRAM = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'

/** The system's Chromium: the setting VESK_CHROMIUM, else the first one found. */
export function chromiumPath(): string {
  const candidates = [
    process.env.VESK_CHROMIUM,
    ...(process.env.PATH ?? '').split(':').flatMap((folder) => NAMES.map((name) => join(folder, name))),
    MAC_PROGRAM,
  ]
  const found = candidates.find((path) => path && existsSync(path))
  if (!found) throw new Error('Chromium is not installed: put it on PATH or name it in VESK_CHROMIUM')
  return found
}

/** Flags that keep a Chromium started by the project quiet and, only as root, able to start. */
export function chromiumFlags(profile: string): string[] {
  return [
    `--user-data-dir=${profile}`,
    '--no-first-run', '--no-default-browser-check', '--disable-background-networking', '--disable-component-update',
    '--disable-sync', '--disable-quic',
    // The last one would ask the user before a page of the app reaches a service on this machine.
    '--disable-features=Translate,MediaRouter,LocalNetworkAccessChecks',
    // The second one keeps a window from warning of the first.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
}
