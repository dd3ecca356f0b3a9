import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// Asking must be over before the lock's answer is given, and Node has no socket that waits.
const ASK = `require('node:net').connect(process.argv[1]).on('connect', () => process.exit(0)).on('error', () => process.exit(1))`

/** True for the first process with this data folder; a later one tells the first and gets false. */
export function takeInstanceLock(dataFolder: string, onSecondInstance: () => void): boolean {
  const name = createHash('sha256').update(dataFolder).digest('hex').slice(0, 16)
  const socket = join(tmpdir(), `vesk-stand-in-${name}.sock`)
  if (existsSync(socket)) {
    if (someoneAnswers(socket)) return false
    rmSync(socket, { force: true })
  }
  const server = createServer((connection) => {
    connection.on('error', () => {}).end()
    onSecondInstance()
  })
  server.listen(socket).unref()
  process.once('exit', () => rmSync(socket, { force: true }))
  return true
}

function someoneAnswers(socket: string): boolean {
  try {
    execFileSync(process.execPath, ['-e', ASK, socket], { stdio: 'ignore', timeout: 5000 })
    return true
  } catch {
    return false
  }
}
