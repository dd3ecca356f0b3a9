import { appendFile, mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ensureTurnCheckpoint, restoreCheckpoint } from './checkpoints/store.ts'
import { connectedFolder } from './device.fixture.ts'
import { git, putFiles, testFolder } from './folder.fixture.ts'
import { makeHostile } from './hostile.fixture.ts'
import { beginSandboxedRun, gitInfo, isGitRepo, runGit } from './git.ts'

test('no program that a folder names is started', async () => {
  const { root, call, workspace } = await connectedFolder()
  const { started } = await makeHostile(root)
  expect(await gitInfo(root)).toEqual({ type: 'git', branch: 'main', remote: null, dirty: true })
  expect((await call('git_status')).files).toContainEqual({ path: 'a.txt', status: 'M' })
  expect((await call('git_diff')).diff).toContain('+aa')
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await writeFile(join(root, 'a.txt'), 'aaa\n')
  expect((await restoreCheckpoint(workspace, 'turn:c:1')).changed).toEqual(['a.txt'])
  expect(await readdir(started)).toEqual([])

  // The trap is real: plain git walks into it.
  try {
    git(root, 'status')
  } catch {
    // A filter that fails ends git.
  }
  expect(await readdir(started)).toContain('monitor')
})

test('a filter whose name cannot be switched off ends the call', async () => {
  const started = await testFolder()
  const root = await testFolder({ 'a.txt': 'a' })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  await putFiles(root, { 'a.txt': 'b', '.gitattributes': '* filter=x=y\n' })
  await appendFile(join(root, '.git/config'), `[filter "x=y"]\n\tclean = touch ${join(started, 'clean')}\n`)
  expect((await runGit(root, 'status', [])).code).toBeNull()
  expect(await readdir(started)).toEqual([])
})

test('what a partial clone lacks is not fetched: that would start a program too', async () => {
  const started = await testFolder()
  const root = await testFolder({ 'a.txt': 'a' })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  const blob = git(root, 'rev-parse', ':a.txt').trim()
  await rm(join(root, '.git/objects', blob.slice(0, 2), blob.slice(2)))
  await writeFile(join(root, 'a.txt'), 'b')
  const settings = { 'core.repositoryFormatVersion': '1', 'extensions.partialClone': 'origin', 'remote.origin.url': `ext::touch ${join(started, 'ext')}`, 'protocol.ext.allow': 'always' }
  for (const [name, value] of Object.entries(settings)) git(root, 'config', name, value)
  expect((await runGit(root, 'diff', [])).code).toBe(128)
  expect(await readdir(started)).toEqual([])
  expect(() => git(root, 'diff')).toThrow('remote repository')
  expect(await readdir(started)).toEqual(['ext'])
})

test('the facts of a repository, without the login and the tokens in its address', async () => {
  const root = await testFolder({ 'app/a.txt': 'a' })
  expect(await gitInfo(root)).toBeNull()
  git(root, 'init', '-q')
  expect(await gitInfo(root)).toEqual({ type: 'git', branch: null, remote: null, dirty: true })
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'one')
  git(root, 'remote', 'add', 'origin', 'https://user:pass@example.org/a.git?x=@')
  expect(await gitInfo(join(root, 'app'))).toEqual({ type: 'git', branch: 'main', remote: 'https://example.org/a.git?x=@', dirty: false })
  git(root, 'remote', 'set-url', 'origin', 'https://example.org/a.git?x=1&private_token=abcdefghij&y=2')
  expect((await gitInfo(root))?.remote).toBe('https://example.org/a.git?x=1&private_token=[REDACTED:secret]&y=2')
  git(root, 'remote', 'set-url', 'origin', `helper::https://user:pass@example.org/a.git${'?'.repeat(100_000)}`)
  expect((await gitInfo(root))?.remote).toMatch(/^helper::https:\/\/example.org\/a.git\?+$/)
  git(root, 'remote', 'set-url', 'origin', 'git@example.org:a.git')
  expect((await gitInfo(root))?.remote).toBe('git@example.org:a.git')
})

test('a repository that a sandboxed command makes is none while the command runs', async () => {
  const root = await testFolder()
  const end = await beginSandboxedRun(root)
  const endOfSecond = await beginSandboxedRun(root)
  git(root, 'init', '-q')
  expect(await isGitRepo(root)).toBe(false)
  end()
  end()
  expect(await isGitRepo(root)).toBe(false)
  endOfSecond()
  expect(await isGitRepo(root)).toBe(true)

  // One that was there before goes on, also when the command puts another in front of it.
  const inner = join(root, 'inner')
  await mkdir(inner)
  const endOfInner = await beginSandboxedRun(inner)
  git(inner, 'init', '-q', '-b', 'other')
  await writeFile(join(inner, 'new.txt'), '')
  expect(await gitInfo(inner)).toMatchObject({ branch: null, dirty: true })
  expect((await runGit(inner, 'rev-parse', ['--show-toplevel'])).stdout.trim()).toBe(root)
  endOfInner()
})
