/*
 * Runs the real script of installDeb against fake programs in a fresh folder. Each package tool
 * notes its call in log, so a case can check which commands ran, in which order, and what failure
 * came back.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { putScript, testFolder } from './bridge/folder.fixture.ts'
import { installDeb } from './install-deb.ts'

const DPKG = 'dpkg -i new.deb'
const APT = 'apt-get install -f -y'

// After the title: files present at the start, what pkexec and apt-get do in addition, the
// expected calls, and the failure's first line.
test.each([
  ['goes in', { 'is-whole': '' }, '', '', [DPKG], null],
  ['lacks other packages', {}, '', ': > "$here/is-whole"', [DPKG, APT, DPKG], null],
  ['is broken', {}, '', '', [DPKG, APT, DPKG], 'dpkg: error'],
  ['is not wanted', {}, 'exit 126', '', [], 'Обновление не установлено: не введён пароль администратора'],
])('a package that %s', async (_, files, answer, repair, calls, failure) => {
  const folder = await testFolder({ log: '', ...files })
  const put = (name: string, ...lines: string[]) => putScript(join(folder, name), ['#!/bin/sh', 'here=${0%/*}', ...lines].join('\n'))
  const note = 'echo "${0##*/} $*" >> "$here/log"'
  // What it starts finds only the programs in here.
  await put('pkexec', answer, 'PATH="$here" exec "$@"')
  await put('dpkg', note, '[ -e "$here/is-whole" ] || { echo "dpkg: error" >&2; exit 1; }')
  await put('apt-get', note, repair)

  const result = await installDeb('new.deb', join(folder, 'pkexec')).then(() => null, ({ message }: Error) => message.split('\n')[0])
  expect(result).toBe(failure)
  // The log ends with a line break, so the last piece of the split is empty.
  expect((await readFile(join(folder, 'log'), 'utf8')).split('\n').slice(0, -1)).toEqual(calls)
})
