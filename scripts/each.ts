import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'
import { root } from './checks.ts'

/** Runs every file with this ending by itself, one after the other; an argument picks those whose path holds it. */
export function runEach(ending: string): never {
  const picked = process.argv[2] ?? ''
  const files = globSync(`{app,code-protocol,desktop,dev,tests}/**/*${ending}`, { cwd: root })
    .filter((path) => path.includes(picked)).sort()
  const failed = files.filter((path) => {
    console.log(`\n── ${path}`)
    return spawnSync(process.execPath, ['--disable-warning=ExperimentalWarning', '--import', './scripts/app-modules.mjs', path], { cwd: root, stdio: 'inherit' }).status !== 0
  })
  if (failed.length) console.error(`\nFailed: ${failed.join(', ')}`)
  process.exit(failed.length ? 1 : 0)
}
