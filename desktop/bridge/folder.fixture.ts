import { execFileSync } from 'node:child_process'
import { chmod, mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** A real folder with these files, gone when the test ends. */
export async function testFolder(files: Record<string, string | Buffer> = {}): Promise<string> {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'vesk-folder-')))
  onTestFinished(() => rm(root, { recursive: true, force: true }))
  await putFiles(root, files)
  return root
}

export async function putFiles(root: string, files: Record<string, string | Buffer>): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, path)), { recursive: true })
    await writeFile(join(root, path), content)
  }
}

export async function putScript(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, text)
  await chmod(path, 0o755)
}

/** The user's own git, as plain as a terminal runs it. */
export function git(cwd: string, ...args: string[]): string {
  const identity = { GIT_AUTHOR_NAME: 'u', GIT_AUTHOR_EMAIL: 'u@localhost', GIT_COMMITTER_NAME: 'u', GIT_COMMITTER_EMAIL: 'u@localhost' }
  const env = { PATH: process.env.PATH, HOME: '/', GIT_CONFIG_GLOBAL: '/dev/null', GIT_CONFIG_NOSYSTEM: '1', ...identity }
  return execFileSync('git', ['-c', 'init.defaultBranch=main', ...args], { cwd, env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'] })
}
