import { spawn, spawnSync } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { root } from './checks.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const FETCH_LIMIT_MS = 5 * 60 * 1000
const electronFolder = join(root, 'node_modules', 'electron')
const lastFailure = join(root, '.cache', 'electron-not-fetched')

/** The path of Electron's program, fetched when it isn't there yet; nothing where it can't be had. */
export function electronProgram(): string | undefined {
  const known = installedProgram()
  if (known) return known
  // Without a network a try can take long, so it isn't repeated at each start.
  if (existsSync(lastFailure) && Date.now() - statSync(lastFailure).mtimeMs < DAY_MS) return
  console.log('Fetching Electron…')
  spawnSync(process.execPath, [join(electronFolder, 'install.js')], { stdio: 'ignore', timeout: FETCH_LIMIT_MS })
  const fetched = installedProgram()
  if (!fetched) {
    mkdirSync(join(root, '.cache'), { recursive: true })
    writeFileSync(lastFailure, '')
  }
  return fetched
}

export function launchElectron(program: string, appFolder: string, env: Record<string, string>): ChildProcess {
  return spawn(program, [
    '--require', fileURLToPath(new URL('end-with-parent.cjs', import.meta.url)),
    // Chromium refuses to start as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // Else a page must ask before it reaches a service on this machine, and the host refuses what it doesn't know.
    '--disable-features=LocalNetworkAccessChecks',
    appFolder,
  ], { stdio: ['ignore', 'inherit', 'inherit', 'pipe'], env: { ...process.env, ...env } })
}

function installedProgram(): string | undefined {
  const name = join(electronFolder, 'path.txt')
  if (!existsSync(name)) return
  const program = join(electronFolder, 'dist', readFileSync(name, 'utf8'))
  return existsSync(program) ? program : undefined
}
