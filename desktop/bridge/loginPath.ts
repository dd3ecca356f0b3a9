import { homedir } from 'node:os'
import { IS_LINUX } from './platform.ts'
import { execCommand } from './util/exec.ts'

const MARKER = '__VESK_PATH__'

let loading: Promise<void> | undefined

/**
 * A program started from the desktop doesn't have the `PATH` of the user's terminal:
 * ask the login shell for it, once. Never fails.
 */
export function loadLoginPath(): Promise<void> {
  loading ??= importLoginPath()
  return loading
}

async function importLoginPath(): Promise<void> {
  if (!IS_LINUX && process.platform !== 'darwin') return
  const shell = process.env.SHELL?.startsWith('/') ? process.env.SHELL : IS_LINUX ? '/bin/bash' : '/bin/zsh'
  const run = await execCommand(shell, ['-ilc', `printf '${MARKER}%s${MARKER}' "$PATH"`], {
    cwd: homedir(), timeoutMs: 5000, maxOutputBytes: 64 * 1024, detached: true,
  }).catch(() => undefined)
  const found = run?.stdout.split(MARKER)[1]
  if (found) process.env.PATH = mergePaths(found, process.env.PATH ?? '')
}

export function mergePaths(login: string, current: string): string {
  const dirs = `${login}:${current}`.split(':').filter((dir) => dir.startsWith('/'))
  return [...new Set(dirs)].join(':')
}
