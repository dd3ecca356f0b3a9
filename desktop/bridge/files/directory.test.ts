import { readdir, readFile, rename, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../folder.fixture.ts'
import { IS_LINUX } from '../platform.ts'
import { makeDirectory } from './make-directory.ts'
import { playSwaps } from './swaps.fixture.ts'

test.each(IS_LINUX ? ['Linux', 'macOS'] : ['macOS'])('a link that takes the place of a held directory leads nowhere: %s', async (system) => {
  vi.resetModules()
  vi.doMock('../platform.ts', () => ({ IS_LINUX: system === 'Linux' }))
  const { inDirectory } = await import('./directory.ts')
  const outside = await testFolder({ 'a.txt': 'far', 'b.txt': 'far' })
  const root = await testFolder({ 'dir/a.txt': 'near' })
  await inDirectory(join(root, 'dir'), async (directory) => {
    expect((await directory.readdir()).map(({ name }) => name)).toEqual(['a.txt'])
    await rename(join(root, 'dir'), join(root, 'away'))
    await symlink(outside, join(root, 'dir'))
    const steps = [() => directory.mkdir('made'), () => directory.rename('a.txt', 'b.txt'), () => directory.unlink('b.txt'), () => directory.unlink('a.txt')]
    for (const step of steps) await step().catch(() => {})
    expect(await directory.readdir().catch(() => [])).not.toContainEqual(expect.objectContaining({ name: 'b.txt' }))
  })
  expect(await readdir(outside)).toEqual(['a.txt', 'b.txt'])
  expect(await readFile(join(outside, 'b.txt'), 'utf8')).toBe('far')
})

test('no directory is made behind a link, nor in a neighbour whose name differs only in case', async () => {
  const root = await testFolder({ 'Work/a.txt': '', 'work/dir/a.txt': '' })
  await makeDirectory(join(root, 'Work/new/er'))
  await symlink(join(root, 'work/dir'), join(root, 'Work/dir'))
  await symlink('missing', join(root, 'Work/nowhere'))
  for (const path of ['Work/dir/made', 'Work/nowhere/made']) await expect(makeDirectory(join(root, path))).rejects.toThrow()
  expect(await readdir(join(root, 'work/dir'))).toEqual(['a.txt'])
  expect(await readdir(join(root, 'Work/new'))).toEqual(['er'])
})

test('tools reach nothing outside while links take the place of what is in the folder', { timeout: 120_000 }, async () => {
  expect(await playSwaps(500, 7)).toMatchObject({ faults: [] })
})
