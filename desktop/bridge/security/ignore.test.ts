/*
 * Checks globs by themselves and then the ignore rules built on them, against real folders. The
 * store reads the ignore files on first use, so each test lays out its files and links before it
 * asks. Besides which rule wins, the tests cover costly globs, a pipe in place of an ignore file
 * and links that lead out of the folder.
 */
import { execFileSync } from 'node:child_process'
import { symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../folder.fixture.ts'
import { globToRegExp } from './glob.ts'
import { IgnoreStore } from './ignore.ts'

// Each row has a glob, paths it matches and paths it doesn't. What can't be read as a group or a
// set stands for itself: `{a}` has one alternative, `[ab` never closes and `[z-a]` is no valid
// range.
test.each([
  ['*.md', ['b.md', 'B.MD'], ['a/b.md']],
  ['**/b.md', ['b.md', 'a/x/b.md'], ['ab.md']],
  ['a/**/b', ['a/b', 'a/x/y/b'], ['a/xb']],
  ['a/**', ['a/x', 'a/x/y'], ['a']],
  ['*.{md,txt}', ['a.txt'], ['a.{md,txt}']],
  ['{a,b{c,d}}', ['a', 'bc', 'bd'], ['b', 'b{c']],
  ['{a}', ['{a}'], ['a']],
  ['[!a]x', ['bx'], ['ax']],
  ['[ab', ['[ab'], ['a']],
  ['[z-a]', ['[z-a]'], ['z']],
  ['a\\?', ['a\\b'], ['a?']],
  ['файл?.md', ['файл1.md'], ['файл.md']],
])('the glob %s', (glob, matching, others) => {
  const pattern = globToRegExp(glob, false)
  // Filtering leaves the paths that went wrong, so a failure names them.
  expect(matching.filter((path) => !pattern.test(path))).toEqual([])
  expect(others.filter((path) => pattern.test(path))).toEqual([])
})

test('a glob made to take forever answers at once', () => {
  const started = performance.now()
  // The text has no `b`, and a backtracking engine would try a vast number of ways to share 250
  // letters among 100 stars.
  expect(globToRegExp(`${'*a'.repeat(100)}b`, false).test('a'.repeat(250))).toBe(false)
  expect(performance.now() - started).toBeLessThan(2000)
})

test('ignore rules: the last that matches wins, deeper directories after shallower ones', async () => {
  const root = await testFolder({
    '.gitignore': '*.log\r\n/dist\nbuild/\n  # note\n\nfoo\\ \nb{1,2}\n',
    '.veskignore': '!keep.log\n/private\n',
    'src/.gitignore': 'local.txt\n!again.log\n',
  })
  const store = new IgnoreStore(root)
  // `build/` asks for a directory, yet `a/build/x` is hidden as a file because it lies below one.
  // The backslash in `foo\ ` keeps the space at the end and remains part of the name.
  const ignored: [string, boolean][] = [
    ['a/b/c.log', false], ['dist', false], ['dist/x/y', false], ['build', true], ['a/build/x', false], ['src/build', false],
    ['private/a', false], ['src/local.txt', false], ['src/deep/local.txt', false], ['foo\\ ', false], ['b{1,2}', false],
    ['.git', true], ['sub/.git/HEAD', false],
  ]
  // `*.log` in the root hides `src/again.log` first, then the exception in `src/.gitignore` brings
  // it back. `build` is open here because it is asked for as a file.
  const open: [string, boolean][] = [
    ['', true], ['src/dist', false], ['build', false], ['keep.log', false], ['a/keep.log', false], ['local.txt', false],
    ['src/again.log', false], ['# note', false], ['b1', false], ['.github', true],
  ]
  for (const [path, isDir] of ignored) expect([path, await store.isIgnored(path, isDir)]).toEqual([path, true])
  for (const [path, isDir] of open) expect([path, await store.isIgnored(path, isDir)]).toEqual([path, false])
})

test('an ignore file that is a named pipe blocks nothing', async () => {
  const root = await testFolder()
  // Reading a pipe without a writer would never return; the store has to treat it as having no
  // rules.
  execFileSync('mkfifo', [join(root, '.gitignore')])
  expect(await new IgnoreStore(root).isIgnored('a', false)).toBe(false)
})

test('rules may lie behind a link, but not outside of the folder', async () => {
  const root = await testFolder({ 'rules/common': '*.log\n' })
  await symlink('rules/common', join(root, '.gitignore'))
  // The real path of this link lies in another test folder, so its `*.txt` must not count and
  // `a.txt` stays open.
  await symlink(join(await testFolder({ far: '*.txt\n' }), 'far'), join(root, '.veskignore'))
  const store = new IgnoreStore(root)
  expect([await store.isIgnored('a.log', false), await store.isIgnored('a.txt', false)]).toEqual([true, false])
})
