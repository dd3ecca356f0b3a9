/*
 * Starts an application folder in a Node process of its own and gives the caller a handle on it.
 * The settings travel as JSON in an environment variable, and the controls are reached over the
 * IPC channel. Each control call gets a number and waits in a map until the answer with that
 * number arrives, so answers may come in any order.
 */
import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { ControlAnswer, ControlCall, Controls } from './controls.ts'
import { SETTINGS_VARIABLE } from './settings.ts'
import type { ShellSettings } from './settings.ts'

type Remote<Functions> = {
  [Name in keyof Functions]: Functions[Name] extends (...args: infer Args) => infer Result ? (...args: Args) => Promise<Awaited<Result>> : never
}

export interface StandInShell {
  process: ChildProcess
  /** The desktop around the page, for a test's hands and eyes. */
  desktop: Remote<Controls>
  /**
   * Resolves with the exit code, or with 1 when a signal ended the process and there is none.
   */
  ended: Promise<number>
}

export interface LaunchOptions extends Partial<Omit<ShellSettings, 'appFolder'>> {
  env?: Record<string, string>
  args?: string[]
}

/** Runs an application folder in the stand-in shell. It ends with us, even if we are killed. */
export function launchStandIn(appFolder: string, { env, args = [], ...settings }: LaunchOptions = {}): StandInShell {
  const child = spawn(process.execPath, [
    '--disable-warning=ExperimentalWarning', '--enable-source-maps',
    '--import', fileURLToPath(new URL('register.ts', import.meta.url)),
    join(appFolder, 'desktop', 'main.js'), ...args,
  ], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, ...env, [SETTINGS_VARIABLE]: JSON.stringify({ ...settings, appFolder }) },
  })
  const ended = new Promise<number>((resolve) => child.once('exit', (code) => resolve(code ?? 1)))
  return { process: child, desktop: remoteControls(child), ended }
}

function remoteControls(child: ChildProcess): Remote<Controls> {
  const waiting = new Map<number, (answer: ControlAnswer) => void>()
  let lastId = 0
  child.on('message', (answer: ControlAnswer) => {
    waiting.get(answer.id)?.(answer)
    waiting.delete(answer.id)
  })
  child.once('exit', () => {
    // No answer can come any more, so open calls fail here instead of hanging.
    for (const [id, answer] of waiting) answer({ id, error: 'The shell has ended' })
  })
  const ask = (name: keyof Controls, args: unknown[]) => new Promise((resolve, reject) => {
    const id = ++lastId
    waiting.set(id, ({ value, error }) => error === undefined ? resolve(value) : reject(new Error(error)))
    // A call made after the end is not in that round; it fails through this callback, as the
    // channel is closed.
    child.send({ id, name, args } satisfies ControlCall, (error) => { if (error) reject(error) })
  })
  // Any name becomes a remote call except `then`: with one, `await` would take the proxy for a
  // promise and send a control call of that name.
  return new Proxy({}, { get: (_, name) => name === 'then' ? undefined : (...args: unknown[]) => ask(name as keyof Controls, args) }) as Remote<Controls>
}
