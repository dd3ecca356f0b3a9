import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { buildSync } from 'esbuild'

let runtime: string | undefined

/** The text that Chromium runs in each new document, so that the window's preload script finds its `electron`. */
export function pageScript(bindingName: string, preload: string, inSubFrames: boolean): string {
  runtime ??= buildSync({
    entryPoints: [fileURLToPath(new URL('page-side.ts', import.meta.url))],
    bundle: true, format: 'iife', globalName: 'pageSide', write: false, target: 'esnext',
  }).outputFiles[0]!.text
  const start = `pageSide.runPreload(${JSON.stringify(bindingName)},${JSON.stringify(process.platform)},function(require,module,exports,process){${readFileSync(preload, 'utf8')}\n})`
  return `(()=>{${inSubFrames ? '' : `if(window!==top){delete globalThis[${JSON.stringify(bindingName)}];return}`}${runtime}\n${start}})()`
}
