/*
 * Keeps the compressed script that the first screen needs under a limit. During the build, the
 * manifest is followed from the needed sources through their imports, and the script files found
 * are noted in `.cache`. After the build, each noted file is compressed by itself and the sizes
 * are added up, so the weighing relies on a list from the same build.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Outcome } from './checks.ts'

const ROOT = join(import.meta.dirname, '..')
const LIST = join(ROOT, '.cache', 'first-screen.json')
const LIMIT = 300 * 1024

interface Chunk { file: string; isEntry?: boolean; imports?: string[] }

/** Called by the build: notes the scripts without which a user who opens the app in Russian sees nothing. */
export function noteFirstScreen(manifest: Record<string, Chunk>): void {
  const isNeeded = (source: string) => manifest[source]!.isEntry
    || ['pages/index.vue', 'layouts/next.vue'].includes(source) || source.startsWith('locales/ru/') || source.includes('/@nuxt/icon/')
  const needed = new Set<string>()
  // The set keeps shared chunks from counting twice and ends the walk where imports form a circle.
  // Only `imports` is followed, so what loads on demand stays out.
  const take = (source: string) => {
    if (needed.has(source)) return
    needed.add(source)
    manifest[source]!.imports?.forEach(take)
  }
  Object.keys(manifest).filter(isNeeded).forEach(take)
  const scripts = [...needed].map((source) => manifest[source]!.file).filter((file) => file.endsWith('.js'))
  mkdirSync(join(ROOT, '.cache'), { recursive: true })
  writeFileSync(LIST, JSON.stringify(scripts))
}

/** After a build: what has to come over the wire before the first screen stands. */
export function weighFirstScreen(): Outcome {
  const scripts = JSON.parse(readFileSync(LIST, 'utf8')) as string[]
  const sizes = scripts.map((file) => ({ file, size: gzipSync(readFileSync(join(ROOT, '.output/public/_nuxt', file))).length }))
  const total = sizes.reduce((sum, { size }) => sum + size, 0)
  // Compared in bytes, while the texts are rounded: 307,300 bytes is over the limit of 307,200 and
  // still reads as 300 KB.
  const isLight = total <= LIMIT
  const largest = sizes.sort((a, b) => b.size - a.size).slice(0, 8).map(({ file, size }) => `${inKilobytes(size)}  ${file}`)
  return {
    name: `first screen (${inKilobytes(total)} of script)`, passed: isLight ? 1 : 0, failed: isLight ? 0 : 1,
    output: `The first screen may cost ${inKilobytes(LIMIT)} of compressed script. Load on first use what it can do without.\n${largest.join('\n')}`,
  }
}

function inKilobytes(bytes: number): string {
  return `${Math.round(bytes / 1024)} KB`
}
