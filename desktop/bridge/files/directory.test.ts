/*
 * Checks that work on a directory stays in it when a link stands in its place, whether put there
 * before the step or in the middle of it. The folders lie on disk, and the `outside` one is
 * compared afterwards to show that nothing reached it.
 */
import { renameSync, symlinkSync } from 'node:fs'
import { readdir, readFile, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../folder.fixture.ts'
import { IS_LINUX } from '../platform.ts'
import { makeDirectory } from './make-directory.ts'
import { playSwaps } from './swaps.fixture.ts'

// `IS_LINUX` is read as the module loads, so the modules are reset and `directory.ts` is imported
// after the mock. Linux can run both ways; elsewhere there is no `/proc/self/fd` for the first.
test.each(IS_LINUX ? ['Linux', 'macOS'] : ['macOS'])('a link that takes the place of a directory leads nowhere: %s', async (system) => {
  vi.resetModules()
  vi.doMock('../platform.ts', () => ({ IS_LINUX: system === 'Linux' }))
  const { inDirectory } = await import('./directory.ts')
  const outside = await testFolder({ 'a.txt': 'far', 'b.txt': 'far' })
  const root = await testFolder({ 'dir/a.txt': 'near' })
  // The swap happens once the directory is held, so `here` must still lead to the moved one. Both
  // changes start without waiting in between, as the current directory is put back when the step
  // returns.
  const changeFiles = (swap = () => {}) => inDirectory(join(root, 'dir'), ({ mkdir, rename }, here) => {
    swap()
    return Promise.all([mkdir(`${here}/made`), rename(`${here}/a.txt`, `${here}/b.txt`)])
  })
  await changeFiles(() => {
    renameSync(join(root, 'dir'), join(root, 'moved'))
    symlinkSync(outside, join(root, 'dir'))
  })
  // Now the link is there from the start, and the comparison of places refuses it.
  await expect(changeFiles()).rejects.toMatchObject({ code: 'ENOENT' })
  expect(await readdir(join(root, 'moved'))).toEqual(['b.txt', 'made'])
  expect(await readdir(outside)).toEqual(['a.txt', 'b.txt'])
  expect(await readFile(join(outside, 'b.txt'), 'utf8')).toBe('far')
})

test('no directory is made behind a link, nor in a neighbour whose name differs only in case', async () => {
  const root = await testFolder({ 'Work/a.txt': '', 'work/dir/a.txt': '' })
  await makeDirectory(join(root, 'Work/new/er'))
  // Once more, since a directory that exists already is a success.
  await makeDirectory(join(root, 'Work/new/er'))
  await symlink(join(root, 'work/dir'), join(root, 'Work/dir'))
  await symlink('missing', join(root, 'Work/nowhere'))
  // For `dir` and `a.txt` `mkdir` only says `EEXIST`; it is the opening as a directory that
  // refuses them.
  for (const path of ['dir/made', 'nowhere/made', 'dir', 'a.txt']) await expect(makeDirectory(join(root, 'Work', path))).rejects.toThrow()
  expect(await readdir(join(root, 'work/dir'))).toEqual(['a.txt'])
  expect(await readdir(join(root, 'Work/new'))).toEqual(['er'])
})

// Only `faults` is compared, and it has to be empty.
test('tools reach nothing outside while links take the place of what is in the folder', { timeout: 120_000 }, async () => {
  expect(await playSwaps(500, 7)).toMatchObject({ faults: [] })
})
