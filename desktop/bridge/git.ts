/**
 * The host's only way to run the user's git in a connected folder: the git tools, the folder's facts
 * and the folder watch all come through here.
 *
 * A folder's own settings can name programs for git to run (hooks, a file-system monitor, filters,
 * external diffs), and the folder may come from anybody, so nothing that they name may start.
 */
import { access } from 'node:fs/promises'
import { DEFAULT_LIMITS } from '../../code-protocol/limits.ts'
import { redactParts, redactText } from '../../code-protocol/redaction.ts'
import { fail } from './errors.ts'
import { IS_LINUX } from './platform.ts'
import { execCommand, findBinary, type ExecOptions } from './util/exec.ts'

export interface GitFacts {
  type: 'git'
  branch: string | null
  remote: string | null
  dirty: boolean
}

export interface GitRunResult {
  /** null: git is missing or was killed. */
  code: number | null
  stdout: string
  stderr: string
  /** The start of `stdout` didn't fit. */
  truncated: boolean
}

export interface GitRunOptions extends Pick<ExecOptions, 'signal' | 'onOutput'> {
  maxOutputBytes?: number
}

/** The commands that may run, and what keeps submodules from being read with settings of their own. */
const COMMANDS = {
  'rev-parse': [],
  remote: [],
  'ls-files': [],
  status: ['--ignore-submodules=dirty'],
  diff: ['--no-ext-diff', '--no-textconv', '--ignore-submodules=dirty', '--submodule=short'],
} satisfies Record<string, string[]>

type Command = keyof typeof COMMANDS

/** These read the files' contents, through filters that the folder may name. */
const READING = new Set<Command>(['status', 'diff'])

/** Empty switches a program off in every version of git. */
const SAFE_SETTINGS = [
  'core.fsmonitor=', 'core.hooksPath=/dev/null', 'core.alternateRefsCommand=', 'diff.external=',
  'safe.bareRepository=explicit', 'submodule.recurse=false', 'status.submoduleSummary=false',
  'core.quotePath=false',
]

const TIMEOUT_MS = 20_000

/** Runs git in the folder. Rejects only when git can't be started. */
export async function runGit(
  root: string, command: Command, args: string[], options: GitRunOptions = {},
): Promise<GitRunResult> {
  const git = await gitBinary()
  if (!git) return { code: null, stdout: '', stderr: 'git не установлен', truncated: false }
  const env = { ...gitEnv(), ...trustedRepository(root) }
  const run = (runArgs: string[], maxOutputBytes: number, more: GitRunOptions) =>
    execCommand(git, runArgs, { timeoutMs: TIMEOUT_MS, ...more, cwd: root, env, maxOutputBytes })

  const settings = SAFE_SETTINGS.flatMap((setting) => ['-c', setting])
  if (READING.has(command)) {
    const found = await run([...settings, 'config', '--null', '--name-only', '--get-regexp', '^filter\\.'], 1024 * 1024, { signal: options.signal })
    const filters = found.stdoutTruncated ? undefined : filterNames(found.stdout)
    if (!filters) return { code: null, stdout: '', stderr: 'недопустимые фильтры в настройках git', truncated: false }
    for (const name of filters) {
      settings.push('-c', `filter.${name}.clean=`, '-c', `filter.${name}.smudge=`, '-c', `filter.${name}.process=`, '-c', `filter.${name}.required=false`)
    }
  }

  const result = await run([...settings, command, ...COMMANDS[command], ...args], options.maxOutputBytes ?? DEFAULT_LIMITS.maxFileBytes, options)
  return { code: result.code, stdout: result.stdout, stderr: result.stderr, truncated: result.stdoutTruncated }
}

/** Hands on the output as it comes, until `take` has enough: true then. */
export async function readGit(root: string, command: Command, args: string[], signal: AbortSignal, take: (piece: Buffer) => boolean): Promise<boolean> {
  const enough = new AbortController()
  const { code, stderr } = await runGit(root, command, args, {
    signal: AbortSignal.any([signal, enough.signal]),
    onOutput(stream, piece) {
      if (stream === 'stdout' && !enough.signal.aborted && take(piece)) enough.abort()
    },
  })
  const hasEnough = enough.signal.aborted
  if (code !== 0 && !hasEnough) fail('internal', `git ${command} завершился с ошибкой: ${redactParts(stderr, [[0, 200]])[0]}`)
  return hasEnough
}

/** Also true in a directory below the repository's top. */
export async function isGitRepo(root: string): Promise<boolean> {
  const { code, stdout } = await runGit(root, 'rev-parse', ['--is-inside-work-tree']).catch(() => NO_RESULT)
  return code === 0 && stdout.trim() === 'true'
}

/** What the service shows beside a folder; null outside of a repository. */
export async function gitInfo(root: string): Promise<GitFacts | null> {
  if (!await isGitRepo(root)) return null
  const [branch, remote, status] = await Promise.all([
    runGit(root, 'rev-parse', ['--abbrev-ref', 'HEAD']),
    runGit(root, 'remote', ['get-url', 'origin']),
    runGit(root, 'status', ['--porcelain']),
  ])
  const url = answer(remote)
  return { type: 'git', branch: answer(branch), remote: url && withoutLogin(url), dirty: status.stdout.trim() !== '' }
}

export async function requireRepo(root: string): Promise<void> {
  if (!await gitBinary()) fail('not_found', 'На машине нет git (поставьте Command Line Tools: xcode-select --install)')
  if (!await isGitRepo(root)) fail('not_found', 'Папка не является git-репозиторием')
}

let binary: Promise<string | null> | undefined

export function gitBinary(): Promise<string | null> {
  // On a Mac without the developer tools, /usr/bin/git only opens a window that offers them.
  binary ??= findBinary('git', async (path) => !IS_LINUX && path === '/usr/bin/git' && !await hasDeveloperTools())
  return binary
}

interface RepositoryPlace { GIT_DIR: string; GIT_WORK_TREE: string }

interface SandboxedFolder {
  running: number
  /** The repository that was there before the first of the running commands; null: none. */
  search: Promise<RepositoryPlace | null>
  repository?: RepositoryPlace | null
}

const sandboxed = new Map<string, SandboxedFolder>()

/**
 * Call it before a sandboxed command or job starts in a folder, and what it gives when the
 * repositories that the command made have been blocked. Between the two, a `.git` that the command
 * made is no repository for the host.
 */
export async function beginSandboxedRun(root: string): Promise<() => void> {
  const folder: SandboxedFolder = sandboxed.get(root) ?? { running: 0, search: findRepository(root) }
  sandboxed.set(root, folder)
  folder.running++
  folder.repository = await folder.search
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    if (--folder.running === 0) sandboxed.delete(root)
  }
}

const NO_RESULT: GitRunResult = { code: null, stdout: '', stderr: '', truncated: false }

async function findRepository(root: string): Promise<RepositoryPlace | null> {
  const [gitDir, workTree] = await Promise.all([
    runGit(root, 'rev-parse', ['--absolute-git-dir']).catch(() => NO_RESULT),
    runGit(root, 'rev-parse', ['--show-toplevel']).catch(() => NO_RESULT),
  ])
  const [GIT_DIR, GIT_WORK_TREE] = [answer(gitDir), answer(workTree)]
  return GIT_DIR && GIT_WORK_TREE ? { GIT_DIR, GIT_WORK_TREE } : null
}

/** While sandboxed commands run, git is told where the repository is and looks for none. */
function trustedRepository(root: string): Partial<RepositoryPlace> {
  const repository = sandboxed.get(root)?.repository
  return repository === null ? { GIT_DIR: '/dev/null' } : repository ?? {}
}

/** The host's environment without what would point git to another repository or program. */
function gitEnv(): NodeJS.ProcessEnv {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_')))
  return {
    ...env,
    GIT_TERMINAL_PROMPT: '0',
    GIT_OPTIONAL_LOCKS: '0',
    // A partial clone would fetch what it lacks, with programs that its settings name.
    GIT_ALLOW_PROTOCOL: '',
    GIT_NO_LAZY_FETCH: '1',
  }
}

/** Undefined when a name can't be overridden: `-c` ends the name at its first "=". */
function filterNames(keys: string): Set<string> | undefined {
  const names = new Set<string>()
  for (const key of keys.split('\0')) {
    const name = key.slice('filter.'.length, key.lastIndexOf('.'))
    if (!key || key.lastIndexOf('.') < 'filter.'.length) continue
    if (name.includes('=')) return undefined
    names.add(name)
  }
  return names
}

function answer({ code, stdout }: GitRunResult): string | null {
  return code === 0 ? stdout.trim() || null : null
}

function withoutLogin(url: string): string {
  const address = url
    .replace(/(?<=:\/\/)[^/?#]*@/g, '')
    // Behind the path, a short or all-lettered value is a secret by its name alone.
    .replace(/([?&#][^=?&#]*=)[^&#]*/g, (parameter, name: string) => /token|secret|pass|key|auth|credential/i.test(name) ? `${name}[REDACTED:secret]` : parameter)
  return redactText(address).value
}

let developerTools: Promise<boolean> | undefined

function hasDeveloperTools(): Promise<boolean> {
  developerTools ??= (async () => {
    const { code, stdout } = await execCommand('/usr/bin/xcode-select', ['-p'], { cwd: '/', timeoutMs: 5000, maxOutputBytes: 4096 })
    if (code !== 0 || !stdout.trim()) return false
    await access(stdout.trim())
    return true
  })().catch(() => false)
  return developerTools
}
