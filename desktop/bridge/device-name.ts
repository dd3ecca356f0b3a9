import { hostname } from 'node:os'
import { IS_LINUX, PLATFORM_LABEL } from './platform.ts'
import { execCommand } from './util/exec.ts'

/** The name that the user gave this computer, and the app's. */
export async function defaultDeviceName(): Promise<string> {
  return `${await computerName() || PLATFORM_LABEL} · Vesk Ai для ${PLATFORM_LABEL}`
}

async function computerName(): Promise<string> {
  const [program, args] = IS_LINUX ? ['hostnamectl', ['--pretty']] as const : ['/usr/sbin/scutil', ['--get', 'ComputerName']] as const
  const run = await execCommand(program, [...args], { cwd: '/', timeoutMs: 2000, maxOutputBytes: 4096 }).catch(() => undefined)
  if (run?.code !== 0) return hostname().replace(/\.local$/, '')
  return run.stdout.trim() || hostname()
}
