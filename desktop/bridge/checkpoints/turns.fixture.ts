/*
 * Plays random histories against the real checkpoint code and checks each restore against a model.
 * `playTurns` sets up one temporary top folder and runs a `Play` per seed, one after another,
 * because they share the device paths and the replaced `console.error`. A `Play` mixes edits, tool
 * calls and restores; before a checkpoint can be taken it keeps a `Moment` of the folder under
 * that checkpoint's id, and after a restore it hands the moments since then to `findFaults`.
 */
import * as fs from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { dispatchTool } from '../dispatcher.ts'
import type { ToolFailure } from '../errors.ts'
import { git } from '../folder.fixture.ts'
import { setDevicePaths } from '../paths.ts'
import { randomFrom } from '../random.fixture.ts'
import { openWorkspace, type Workspace } from '../workspace.ts'
import { findFaults, Moment, readFolder } from './moments.fixture.ts'
import { inTurn } from './queue.ts'
import { listCheckpoints, restoreCheckpoint } from './store.ts'

/**
 * Few names, and the rules below match many of them, so paths collide and rules take effect. Some
 * look like options, patterns or pathspecs to git.
 */
const NAMES = ['a', 'b', 'c.log', 'd.txt', 'out', 'local.json', 'книга', 'x y', '-dash', '[a]', '#a', '!a', '*', ':(top)a', '__proto__', 'git~1', '.gitx', 'a.lock', '😀', 'e\u0301']
/** No tool takes these. */
const WILD_NAMES = ['two\nlines', '"quoted"', 'end ', 'back\\slash', '\t', '~a', '\u007F', 'я'.repeat(127), '.GIT']
const RULES = ['a', 'b/', 'out', 'out/', '*.log', '*.json', '/d.txt', '!c.log', '*', '!*/', 'к*', '[ab]', '**/a', 'out/*', '!out/a', '.gitignore', '\\#a', 'x y']
const MODES = [0o600, 0o640, 0o644, 0o664, 0o666, 0o700, 0o711, 0o744, 0o755, 0o777, 0o4755]
const LONG_AGO = new Date(2020, 0)

/**
 * Random turns of the assistant, edits by the user in between, and restores forwards and back, each time
 * in a new folder. After every restore each byte and mode is compared with a model that remembers all.
 */
export async function playTurns(sequences: number, seed: number): Promise<{ restores: number; faults: string[] }> {
  const top = fs.realpathSync(fs.mkdtempSync(join(tmpdir(), 'vesk-turns-')))
  // Set before a workspace is opened, so that the shadow repositories land under `top` and go with
  // it at the end.
  setDevicePaths({ data: join(top, 'data'), runtime: join(top, 'data') })
  git(top, 'init', '-q', '--bare', 'rules')
  const faults: string[] = []
  let restores = 0
  // What can't be recorded costs no call, only a line in the log.
  const { error } = console
  // A logged failure therefore counts as a fault. It stands without a seed, unlike the faults of a
  // play.
  console.error = (...texts: unknown[]) => faults.push(texts.join(' '))
  // Seed 700 with 3 sequences plays 700, 701 and 702; `playTurns(1, 701)` plays the middle one
  // again.
  for (let sequence = seed; sequence < seed + sequences; sequence++) {
    const play = new Play(top, sequence)
    await play.run().catch((error: Error) => play.faults.push(error.stack ?? String(error)))
    restores += play.restores
    faults.push(...play.faults.map((fault) => `SEED=${sequence}: ${fault}`))
  }
  console.error = error
  fs.rmSync(top, { recursive: true, force: true })
  return { restores, faults }
}

/**
 * One history in one folder. Its choices come from `random`, so a draw that is added, dropped or
 * moved changes what a known seed plays.
 */
class Play {
  restores = 0
  readonly faults: string[] = []
  private readonly root: string
  private readonly rules: string
  private readonly random: () => number
  /**
   * By checkpoint id. Insertion order has to be the order of the checkpoints, since `restore`
   * slices by it and `callTool` takes the last as the newest.
   */
  private readonly moments = new Map<string, Moment>()
  private workspace!: Workspace
  private turn = 1

  constructor(top: string, seed: number) {
    this.root = join(top, `folder-${seed}`)
    this.rules = join(top, 'rules')
    this.random = randomFrom(seed)
  }

  async run(): Promise<void> {
    fs.mkdirSync(this.root)
    git(this.root, 'init', '-q')
    this.workspace = await openWorkspace(this.root)
    for (let count = this.below(15); count > 0; count--) this.edit()
    // Some are so long that old checkpoints are no longer offered.
    for (let steps = this.random() < 0.02 ? 100 : 3 + this.below(12); steps > 0 && !this.faults.length; steps--) {
      const chance = this.random()
      if (chance < 0.3) await this.restore()
      else if (chance < 0.6) await this.callTool()
      else for (let count = 1 + this.below(4); count > 0; count--) this.edit()
      // A turn lasts 2.5 steps on average, so it may hold several calls with edits and restores
      // between them.
      if (this.random() < 0.4) this.turn++
    }
    // Faults made by the last steps would otherwise go unseen.
    await this.restore()
    // Old checkpoints are put away behind the calls.
    await inTurn(this.workspace.id, async () => {})
    fs.rmSync(this.root, { recursive: true, force: true })
  }

  private async restore(): Promise<void> {
    const offered = await listCheckpoints(this.workspace)
    if (!offered.length) return
    const { id } = this.pick(offered)
    const all = [...this.moments.values()]
    // Has to be read before the restore changes the folder; it becomes the model of the undo
    // checkpoint.
    const before = new Moment(this.root, this.rules)
    // With moments A, B, C and B picked this is B, C and the present state.
    const since = [...all.slice(all.indexOf(this.moments.get(id)!)), before]
    const { undoId, skipped } = await restoreCheckpoint(this.workspace, id)
    this.moments.set(undoId, before)
    this.restores++
    this.faults.push(...findFaults(since, readFolder(this.root), skipped).map((fault) => `restore ${this.restores} (${id}): ${fault}`))
  }

  /** The assistant writes a file; with the first of a turn comes its checkpoint. */
  private async callTool(): Promise<void> {
    const isRules = this.random() < 0.1
    const path = isRules ? '.gitignore' : this.makePath(NAMES)
    // For `a/b/c` these are the root, `a` and `a/b`. A missing one is free, as the tool creates
    // it; a file or a link in its place isn't.
    const parents = path.split('/').map((_, index, names) => join(this.root, ...names.slice(0, index)))
    const isFree = parents.every((parent) => fs.lstatSync(parent, { throwIfNoEntry: false })?.isDirectory() ?? true)
    if (!isFree || fs.lstatSync(join(this.root, path), { throwIfNoEntry: false })?.isFile() === false) return
    const id = `turn:chat:${this.turn}`
    // Just the first call of a turn sets it, as later ones take no new checkpoint.
    if (!this.moments.has(id)) this.moments.set(id, new Moment(this.root, this.rules))
    const before = readFolder(this.root).get(path)
    const params = { path, content: isRules ? this.makeRules() : this.makeContent(), createDirs: true }
    const call = { chatId: 'chat', turnId: String(this.turn) }
    const isWritten = await dispatchTool('write_file', params, 'edit', this.workspace, new AbortController().signal, { call }).then(() => true, (error: ToolFailure) => {
      // The user has changed it since the chat wrote it.
      if (!error.details?.changed) throw error
    })
    // After a restore within the turn the newest moment is the undo one, and `recordBeforeWrite`
    // notes the path there too.
    if (isWritten) [...this.moments.values()].at(-1)!.write(path, before)
  }

  /** What the user or a command does, which no tool knows of. */
  private edit(): void {
    const path = this.makePath([...NAMES, ...WILD_NAMES])
    const abs = join(this.root, path)
    const present = [...readFolder(this.root).keys()]
    const other = present.length ? join(this.root, this.pick(present)) : abs
    // Each entry is equally likely, so those that stand twice happen twice as often. Directories
    // keep 0o700 in any mode, or the test itself couldn't read them.
    const ways: (() => unknown)[] = [
      () => this.write(abs, this.makeContent()),
      () => this.write(abs, this.makeContent()),
      () => this.write(other, this.makeContent()),
      () => this.write(other, this.makeContent()),
      () => fs.rmSync(other, { recursive: true, force: true }),
      () => fs.rmSync(other, { recursive: true, force: true }),
      () => fs.renameSync(other, abs),
      () => fs.chmodSync(other, this.pick(MODES) | (fs.statSync(other).isDirectory() ? 0o700 : 0)),
      () => fs.mkdirSync(abs, { recursive: true, mode: this.pick([0o700, 0o755, 0o775]) }),
      () => fs.symlinkSync(this.pick(['a', 'out', 'missing', '.', '/proc/nowhere']), abs),
      () => this.write(join(this.pick([this.root, dirname(abs)]), '.gitignore'), this.makeRules()),
      () => this.write(join(this.root, '.git/info/exclude'), this.pick(RULES)),
      () => git(this.root, 'add', '-f', '--', `:(literal)${this.pick(present)}`),
      () => git(this.root, 'commit', '-qam', 'x'),
      () => git(this.root, 'rm', '-rqf', '--cached', '.'),
      () => other.endsWith('.gitignore') || fs.truncateSync(other, 21 * 1024 * 1024),
    ]
    try {
      this.pick(ways)()
    } catch {
      // Something is in the way: then this wasn't done.
    }
  }

  /** Half of the times nothing but the bytes tells that the file has changed. */
  private write(abs: string, content: string): void {
    fs.mkdirSync(dirname(abs), { recursive: true })
    fs.writeFileSync(abs, content)
    if (this.random() < 0.5) fs.utimesSync(abs, LONG_AGO, LONG_AGO)
  }

  private makeContent(): string {
    const letter = this.pick(['x', 'y', 'z'])
    // Eight of eleven picks give one byte, so a new content often has the size of the old one.
    return letter.repeat(this.pick([0, 1, 1, 1, 1, 1, 1, 1, 1, 70_000, 1_000_000]))
  }

  private makeRules(): string {
    return Array.from({ length: this.below(4) }, () => this.pick(RULES)).join('\n')
  }

  private makePath(names: string[]): string {
    // Half of the paths have one part, a third two and a sixth three. A name may be a file in one
    // path and a folder in another.
    return Array.from({ length: this.pick([1, 1, 1, 2, 2, 3]) }, () => this.pick(names)).join('/')
  }

  private below(limit: number): number {
    return Math.floor(this.random() * limit)
  }

  private pick<T>(from: T[]): T {
    return from[this.below(from.length)]!
  }
}
