/*
 * Checks replaceProgram on real files, first with a missing new version and then with a present
 * one.
 */
import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from './bridge/folder.fixture.ts'
import { replaceProgram } from './replace-program.ts'

test('a new version takes the place of the old one, or leaves it alone', async () => {
  const folder = await testFolder({ program: 'old', fetched: 'new' })
  const program = join(folder, 'program')
  expect(() => replaceProgram(program, join(folder, 'nothing'))).toThrow('ENOENT')
  // The failed call must leave the old content and no "program.new" beside it.
  expect([await readdir(folder), await readFile(program, 'utf8')]).toEqual([['fetched', 'program'], 'old'])

  replaceProgram(program, join(folder, 'fetched'))
  expect([await readdir(folder), await readFile(program, 'utf8')]).toEqual([['program'], 'new'])
  // The mask drops the file type bits from the mode, leaving only the permissions.
  expect((await stat(program)).mode & 0o777).toBe(0o755)
})
