/** A command that goes on putting links in the place of what is in its folder: the program that `swaps.fixture.ts` starts. */
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const [root, outside] = process.argv.slice(2) as [string, string]
process.chdir(root)
process.on('disconnect', () => process.exit())

const SWAPPED = ['dir', 'deep/er', 'file.txt']
/** Between two looks at the parent and at what a restore has left. */
const ROUNDS = 500

swap()

function swap(): void {
  for (const path of SWAPPED) {
    repair(path)
    for (let round = 0; round < ROUNDS; round++) {
      move(path, `${path}.own`)
      move(`${path}.far`, path)
      move(path, `${path}.far`)
      move(`${path}.own`, path)
    }
  }
  setImmediate(swap)
}

function move(from: string, to: string): void {
  try {
    renameSync(from, to)
  } catch {
    // The host has just removed one of them, or put it there.
  }
}

function repair(path: string): void {
  rmSync(`${path}.far`, { recursive: true, force: true })
  mkdirSync('deep', { recursive: true })
  symlinkSync(join(outside, path), `${path}.far`)
  if (existsSync(path)) return rmSync(`${path}.own`, { recursive: true, force: true })
  const isFile = path.endsWith('.txt')
  if (!isFile) mkdirSync(`${path}.own/sub`, { recursive: true })
  writeFileSync(`${path}.own${isFile ? '' : '/a.txt'}`, 'own')
  move(`${path}.own`, path)
}
