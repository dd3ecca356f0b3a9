import { spawn } from 'node:child_process'
import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { pipeline, Readable } from 'node:stream'
import type { OutputStream } from '../calls.ts'

export interface ExecOptions {
  cwd: string
  /** The whole environment; absent: the host's own. */
  env?: NodeJS.ProcessEnv
  /** Written to the standard input, which is closed otherwise. */
  input?: Buffer | string | Readable
  /** Of each output stream the last bytes are kept. */
  maxOutputBytes: number
  timeoutMs: number
  signal?: AbortSignal
  /** A process group of its own, so that a kill reaches everything that the program started. */
  detached?: boolean
  /** The program's next output waits for what this gives. */
  onOutput?: (stream: OutputStream, chunk: Buffer) => void | Promise<void>
}

export interface ExecResult {
  /** null: ended by a signal, as every kill from here does. */
  code: number | null
  stdout: string
  stderr: string
  timedOut: boolean
  stdoutTruncated: boolean
  stderrTruncated: boolean
}

/** Searched after `PATH`: programs started from the desktop often lack them there. */
const EXTRA_DIRS = ['/opt/homebrew/bin', '/usr/local/bin']

/** After a kill, processes that escaped it may hold the output open: don't wait longer for them. */
const CLOSE_AFTER_KILL_MS = 500

/** Runs a program without a shell. Rejects only when it can't be started. */
export function execCommand(program: string, args: string[], options: ExecOptions): Promise<ExecResult> {
  const { cwd, env = process.env, input, maxOutputBytes, timeoutMs, signal, detached = false, onOutput } = options
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { cwd, env, detached, stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'] })
    const stdout = new TailBuffer(maxOutputBytes)
    const stderr = new TailBuffer(maxOutputBytes)
    let timedOut = false
    let isKilled = false
    let closing: NodeJS.Timeout | undefined

    const kill = () => {
      isKilled = true
      try {
        if (detached && child.pid) process.kill(-child.pid, 'SIGKILL')
        else child.kill('SIGKILL')
      } catch {
        // Already gone.
      }
      if (child.exitCode !== null || child.signalCode !== null) stopReading()
    }
    const stopReading = () => {
      closing ??= setTimeout(() => {
        child.stdout!.destroy()
        child.stderr!.destroy()
      }, CLOSE_AFTER_KILL_MS)
    }
    const timer = setTimeout(() => {
      timedOut = true
      kill()
    }, timeoutMs)
    const settle = () => {
      clearTimeout(timer)
      clearTimeout(closing)
      signal?.removeEventListener('abort', kill)
    }

    child.on('error', (error) => {
      if (child.pid !== undefined) return
      settle()
      reject(error)
    })
    child.on('exit', () => {
      if (isKilled) stopReading()
    })
    child.on('close', (code) => {
      settle()
      resolve({
        code,
        stdout: stdout.toString(),
        stderr: stderr.toString(),
        timedOut,
        stdoutTruncated: stdout.truncated,
        stderrTruncated: stderr.truncated,
      })
    })
    const read = (output: Readable, name: OutputStream, tail: TailBuffer) => output.on('data', (chunk: Buffer) => {
      tail.push(chunk)
      const isTaken = onOutput?.(name, chunk)
      if (!isTaken) return
      output.pause()
      const resume = () => output.resume()
      isTaken.then(resume, resume)
    })
    read(child.stdout!, 'stdout', stdout)
    read(child.stderr!, 'stderr', stderr)
    // A program may end without reading its input.
    child.stdin?.on('error', () => {})
    if (input instanceof Readable) pipeline(input, child.stdin!, () => {})
    else child.stdin?.end(input)

    signal?.addEventListener('abort', kill, { once: true })
    if (signal?.aborted) kill()
  })
}

/** Keeps the last bytes of a stream. */
export class TailBuffer {
  readonly limit: number
  truncated = false
  size = 0
  private chunks: Buffer[] = []

  constructor(limit: number) {
    this.limit = limit
  }

  push(chunk: Buffer): void {
    this.chunks.push(chunk)
    this.size += chunk.length
    let dropped = 0
    while (this.size > this.limit) {
      this.truncated = true
      const excess = this.size - this.limit
      const first = this.chunks[dropped]!
      if (first.length <= excess) dropped++
      else this.chunks[dropped] = first.subarray(excess)
      this.size -= Math.min(first.length, excess)
    }
    if (dropped) this.chunks.splice(0, dropped)
  }

  toString(): string {
    return Buffer.concat(this.chunks).toString('utf8')
  }
}

/** The first program of that name that this user may run; `skip` passes a candidate over. */
export async function findBinary(name: string, skip?: (path: string) => Promise<boolean>): Promise<string | null> {
  const dirs = new Set([...(process.env.PATH ?? '').split(delimiter), ...EXTRA_DIRS].filter(Boolean))
  for (const dir of dirs) {
    const path = join(dir, name)
    if (await isProgram(path) && !await skip?.(path)) return path
  }
  return null
}

async function isProgram(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK)
    return (await stat(path)).isFile()
  } catch {
    return false
  }
}
