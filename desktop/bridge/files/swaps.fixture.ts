import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, readdir, realpath, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { CheckpointRestoreResult, ToolName } from '../../../code-protocol/tools.ts'
import { inTurn } from '../checkpoints/queue.ts'
import { ensureTurnCheckpoint } from '../checkpoints/store.ts'
import { dispatchTool } from '../dispatcher.ts'
import { folderState } from '../folder-state.fixture.ts'
import { putFiles } from '../folder.fixture.ts'
import { setDevicePaths } from '../paths.ts'
import { randomFrom } from '../random.fixture.ts'
import { atOnce } from '../util/at-once.ts'
import { openWorkspace } from '../workspace.ts'

const SWAPPER = fileURLToPath(new URL('swapper.fixture.ts', import.meta.url))

const DIRS = ['dir', 'dir/sub', 'deep/er', 'deep/er/sub']
const FILES = [...DIRS.map((dir) => `${dir}/a.txt`), 'file.txt']

/** Tells what lies outside by its names, contents and sizes. */
const FOREIGN = 'FOREIGN'
const FOREIGN_BYTES = 7777

interface SwapsReport { answered: number; faults: string[] }

/**
 * Plays tools in a folder where links that lead outside take the place of directories and files all the
 * time. Nothing outside may be read, written or deleted.
 */
export async function playSwaps(calls: number, seed: number): Promise<SwapsReport> {
  const top = await realpath(await mkdtemp(join(tmpdir(), 'vesk-swaps-')))
  const [root, outside, data] = [join(top, 'folder'), join(top, 'outside'), join(top, 'data')]
  setDevicePaths({ data, runtime: data })
  const faults: string[] = []
  let answered = 0
  try {
    await putFiles(root, Object.fromEntries(FILES.map((path) => [path, 'own'])))
    await putFiles(outside, Object.fromEntries([...FILES, ...DIRS.map((dir) => `${dir}/${FOREIGN}.txt`)].map((path) => [path, FOREIGN.padEnd(FOREIGN_BYTES)])))
    const before = await allOf(outside)
    const workspace = await openWorkspace(root)
    const { signal } = new AbortController()
    const random = randomFrom(seed)
    const input = Buffer.from('saved')

    // There and back.
    const turn = 'turn:chat:1'
    let next = turn
    const play = async ([tool, params]: Call) => {
      if (tool === 'checkpoint_restore') params = { id: next }
      const { result, blob } = await dispatchTool(tool, params, 'full', workspace, signal, { input }).catch(() => ({ result: null, blob: undefined }))
      if (result) answered++
      if (tool === 'checkpoint_restore') next = next === turn && result ? (result as CheckpointRestoreResult).undoId : turn
      const text = JSON.stringify(result)
      if (text.includes(FOREIGN) || text.includes(`"size":${FOREIGN_BYTES}`) || blob?.includes(FOREIGN)) {
        faults.push(`${tool} ${JSON.stringify(params)} gave away ${text.slice(0, 200)}`)
      }
    }
    await ensureTurnCheckpoint(workspace, 'chat', '1')
    const swapper = spawn(process.execPath, ['--disable-warning=ExperimentalWarning', SWAPPER, root, outside], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
    const ended = once(swapper, 'exit')
    try {
      await atOnce(8, Array.from({ length: calls }, () => anyCall(random, input)), play)
      if (swapper.exitCode !== null) faults.push('The links were no longer swapped')
    } finally {
      swapper.kill()
      await ended
      // Old checkpoints are put away behind the restores.
      await inTurn(workspace.id, async () => {})
    }

    const after = await allOf(outside)
    for (const path of new Set([...Object.keys(before), ...Object.keys(after)])) {
      if (before[path] !== after[path]) faults.push(`${path} outside was ${path in after ? 'written' : 'deleted'}`)
    }
    for (const [path, content] of Object.entries(await folderState(root))) {
      if (content.includes(FOREIGN)) faults.push(`${path} has come from outside`)
    }
  } finally {
    await rm(top, { recursive: true, force: true, maxRetries: 10 })
  }
  return { answered, faults }
}

type Call = [ToolName, Record<string, unknown>]

function anyCall(random: () => number, input: Buffer): Call {
  const one = <T>(from: T[]) => from[Math.floor(random() * from.length)]!
  const made = `${one(DIRS)}/made${Math.floor(random() * 50)}/er`
  const sha256 = createHash('sha256').update(input).digest('hex')
  const common: Call[] = [
    ['write_file', { path: one(FILES), content: `own ${random()}` }],
    ['write_file', { path: `${made}/a.txt`, content: 'own', createDirs: true }],
    ['save_to_folder', { path: `${made}/b.txt`, size: input.length, sha256, overwrite: true }],
    ['edit_file', { path: one(FILES), oldString: 'own', newString: 'my own' }],
    ['read_file', { path: one(FILES) }],
    ['import_file', { path: one(FILES) }],
    ['list_dir', { path: one(DIRS), depth: 2 }],
    ['find_files', { glob: '*.txt' }],
  ]
  // These take far longer.
  const rare: Call[] = [['search_files', { pattern: FOREIGN.toLowerCase() }], ['checkpoint_restore', {}]]
  return one(random() < 0.01 ? rare : common)
}

/** Directories too. */
async function allOf(root: string): Promise<Record<string, string>> {
  const paths = await readdir(root, { recursive: true })
  return { ...Object.fromEntries(paths.map((path) => [path, 'directory'])), ...await folderState(root) }
}
