/*
 * Runs the two git tools against real repositories set up in test folders, and `parseStatus`
 * against bare header strings. Most tests go through `call` from `connectedFolder`, so errors and
 * results are seen as a caller gets them. Where the workspace is not the folder that was
 * connected, the tool function is called directly with a context from `contextOf`. Staged,
 * unstaged and untracked changes are kept apart on purpose, since the expected lists and diffs
 * depend on which of them a file has.
 */
import { appendFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectedFolder } from '../device.fixture.ts'
import { git, putFiles, testFolder } from '../folder.fixture.ts'
import { openWorkspace, type Workspace } from '../workspace.ts'
import { gitDiff } from './git-diff.ts'
import { gitStatus, parseStatus } from './git-status.ts'

/**
 * Nobody keeps the controller, so this signal never fires. `as const` keeps 'read' and false as
 * literal types.
 */
const contextOf = (workspace: Workspace) => ({ workspace, policy: 'read', approved: false, signal: new AbortController().signal }) as const

// A count that the header lacks is 0, and only a detached HEAD has no branch. The name ends at the
// three dots, so the single dot in `release/1.2` stays in it.
test.each([
  ['## main...origin/main [ahead 2, behind 3]', { branch: 'main', ahead: 2, behind: 3 }],
  ['## release/1.2...origin/release/1.2 [behind 1]', { branch: 'release/1.2', ahead: 0, behind: 1 }],
  ['## No commits yet on main', { branch: 'main', ahead: 0, behind: 0 }],
  ['## HEAD (no branch)', { branch: null, ahead: 0, behind: 0 }],
  ['## main...origin/main [gone]', { branch: 'main', ahead: 0, behind: 0 }],
])('the header %s', (header, result) => {
  // The header ends with a zero byte, as in git's `-z` output, where paths stand unquoted.
  expect(parseStatus(`${header}\0`)).toEqual({ ...result, files: [] })
})

test('the state of a repository, its files by their real names', async () => {
  const { root, call } = await connectedFolder({ 'old.md': 'text\n', 'приказ "1".txt': 'a\n' })
  await expect(call('git_status')).rejects.toMatchObject({ code: 'not_found', message: 'Папка не является git-репозиторием' })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'one')
  // The new name contains " -> ", which git's short format puts between the two names of a rename,
  // so splitting there would give a wrong path.
  git(root, 'mv', 'old.md', 'new -> er.md')
  // Nothing is added after this: the rewritten file is `M`, the two new ones are `??`, and only
  // the rename is in the index.
  await putFiles(root, { 'приказ "1".txt': 'b\n', 'новый.txt': 'password=abcdefghijk1\n', '.env': 'x' })
  expect(await call('git_status')).toEqual({
    branch: 'main', ahead: 0, behind: 0,
    files: [{ path: 'new -> er.md', status: 'R' }, { path: 'приказ "1".txt', status: 'M' }, { path: '.env', status: '??' }, { path: 'новый.txt', status: '??' }],
  })
  expect((await call('git_diff', { path: 'приказ "1".txt' })).diff).toContain('\n-a\n+b\n')
  expect((await call('git_diff', { staged: true })).diff).toContain('rename to new -> er.md')
})

test('a folder inside a repository shows what lies in the folder, and no secrets', async () => {
  const { root, workspace } = await connectedFolder({ 'a.txt': 'a\n', 'app/b.txt': 'b\n', 'app/.env': 'KEY=1\n', 'app/keys/x.PEM': 'k\n' })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'one')
  await Promise.all(['a.txt', 'app/b.txt', 'app/.env', 'app/keys/x.PEM'].map((path) => appendFile(join(root, path), 'more\n')))
  // To git this is a deletion outside `app` and an untracked file inside it, so only `app/a.txt`
  // may appear, after the tracked changes.
  await rename(join(root, 'a.txt'), join(root, 'app/a.txt'))
  const context = contextOf(await openWorkspace(join(root, 'app'), workspace.limits))
  expect((await gitStatus({}, context)).files.map(({ path }) => path)).toEqual(['.env', 'b.txt', 'keys/x.PEM', 'a.txt'])
  const { diff } = await gitDiff({ staged: false }, context)
  expect(diff).toContain('+++ b/b.txt')
  // Only b.txt is left: the status names .env and x.PEM but the diff leaves them out, and the
  // moved a.txt is untracked.
  expect(diff.match(/^diff /gm)).toHaveLength(1)
  await expect(gitDiff({ staged: false, path: '.env' }, context)).rejects.toMatchObject({ code: 'path_denied' })
})

test('of a long state the beginning is given, with the branch', async () => {
  const names = Array.from({ length: 100 }, (_, index) => `a file with number ${index}.txt`)
  const { root, call } = await connectedFolder(Object.fromEntries(names.map((name) => [name, ''])), { maxFileBytes: 1000 })
  git(root, 'init', '-q')
  const { branch, files, truncated } = await call('git_status')
  expect([branch, truncated]).toEqual(['main', true])
  expect(files.length).toBeGreaterThan(20)
  // Every path given must be a whole real name: one cut off at the limit would fail here.
  expect(names).toEqual(expect.arrayContaining(files.map(({ path }) => path)))
})

test('changes have the context that git gives them, and a conflict hardly more', async () => {
  const lines = Array.from({ length: 400 }, (_, index) => `line ${index}`)
  // Each chosen line becomes two, so later lines shift by one. Without arguments it gives the base
  // text.
  const changed = (...places: number[]) => lines.map((line, index) => places.includes(index) ? `${line}, changed\nand more` : line).join('\n')
  const { root, call } = await connectedFolder({ 'a.txt': changed(), 'b.txt': 'one\n', 'c.txt': changed(), 'd.txt': changed() })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  git(root, 'commit', '-qm', 'one')
  // Six unchanged lines lie between 1 and 8, so three lines of context on each side join them in
  // one hunk; the seven between 8 and 16 keep those apart.
  await putFiles(root, { 'a.txt': changed(1, 8, 16, 250, 399), 'b.txt': 'two', 'c.txt': '', 'd.txt': changed(396) })
  // Git's text after the second @@ is removed, since the tool gives hunk headers without it.
  expect((await call('git_diff')).diff).toBe(git(root, 'diff').replace(/^(@@ .* @@).*$/gm, '$1'))
  git(root, 'commit', '-qam', 'two')
  git(root, 'checkout', '-qb', 'other', 'HEAD~')
  await putFiles(root, { 'a.txt': changed(2, 250, 300) })
  git(root, 'commit', '-qam', 'three')
  expect(() => git(root, 'merge', 'main')).toThrow('merge')
  const { diff } = await call('git_diff')
  expect(diff).toContain('\n@@@ -1,13 -1,14 +1,20 @@@\n  line 0\n++<<<<<<< HEAD\n')
  expect(diff.split('\n').length).toBeLessThan(30)
})

test('of a long diff the beginning is given', async () => {
  const { root, call } = await connectedFolder({ 'a.txt': 'first\n' }, { maxFileBytes: 10_000 })
  git(root, 'init', '-q')
  git(root, 'add', '.')
  // 100 bytes a line, 100,000 lines: ten million bytes against a limit of 10,000.
  await putFiles(root, { 'a.txt': 'x'.repeat(99).concat('\n').repeat(100_000) })
  const { diff, truncated } = await call('git_diff')
  expect([diff.length, truncated, diff.startsWith('diff --git')]).toEqual([10_000, true, true])
})

test('a diff shows nothing of a repository that only the folder claims as its own', async () => {
  const other = await testFolder({ 'a.txt': 'not yours\n' })
  git(other, 'init', '-q')
  git(other, 'add', '.')
  git(other, 'commit', '-qm', 'one')
  const linked = join(await testFolder(), 'linked')
  // A real worktree: the repository's own records name this folder too, so its diff is given.
  git(other, 'worktree', 'add', '-q', linked)
  await putFiles(linked, { 'a.txt': 'mine\n' })
  expect((await gitDiff({ staged: false }, contextOf(await openWorkspace(linked)))).diff).toContain('+mine')

  // In each of these the folder points at the other repository, by a `.git` file, `commondir` or
  // `alternates`, while nothing over there points back to it.
  const claims: Record<string, string>[] = [
    { '.git': `gitdir: ${other}/.git` },
    { '.git': `gitdir: ${other}/.git/worktrees/linked` },
    { '.git/HEAD': 'ref: refs/heads/main', '.git/commondir': `${other}/.git` },
    { '.git/HEAD': git(other, 'rev-parse', 'HEAD'), '.git/refs/x': '', '.git/objects/info/alternates': `${other}/.git/objects` },
  ]
  for (const files of claims) {
    const { call } = await connectedFolder(files)
    await expect(call('git_diff', { staged: true })).rejects.toMatchObject({ code: 'path_denied' })
  }
  const { call } = await connectedFolder()
  await expect(call('write_file', { path: '.git', content: claims[0]!['.git'] })).rejects.toMatchObject({ code: 'path_denied' })
})
