// Plain Node without packages: this runs on a fresh clone, before anything is installed.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The programs of the system that the project calls, each with its Debian package. */
const SYSTEM_PROGRAMS = [
  { names: ['chromium', 'google-chrome', 'chromium-browser'], debian: 'chromium' },
  { names: ['rg'], debian: 'ripgrep' },
  { names: ['bwrap'], debian: 'bubblewrap', only: 'linux' },
]

export const root = fileURLToPath(new URL('..', import.meta.url))
const stamp = join(root, 'node_modules', '.vesk-setup')

export function setUp() {
  installPackages()
  installSystemPrograms()
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .update(readFileSync(join(root, 'package.json')))
    .digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing packages…')
  const npm = spawnSync('npm', ['ci', '--loglevel=error'], { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] })
  if (npm.status !== 0) process.exit(npm.status ?? 1)
  writeFileSync(stamp, wanted)
}

function installSystemPrograms() {
  const missing = SYSTEM_PROGRAMS
    .filter(({ only, names }) => (!only || only === process.platform) && !names.some(isOnPath))
    .map(({ debian }) => debian)
  if (!missing.length) return

  const isRootOnDebian = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  if (!isRootOnDebian) {
    const command = process.platform === 'darwin' ? 'brew install' : 'sudo apt-get install'
    console.warn(`These programs are missing: ${missing.join(', ')}. To install them: ${command} ${missing.join(' ')}`)
    return
  }
  console.log(`Installing ${missing.join(', ')}…`)
  const quiet = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  execFileSync('apt-get', ['update', '-qq'], quiet)
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet)
}

function isOnPath(name) {
  return (process.env.PATH ?? '').split(':').some((folder) => folder && existsSync(join(folder, name)))
}
