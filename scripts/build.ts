import { createHash } from 'node:crypto'
import { existsSync, globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildInterface, root, type Outcome } from './checks.ts'

const INPUTS = ['app/**', 'code-protocol/**', 'public/**', 'nuxt.config.ts', 'package-lock.json']
const stamp = join(root, '.output', 'built-from')

export async function build(): Promise<Outcome> {
  const source = fingerprint()
  rmSync(stamp, { force: true })
  // Pages for developers belong to every build but those that are packed for users.
  const outcome = await buildInterface({ VESK_DEV_PAGES: '1' })
  if (!outcome.failed) writeFileSync(stamp, source)
  return outcome
}

/** Builds the interface unless the last build was made from just these files. */
export async function buildIfStale(onStale = () => {}): Promise<Outcome | undefined> {
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === fingerprint()) return undefined
  onStale()
  return build()
}

function fingerprint(): string {
  const hash = createHash('sha256').update(String(process.env.VESK_TARGET))
  for (const path of globSync(INPUTS, { cwd: root, exclude: ['**/*.test.ts'] }).sort()) {
    const { mtimeMs, size } = statSync(join(root, path))
    hash.update(`${path}|${mtimeMs}|${size}\n`)
  }
  return hash.digest('hex')
}
