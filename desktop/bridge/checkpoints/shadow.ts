import { mkdir, readdir, realpath, rm, stat, statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fail, ToolFailure } from '../errors.ts'
import { readRegularFile } from '../files/regular.ts'
import { gitBinary } from '../git.ts'
import { checkpointsDir } from '../paths.ts'
import { ownDataIn } from '../security/own-data.ts'
import { realpathAllowingMissing } from '../security/path-scope.ts'
import { execCommand, type ExecOptions, type ExecResult } from '../util/exec.ts'
import type { Workspace } from '../workspace.ts'

const SETTINGS = [
  'core.hooksPath=/dev/null', 'core.fsmonitor=false', 'core.autocrlf=false', 'core.quotePath=false',
  'core.untrackedCache=false', 'core.precomposeUnicode=true', 'gc.auto=0', 'commit.gpgSign=false',
  // The user waits, and what takes much room can't be made smaller anyway: photographs, archives.
  'core.compression=0',
].flatMap((setting) => ['-c', setting])

/** Whatever the folder's own attributes say: every byte is recorded and comes back as it is. */
const ATTRIBUTES = '* -text -ident -filter !eol !working-tree-encoding\n'

const TIMEOUT_MS = 60_000
const GC_TIMEOUT_MS = 120_000
/** Names of files, of any number: an answer that doesn't fit is a failure, never half a list. */
const MAX_OUTPUT_BYTES = 512 * 1024 * 1024

/** The user's own list is never longer. */
const MAX_EXCLUDE_BYTES = 1024 * 1024

interface RunOptions { input?: ExecOptions['input']; env?: Record<string, string>; timeoutMs?: number }

/**
 * The git repository beside a connected folder that holds its checkpoints. It lies in the host's own
 * data; of the folder's `.git`, if any, it knows nothing.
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
    const attributes = join(this.dir, 'info/attributes')
    if ((await readRegularFile(attributes).catch(() => undefined))?.toString() !== ATTRIBUTES) {
      // Also completes a repository whose making was cut short.
      await this.run(['init', '-q'])
      // The index is only a memory of what was read under other rules.
      await rm(join(this.dir, 'index'), { force: true })
      await mkdir(join(this.dir, 'info'), { recursive: true })
      await writeFile(attributes, ATTRIBUTES)
    }
    await this.clearLeftovers()
  }

  /** What git passes over here: the user's own list for this repository, the app's data and `leftOut`. */
  async writeExcludes(leftOut: string[] = []): Promise<void> {
    const lines = [...ownDataIn(this.root), ...leftOut].map((path) => `/${path.replace(/[\\*?[\]!#]| $/g, '\\$&').replace(/[\n\r]/g, '[[:cntrl:]]')}`)
    await writeFile(join(this.dir, 'info/exclude'), `${await this.readOwnExcludes()}\n${lines.join('\n')}\n`)
  }

  /** The list that the folder's own repository keeps beside its ignore files; '' where it has none. */
  async readOwnExcludes(): Promise<string> {
    const list = await realpath(join(this.root, '.git/info/exclude')).then((path) => readRegularFile(path, MAX_EXCLUDE_BYTES)).catch(() => undefined)
    return list?.toString().split('\n').filter((line) => line && !line.startsWith('#')).join('\n') ?? ''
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
    if (result.timedOut) fail('internal', 'Снапшот папки не успел за отведённое время', { timeoutMs })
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
      GIT_TERMINAL_PROMPT: '0',
      GIT_AUTHOR_NAME: 'Vesk',
      GIT_AUTHOR_EMAIL: 'vesk@localhost',
      GIT_COMMITTER_NAME: 'Vesk',
      GIT_COMMITTER_EMAIL: 'vesk@localhost',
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
