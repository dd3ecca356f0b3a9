/*
 * Serves the built interface from disk. A path without an extension, or with `.html`, gets the
 * shell page stamped with the configuration and token; other paths are read as files of the build.
 * A file that can't be read gives 404, a shell page that can't be read gives 503.
 */
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { stampShellPage } from '../shell-page.ts'
import { answer, type Answer } from './answer.ts'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8', '.js': 'text/javascript', '.mjs': 'text/javascript', '.css': 'text/css', '.json': 'application/json',
  '.svg': 'image/svg+xml', '.png': 'image/png', '.jpg': 'image/jpeg', '.webp': 'image/webp', '.ico': 'image/x-icon',
  '.woff2': 'font/woff2', '.woff': 'font/woff', '.ttf': 'font/ttf', '.wasm': 'application/wasm', '.txt': 'text/plain; charset=utf-8',
}

const BUILT = fileURLToPath(new URL('../../.output/public', import.meta.url))

/** A file of the built interface, or its shell page for every route. */
export async function siteFile(path: string, config: Record<string, unknown>, userToken?: string): Promise<Answer> {
  const type = extname(path)
  if (!type || type === '.html') return shellPage(config, userToken)
  const file = normalize(join(BUILT, decodeURIComponent(path)))
  // The separator matters: a bare prefix would also let through a sibling folder such as
  // `public-old`.
  if (!file.startsWith(BUILT + sep)) return answer(404, '')
  try {
    // Nuxt puts content hashes into the names under `/_nuxt/`, so these may be kept for a year;
    // the rest is checked again on each use.
    const caching = path.startsWith('/_nuxt/') ? 'max-age=31536000, immutable' : 'no-cache'
    return answer(200, await readFile(file), { 'Content-Type': TYPES[type] ?? 'application/octet-stream', 'Cache-Control': caching })
  } catch {
    return answer(404, '')
  }
}

async function shellPage(config: Record<string, unknown>, userToken?: string): Promise<Answer> {
  try {
    // Read anew for each request, so a fresh build shows without a restart.
    const html = await readFile(join(BUILT, '200.html'), 'utf8')
    return answer(200, stampShellPage(html, config, userToken), { 'Content-Type': TYPES['.html']!, 'Cache-Control': 'no-cache' })
  } catch {
    return answer(503, 'The interface is not built yet: run `npx nuxt build`.', { 'Content-Type': 'text/plain; charset=utf-8' })
  }
}
