/** Whatever ignore rules a folder has, `rg` and the search without it find the same. */
import { randomInt } from 'node:crypto'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { randomFrom } from '../random.fixture.ts'
import { IGNORE_FILES } from '../security/ignore.ts'
import { searchWith } from '../tools/search-files.ts'
import { findBinary } from '../util/exec.ts'
import { openWorkspace } from '../workspace.ts'

/**
 * Each name may become a file or a directory, `a` and `build` included. A space, braces, a leading
 * dot and a letter beyond ASCII are there because rules and globs may treat them differently.
 */
const NAMES = ['a', 'b', 'c.log', 'd.txt', 'build', 'x y', '{z}', 'é', '.h']
const PATTERNS = [...NAMES, '*.log', '*', '**', 'd*', '?', '[ab]', '[!a]', '\\a', 'x\\ ']

/**
 * Unset, zero or not a number gives a random seed; setting the printed one repeats the run.
 */
const seed = Number(process.env.SEED) || randomInt(2 ** 31)
console.log(`SEED=${seed}`)
const random = randomFrom(seed)
const below = (limit: number) => Math.floor(random() * limit)
/**
 * With `most` 3 it gives one to three entries, and the same one may come twice, as in `a/a/b`.
 */
const some = (from: string[], most: number) => Array.from({ length: 1 + below(most) }, () => from[below(from.length)]!)
const rg = await findBinary('rg')
if (!rg) throw new Error('rg is not installed')

let faults = 0
for (let folder = 1; folder <= 200; folder++) {
  const root = await mkdtemp(join(tmpdir(), 'vesk-rules-'))
  try {
    for (let file = 0; file < 25; file++) await put(join(root, ...some(NAMES, 3)), 'needle')
    const rules: Record<string, string[]> = {}
    for (const dir of ['', 'a', 'build']) {
      for (const name of IGNORE_FILES) {
        // `below(4)` is 0 to 3, so an ignore file may also be empty.
        rules[join(dir, name)] = Array.from({ length: below(4) }, makeRule)
        await put(join(root, dir, name), rules[join(dir, name)]!.join('\n'))
      }
    }
    const [withRg, without] = [await search(root, rg), await search(root, null)]
    // The paths are compared as one string, so a different order counts as a fault too.
    if (withRg === without) continue
    faults++
    console.error(`Folder ${folder}:`, rules, `\nwith rg: ${withRg}\nwithout: ${without}`)
  } finally {
    await rm(root, { recursive: true })
  }
}
console.log(`200 folders, ${faults} searched differently`)
process.exit(faults ? 1 : 0)

function makeRule(): string {
  const [negation, anchor, end] = ['!', '/', '/'].map((mark) => random() < 0.3 ? mark : '')
  return `${negation}${anchor}${some(PATTERNS, 2).join('/')}${end}`
}

/** A file may stand where a directory was meant to be: then the folder does without. */
async function put(path: string, content: string): Promise<void> {
  // `mkdir` fails where `a` is a file and `a/b` is wanted, `writeFile` where the path is a
  // directory.
  await mkdir(dirname(path), { recursive: true }).then(() => writeFile(path, content)).catch(() => {})
}

async function search(root: string, program: string | null): Promise<string> {
  const context = { workspace: await openWorkspace(root), policy: 'read', approved: false, signal: new AbortController().signal } as const
  const { matches } = await searchWith(program, { pattern: 'needle', caseSensitive: false }, context)
  return matches.map(({ path }) => path).join(', ')
}
