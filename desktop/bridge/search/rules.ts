import { dirname } from 'node:path'
import type { IgnoreRule, IgnoreStore } from '../security/ignore.ts'
import { IGNORE_FILES } from '../security/ignore.ts'
import { execCommand } from '../util/exec.ts'

const cached = new WeakMap<IgnoreStore, Promise<string>>()

/**
 * The folder's ignore rules as one file for `rg`, whose own reading of them differs from ours.
 * `rg` may skip only what they hide; what it finds beyond that is sifted out later.
 */
export function rulesForRipgrep(rg: string, store: IgnoreStore): Promise<string> {
  const known = cached.get(store) ?? collect(rg, store)
  cached.set(store, known)
  known.catch(() => cached.delete(store))
  return known
}

async function collect(rg: string, store: IgnoreStore): Promise<string> {
  const names = IGNORE_FILES.flatMap((name) => ['--glob', name])
  const args = ['--no-config', '--files', '--no-ignore', '--hidden', '--null', '--no-messages', ...names, '--glob', '!.git']
  const { stdout, stdoutTruncated } = await execCommand(rg, args, { cwd: store.root, timeoutMs: 30_000, maxOutputBytes: 8 * 1024 * 1024 })
  const found = stdout.split('\0').filter(Boolean).map((file) => dirname(file).replace(/^\.$/, ''))
  const dirs = [...new Set(found)].sort((one, other) => depthOf(one) - depthOf(other))

  const lines = ['/**/.git']
  for (const dir of stdoutTruncated ? [] : dirs) {
    for (const rule of await store.rulesFor(dir)) {
      const written = writeRule(dir, rule)
      // Without this exception `rg` would skip too much: let it search everything instead.
      if (!written && rule.negate) return lines[0]!
      if (written) lines.push(...written)
    }
  }
  return lines.join('\n')
}

const depthOf = (dir: string) => dir ? dir.split('/').length : 0

/** Undefined for what the two dialects read differently. */
function writeRule(dir: string, { glob, negate, dirOnly }: IgnoreRule): string[] | undefined {
  const isPlain = !/\\|\[[^\]]*[[^&~]/.test(glob) && !/[[\]]/.test(glob.replace(/\[[^\]]+\]/g, ''))
  if (!isPlain || glob.split('/').some((segment) => segment.includes('**') && segment !== '**')) return undefined
  if (/[\r\n]/.test(dir + glob)) return undefined
  // For `rg` these stand for a byte, so an exception would miss letters beyond ASCII.
  if (negate && /[?[]/.test(glob)) return undefined
  const place = dir && `${dir.replace(/[*?[\]{}\\]/g, '\\$&')}/`
  const path = `/${place}${glob.replace(/[{}]/g, '\\$&')}`.replace(/ $/, '\\ ')
  if (!negate) return [path + (dirOnly ? '/' : '')]
  // An exception holds for everything below as well.
  return [`!${path}${dirOnly ? '/' : ''}`, `!${path}/**`]
}
