import { createHash } from 'node:crypto'
import { globSync, existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildInterface, root, type Outcome } from './checks.ts'

const INPUTS = ['app/**', 'code-protocol/**', 'public/**', 'nuxt.config.ts', 'package-lock.json']
const stamp = join(root, '.output', 'built-from')

/** Builds the interface unless the last build was made from just these files. */
export async function buildIfStale(onStale = () => {}): Promise<Outcome | undefined> {
  const source = fingerprint()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === source) return
  onStale()
  rmSync(stamp, { force: true })
  const outcome = await buildInterface()
  if (!outcome.failed) writeFileSync(stamp, source)
  return outcome
}

function fingerprint(): string {
  const hash = createHash('sha256').update(`${process.env.VESK_TARGET}|${process.env.VESK_DEV_PAGES}`)
  for (const path of globSync(INPUTS, { cwd: root }).sort()) {
    const { mtimeMs, size } = statSync(join(root, path))
    hash.update(`${path}|${mtimeMs}|${size}\n`)
  }
  return hash.digest('hex')
}
