import { appendFile, mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { git, putFiles, putScript, testFolder } from './folder.fixture.ts'
import { beginSandboxedRun, gitInfo, isGitRepo, runGit } from './git.ts'

test('no program that a folder names is started', async () => {
  const started = await testFolder()
  const starts = (name: string) => `touch '${join(started, name)}'; false`
  const root = await testFolder({ 'a.txt': 'a\n', 'b.txt': 'b\n', 'c.txt': 'c\n', 'sub/q.txt': 'q\n' })

  git(join(root, 'sub'), 'init', '-q')
  git(join(root, 'sub'), 'add', '.')
  git(join(root, 'sub'), 'commit', '-qm', 'sub')
  git(root, 'init', '-q')
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'all')

  await putFiles(root, {
    'a.txt': 'aa\n', 'b.txt': 'bb\n', 'c.txt': 'cc\n', 'sub/q.txt': 'qq\n',
    '.gitattributes': 'a.txt filter=one diff=shown\nb.txt filter=two\nc.txt filter=with.dots\n',
    'sub/.gitattributes': '* filter=inner\n',
  })
  await putScript(join(root, '.git/own-hooks/post-index-change'), `#!/bin/sh\n${starts('hook')}\n`)
  const settings = {
    'core.fsmonitor': starts('monitor'),
    'core.hooksPath': join(root, '.git/own-hooks'),
    'core.sshCommand': starts('ssh'),
    'diff.external': starts('external-diff'),
    'diff.shown.command': starts('diff-command'),
    'diff.shown.textconv': starts('text-conversion'),
    'diff.submodule': 'diff',
    'status.submoduleSummary': 'true',
    'submodule.sub.ignore': 'none',
    'filter.one.clean': starts('clean'),
    'filter.one.required': 'true',
    'filter.two.process': starts('process'),
    'filter.with.dots.clean': starts('dots'),
  }
  for (const [name, value] of Object.entries(settings)) git(root, 'config', name, value)
  git(join(root, 'sub'), 'config', 'core.fsmonitor', starts('inner-monitor'))
  git(join(root, 'sub'), 'config', 'filter.inner.clean', starts('inner-clean'))

  expect(await gitInfo(root)).toEqual({ type: 'git', branch: 'main', remote: null, dirty: true })
  expect((await runGit(root, 'status', ['--porcelain'])).stdout).toContain(' M a.txt')
  expect((await runGit(root, 'diff', [])).stdout).toContain('+aa')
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

test('the facts of a repository, without the login in its address', async () => {
  const root = await testFolder({ 'app/a.txt': 'a' })
  expect(await gitInfo(root)).toBeNull()
  git(root, 'init', '-q')
  expect(await gitInfo(root)).toEqual({ type: 'git', branch: null, remote: null, dirty: true })
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'one')
  git(root, 'remote', 'add', 'origin', 'https://user:pass@example.org/a.git?x=@')
  expect(await gitInfo(join(root, 'app'))).toEqual({ type: 'git', branch: 'main', remote: 'https://example.org/a.git?x=@', dirty: false })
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
