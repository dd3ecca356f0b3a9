/*
 * Checks on real temporary files what readOpenedFiles takes, what it skips and which types it
 * gives.
 */
import { mkdir, mkdtemp, rm, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readOpenedFiles } from './read-opened-files.ts'

test('ten files are taken; folders, giants, missing ones and the rest are named', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vesk-opened-'))
  const path = (name: string) => join(folder, name)
  // Twelve names, two above the limit. The ending "constructor" would find an inherited property
  // if the types were looked up in a plain object.
  const names = ['отчёт.PDF', 'a.constructor', ...Array.from({ length: 10 }, (_, index) => `${index}.txt`)]
  await Promise.all(names.map((name) => writeFile(path(name), name)))
  await mkdir(path('folder'))
  await writeFile(path('giant.zip'), '')
  // Growing the file this way gives it a size of 101 MiB without writing that much.
  await truncate(path('giant.zip'), 101 * 1024 * 1024)

  const { files, skipped } = await readOpenedFiles(['folder', 'giant.zip', 'gone', ...names].map(path))
  // The three refused paths use up no places: two names and 0.txt to 7.txt make ten, so 8.txt and
  // 9.txt are left over.
  expect(skipped).toEqual(['folder', 'giant.zip', 'gone', '8.txt', '9.txt'])
  expect(files.map(({ name }) => name)).toEqual(names.slice(0, 10))
  expect(files.slice(0, 2).map(({ type, data }) => [type, data.toString()])).toEqual([['application/pdf', 'отчёт.PDF'], ['', 'a.constructor']])
  await rm(folder, { recursive: true })
})
