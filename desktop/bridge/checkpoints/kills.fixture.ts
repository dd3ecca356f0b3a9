/*
 * Starts a host process on a temporary folder, kills it after a random time and checks what it
 * leaves behind. Each round compares three states of the folder: before the host, after the kill
 * and after a restore. The parent and its hosts share one data directory, which is how the
 * checkpoint of a killed host can be found and restored here. Faults are collected rather than
 * thrown, so one run reports them all.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { folderState } from '../folder-state.fixture.ts'
import { setDevicePaths } from '../paths.ts'
import { randomFrom } from '../random.fixture.ts'
import { openWorkspace } from '../workspace.ts'
import { fileNames, isWholePage, pageOf } from './pages.fixture.ts'
import { inTurn } from './queue.ts'
import { listCheckpoints, restoreCheckpoint } from './store.ts'

const HOST = fileURLToPath(new URL('killed-host.fixture.ts', import.meta.url))

/** So long after its start a host is killed at the latest. */
const LONGEST_LIFE_MS = 1500

interface KillsReport { restored: number; faults: string[] }

/**
 * Kills a host at any moment of a write, an edit or a restore. Each time every file must be whole, and
 * the next host must be able to put the folder back exactly.
 */
export async function playKills(kills: number, seed: number): Promise<KillsReport> {
  const random = randomFrom(seed)
  const top = await realpath(await mkdtemp(join(tmpdir(), 'vesk-kills-')))
  const [root, data] = [join(top, 'folder'), join(top, 'data')]
  setDevicePaths({ data, runtime: data })
  const faults: string[] = []
  let restored = 0
  try {
    for (const path of fileNames) {
      await mkdir(dirname(join(root, path)), { recursive: true })
      await writeFile(join(root, path), pageOf(path, 'start'))
    }
    await writeFile(join(root, '.gitignore'), 'other\n')
    const workspace = await openWorkspace(root)
    for (let kill = 1; kill <= kills; kill++) {
      const before = await folderState(root)
      // The kill's number becomes the turn id, from which the id of its checkpoint is built below.
      // A draw of 0.4 lets the host live 600 ms.
      await runAndKill([root, data, String(kill)], random() * LONGEST_LIFE_MS)

      const after = await folderState(root)
      // The page starts after the first space of a state entry; what stands before it is cut off.
      const torn = Object.entries(after).filter(([path, content]) => fileNames.includes(basename(path)) && !isWholePage(content.slice(content.indexOf(' ') + 1)))
      for (const [path] of torn) faults.push(`kill ${kill}: ${path} is torn`)

      const id = `turn:chat:${kill}`
      // A kill may come before the host has taken its checkpoint. Then nothing is restored, but
      // the folder must still equal its state before.
      const isTaken = (await listCheckpoints(workspace)).some((checkpoint) => checkpoint.id === id)
      if (isTaken) {
        await restoreCheckpoint(workspace, id)
        restored++
      }
      const now = await folderState(root)
      // Paths of both states are compared, so a file left over counts as much as one that is
      // missing.
      for (const path of new Set([...Object.keys(before), ...Object.keys(now)])) {
        if (before[path] !== now[path]) faults.push(`kill ${kill}: ${path} did not come back`)
      }
    }
    // Old checkpoints are put away behind the restores.
    await inTurn(workspace.id, async () => {})
  } finally {
    await rm(top, { recursive: true, force: true, maxRetries: 10 })
  }
  return { restored, faults }
}

async function runAndKill(args: string[], life: number): Promise<void> {
  const host = spawn(process.execPath, ['--disable-warning=ExperimentalWarning', HOST, ...args], { stdio: ['ignore', 'pipe', 'inherit'] })
  // Listens from the start, since an exit that came before the listener would be missed and the
  // last wait would hang.
  const ended = once(host, 'exit')
  // The host's life is counted from its first output, so its startup time doesn't eat into it.
  await Promise.race([once(host.stdout, 'data'), ended])
  await Promise.race([wait(life), ended])
  // The host loops without end, so an exit code here means that it failed before the kill.
  if (host.exitCode !== null) throw new Error(`The host ended by itself with ${host.exitCode}`)
  host.kill('SIGKILL')
  await ended
}
