/** What `search_files` costs beyond `rg` itself, ended at the same limit, over a tree of 50,000 files. */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { searchWith } from '../tools/search-files.ts'
import { findBinary } from '../util/exec.ts'
import { openWorkspace } from '../workspace.ts'

const DIRS = 1000
const FILES_EACH = 50
const ROUNDS = 15

const rg = await findBinary('rg')
const root = await realpath(await mkdtemp(join(tmpdir(), 'vesk-bench-')))
try {
  await makeTree()
  const workspace = await openWorkspace(root)
  const search = (program: string | null, pattern: string) =>
    searchWith(program, { pattern, caseSensitive: false }, { workspace, policy: 'read', approved: false, signal: new AbortController().signal })
  // In no file, in a few, once in each, in every line.
  for (const pattern of ['nowhere to be found', 'needle_77\\b', 'call\\d+\\(4999', 'needle', 'const', 'text']) {
    const runRg = () => rg && execFileSync('sh', ['-c', '"$0" --line-number --ignore-case --regexp "$1" . | head -n 201', rg, pattern], { cwd: root })
    const [plain, own] = await medians(ROUNDS, runRg, () => search(rg, pattern))
    const [without] = await medians(3, () => search(null, pattern))
    console.log(`${pattern}: ratio to rg ${(own! / plain!).toFixed(2)} (${own!.toFixed(0)} to ${plain!.toFixed(0)} ms); without rg ${without!.toFixed(0)} ms`)
  }
} finally {
  await rm(root, { recursive: true, force: true })
}

async function makeTree(): Promise<void> {
  for (let dir = 0; dir < DIRS; dir++) {
    const path = join(root, `module${dir % 40}`, `part${dir}`)
    await mkdir(path, { recursive: true })
    await Promise.all(Array.from({ length: FILES_EACH }, (_, file) => {
      const number = dir * FILES_EACH + file
      const lines = Array.from({ length: 20 + number % 60 }, (_each, line) => `const value${line} = call${line}(${number}, 'text ${line}')`)
      return writeFile(join(path, `file${file}.ts`), `${lines.join('\n')}\n// needle_${number % 1000}\n`)
    }))
  }
  await writeFile(join(root, '.gitignore'), '*.log\n/dist/\n')
}

/** Of each work; they take turns, so that a busy moment of the machine meets all. */
async function medians(rounds: number, ...works: (() => unknown)[]): Promise<number[]> {
  const times = works.map((): number[] => [])
  for (let round = 0; round <= rounds; round++) {
    for (const [index, work] of works.entries()) {
      const started = performance.now()
      try {
        await work()
      } catch {
        // `rg` ends with 1 when it finds nothing.
      }
      // The first round warms up.
      if (round) times[index]!.push(performance.now() - started)
    }
  }
  return times.map((each) => each.sort((one, other) => one - other)[rounds >> 1]!)
}
