import { mkdir, readdir, rm, stat, statfs } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { fail, ToolFailure } from '../errors.ts'
import { gitBinary } from '../git.ts'
import { checkpointsDir } from '../paths.ts'
import { realpathAllowingMissing } from '../security/path-scope.ts'
import { execCommand, type ExecOptions, type ExecResult } from '../util/exec.ts'
import type { Workspace } from '../workspace.ts'
import { isLink } from './modes.ts'

const SETTINGS = [
  'core.hooksPath=/dev/null', 'core.fsmonitor=false', 'core.autocrlf=false', 'core.quotePath=false',
  'core.untrackedCache=false', 'core.precomposeUnicode=true', 'gc.auto=0', 'commit.gpgSign=false',
  // Every byte comes back as it was.
  'core.attributesFile=/dev/null',
  // Only a name that is exactly git's own is refused.
  'core.protectNTFS=false', 'core.protectHFS=false',
  // The user waits, and what takes much room can't be made smaller anyway: photographs, archives.
  'core.compression=0',
].flatMap((setting) => ['-c', setting])

const TIMEOUT_MS = 60_000
const GC_TIMEOUT_MS = 120_000
/** Names of files, of any number: an answer that doesn't fit is a failure, never half a list. */
const MAX_OUTPUT_BYTES = 512 * 1024 * 1024

export const EMPTY_TREE = '4b825dc642cb6eb9a060e54bf8d69288fbee4904'

/** Keeps git from forgetting what the next checkpoint goes on from. */
export const LAST_REF = 'refs/vesk/last'

interface RunOptions { input?: ExecOptions['input']; env?: Record<string, string>; timeoutMs?: number }

/** A file as git keeps it: its type, whether it may run, and the id of its content. */
export interface Entry { mode: number; blob: string }

/** Commands of `git fast-import`. */
type Commands = Iterable<Buffer | string> | AsyncIterable<Buffer | string>

/**
 * The git repository that holds a folder's checkpoints. It lies in the host's own data; git never reads
 * the folder's files, only their states.
 */
export class ShadowRepository {
  readonly dir: string
  readonly root: string

  private constructor(dir: string, root: string) {
    this.dir = dir
    this.root = root
  }

  static async of({ id, root }: Workspace): Promise<ShadowRepository> {
    // The user's data may lie behind a link.
    return new ShadowRepository((await realpathAllowingMissing(join(checkpointsDir(), id))).real, root)
  }

  exists(): Promise<boolean> {
    return stat(join(this.dir, 'HEAD')).then(() => true, () => false)
  }

  /** Ready for the next operation, whatever state a killed one left it in. */
  async prepare(): Promise<void> {
    await mkdir(this.dir, { recursive: true, mode: 0o700 })
    // Also completes a repository whose making was cut short.
    const isWhole = await stat(this.indexFile).then(() => true, () => false)
    if (!isWhole) await this.run(['init', '-q'])
    await this.clearLeftovers()
  }

  /** The states of the files that were recorded last. */
  get indexFile(): string {
    return join(this.dir, 'recorded')
  }

  /** Commits what `base` holds with these changes on top; gives the new tree. */
  async commit(ref: string, message: string, base: string, changes: Commands = []): Promise<string> {
    async function* commands() {
      yield `commit ${ref}\ncommitter Vesk <vesk@localhost> ${Math.floor(Date.now() / 1000)} +0000\ndata ${Buffer.byteLength(message)}\n${message}\n`
      if (base !== EMPTY_TREE) yield `M 040000 ${base} ""\n`
      yield* changes
      yield 'ls ""\n'
    }
    const answer = await this.fastImport(commands(), 1)
    return /^040000 tree (\w+)/.exec(answer)?.[1] ?? EMPTY_TREE
  }

  /** Stores contents as they are, for what is too large to be compressed while the user waits; gives their ids. */
  async store(contents: AsyncIterable<Buffer>): Promise<string[]> {
    async function* commands() {
      let mark = 0
      for await (const content of contents) yield* [`blob\nmark :${++mark}\n`, ...dataOf(content), `get-mark :${mark}\n`]
    }
    return (await this.fastImport(commands(), 0)).split('\n').filter(Boolean)
  }

  /** Contents by their ids, as files of these names in `directory`. */
  async fetch(blobs: Iterable<string>, directory: string): Promise<void> {
    const env = { GIT_INDEX_FILE: `${directory}-index`, GIT_WORK_TREE: directory }
    await mkdir(directory)
    try {
      await this.run(['update-index', '--index-info'], { env, input: [...blobs].map((blob) => `100644 ${blob}\t${blob}\n`).join('') })
      await this.run(['checkout-index', '--all'], { env })
    } finally {
      await rm(env.GIT_INDEX_FILE, { force: true })
    }
  }

  /** Recorded files that are in another state by now, or gone. */
  async findChanged(): Promise<string[]> {
    const isRecorded = await stat(this.indexFile).then(() => true, () => false)
    return isRecorded ? this.paths(['diff-files', '-z', '--name-only', '--ignore-submodules=all'], { env: { GIT_INDEX_FILE: this.indexFile } }) : []
  }

  async entries(tree: string): Promise<Map<string, Entry>> {
    const lines = await this.paths(['ls-tree', '-r', '-z', tree])
    return new Map(lines.map((line) => {
      const [mode, , blob] = line.slice(0, line.indexOf('\t')).split(' ')
      return [line.slice(line.indexOf('\t') + 1), { mode: parseInt(mode!, 8), blob: blob! }]
    }))
  }

  /** The output of a command that has to succeed. */
  async run(args: string[], options?: RunOptions): Promise<string> {
    const { code, stdout, stderr, stdoutTruncated } = await this.try(args, options)
    if (code !== 0 || stdoutTruncated) fail('internal', `git ${args.find((arg) => /^[a-z]/.test(arg))}: ${stderr.trim().split('\n').at(-1)!.slice(0, 500) || 'ошибка'}`)
    return stdout
  }

  async try(args: string[], { input, env, timeoutMs = TIMEOUT_MS }: RunOptions = {}): Promise<ExecResult> {
    const git = await gitBinary() ?? fail('internal', 'На машине нет git — откат недоступен')
    const result = await execCommand(git, [...SETTINGS, ...args], {
      // A program that git left behind would go on changing the repository.
      detached: true, cwd: this.root, input, timeoutMs, maxOutputBytes: MAX_OUTPUT_BYTES, env: { ...this.env(), ...env },
    })
    if (result.timedOut) failLate()
    return result
  }

  /** Names of files, as git gives them with `-z`. */
  async paths(args: string[], options?: RunOptions): Promise<string[]> {
    return (await this.run(args, options)).split('\0').filter(Boolean)
  }

  /** In bytes, about. */
  async size(): Promise<number> {
    const counts = await this.run(['count-objects', '-v'])
    return [...counts.matchAll(/^size(?:-pack)?: (\d+)$/gm)].reduce((sum, [, kibibytes]) => sum + Number(kibibytes) * 1024, 0)
  }

  async freeSpace(): Promise<number> {
    const { bavail, bsize } = await statfs(this.dir)
    return bavail * bsize
  }

  /** Packs what has piled up; does nothing when little has. */
  async tidy(): Promise<void> {
    await this.clearLeftovers()
    // What is new stays: should the host die meanwhile, git goes on beside the next host's first checkpoint.
    const settings = ['gc.auto=2000', 'gc.autoPackLimit=20', 'gc.autoDetach=false', 'gc.pruneExpire=5.minutes.ago'].flatMap((setting) => ['-c', setting])
    await this.try([...settings, 'gc', '--auto', '--quiet'], { timeoutMs: GC_TIMEOUT_MS })
  }

  private fastImport(commands: Commands, compression: number): Promise<string> {
    async function* input() {
      yield* commands
      // Without it, git would keep the half that a killed host has sent.
      yield 'done\n'
    }
    return this.run(['-c', `core.compression=${compression}`, 'fast-import', '--quiet', '--force', '--done', '--depth=0'], { input: Readable.from(input()), timeoutMs: 2 * TIMEOUT_MS })
  }

  /** Neither the user's settings nor hooks nor signing take part. */
  private env(): Record<string, string> {
    return {
      PATH: process.env.PATH ?? '/usr/bin:/bin',
      HOME: process.env.HOME ?? '',
      LANG: 'C',
      GIT_DIR: this.dir,
      GIT_WORK_TREE: this.root,
      GIT_CONFIG_GLOBAL: '/dev/null',
      GIT_CONFIG_NOSYSTEM: '1',
      GIT_ATTR_NOSYSTEM: '1',
      GIT_TERMINAL_PROMPT: '0',
      // On Linux: git takes memory for each object anew, which costs it more than the object's contents.
      MALLOC_TOP_PAD_: String(16 * 1024 * 1024),
    }
  }

  /** Operations of a folder come one after another: a lock or half a pack that is there now belongs to a killed one. */
  private async clearLeftovers(): Promise<void> {
    const clear = async (dir: string, isStale: RegExp) => {
      const names = await readdir(join(this.dir, dir), { recursive: dir === 'refs' }).catch(() => [])
      await Promise.all(names.filter((name) => isStale.test(name)).map((name) => rm(join(this.dir, dir, name), { recursive: true, force: true })))
    }
    await Promise.all([clear('.', /\.lock$|^staging-|^fast_import_crash_/), clear('refs', /\.lock$/), clear('objects/pack', /^tmp_/)])
  }
}

/** Another try would take as long. */
export function isTimeout(error: unknown): boolean {
  return error instanceof ToolFailure && error.details?.timeoutMs !== undefined
}

export function failLate(): never {
  fail('internal', 'Снапшот папки не успел за отведённое время', { timeoutMs: TIMEOUT_MS })
}

/** Puts a file or link in a tree: its content, or the id of one that is stored. */
export function modify(path: string, mode: number, content: Buffer | string): Buffer[] {
  const gitMode = isLink(mode) ? '120000' : mode & 0o100 ? '100755' : '100644'
  const command = `M ${gitMode} ${typeof content === 'string' ? content : 'inline'} ${quoted(path)}\n`
  return [Buffer.from(command), ...typeof content === 'string' ? [] : dataOf(content)]
}

export function remove(path: string): string {
  return `D ${quoted(path)}\n`
}

function quoted(path: string): string {
  return `"${path.replace(/["\\]/g, '\\$&').replaceAll('\n', '\\n')}"`
}

function dataOf(content: Buffer): Buffer[] {
  return [Buffer.from(`data ${content.length}\n`), content, Buffer.from('\n')]
}
