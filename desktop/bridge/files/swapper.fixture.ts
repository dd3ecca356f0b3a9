/** A command that goes on putting links in the place of what is in its folder: the program that `swaps.fixture.ts` starts. */
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const [root, outside] = process.argv.slice(2) as [string, string]
process.chdir(root)
process.on('disconnect', () => process.exit())

const SWAPPED = ['dir', 'deep/er', 'file.txt']
const ROUNDS = 500

swap()

function swap(): void {
  for (const path of SWAPPED) {
    attempt(() => repair(path))
    for (let round = 0; round < ROUNDS; round++) {
      attempt(() => renameSync(path, `${path}.own`))
      attempt(() => renameSync(`${path}.far`, path))
      attempt(() => renameSync(path, `${path}.far`))
      attempt(() => renameSync(`${path}.own`, path))
    }
  }
  setImmediate(swap)
}

/** The host changes the same files at the same time. */
function attempt(work: () => void): void {
  try {
    work()
  } catch {
    // The next round may do better.
  }
}

/** A restore may have removed any of them. */
function repair(path: string): void {
  rmSync(`${path}.far`, { recursive: true, force: true })
  mkdirSync('deep', { recursive: true })
  symlinkSync(join(outside, path), `${path}.far`)
  if (existsSync(path)) return rmSync(`${path}.own`, { recursive: true, force: true })
  const isFile = path.endsWith('.txt')
  if (!isFile) mkdirSync(`${path}.own/sub`, { recursive: true })
  writeFileSync(`${path}.own${isFile ? '' : '/a.txt'}`, 'own')
  renameSync(`${path}.own`, path)
}
