// Plain Node without packages: this runs on a fresh clone, before anything is installed.
import { spawn } from 'node:child_process'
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
const stamp = join(root, 'node_modules', '.vesk-packages')

/** Does nothing when nothing changed. */
export async function setUp() {
  await installPackages()
  await installSystemPrograms()
}

const parent = process.ppid
const KILL_AFTER_MS = 5000

/** Runs a program to its end and gives its exit code. Once we are asked to end, or whoever started us is gone, nothing follows it. */
export function runToEnd(program, args, options) {
  // A group of its own, so that whatever the program starts can be told to end as well.
  const child = spawn(program, args, { cwd: root, detached: true, ...options })
  const kill = (signal) => {
    try { process.kill(-child.pid, signal) } catch { /* All have ended. */ }
  }
  let isEnding = false
  const end = () => {
    if (isEnding) return
    isEnding = true
    kill('SIGTERM')
    setTimeout(kill, KILL_AFTER_MS, 'SIGKILL')
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.on(signal, end)
  const watch = setInterval(() => { if (process.ppid !== parent) end() }, 500)
  return new Promise((resolve, reject) => {
    child.on('error', reject)
    child.on('exit', (code) => {
      clearInterval(watch)
      for (const signal of signals) process.off(signal, end)
      if (isEnding) process.exit(code ?? 1)
      resolve(code ?? 1)
    })
  })
}

async function installPackages() {
  const wanted = createHash('sha256').update(readFileSync(join(root, 'package-lock.json'))).digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing packages…')
  const code = await runToEnd('npm', ['ci', '--loglevel=error'], { stdio: ['ignore', 'inherit', 'inherit'] })
  if (code !== 0) process.exit(code)
  writeFileSync(stamp, wanted)
}

async function installSystemPrograms() {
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
  await runToEnd('apt-get', ['update', '-qq'], quiet)
  const code = await runToEnd('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet)
  if (code !== 0) process.exit(code)
}

function isOnPath(name) {
  return (process.env.PATH ?? '').split(':').some((folder) => folder && existsSync(join(folder, name)))
}
