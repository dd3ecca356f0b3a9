/*
 * Compares `parseRules` and `isIgnored` with git itself. Each of 60 rounds writes a random ignore
 * file, invents up to 80 paths and expects both sides to name the same ones in the same order. The
 * paths exist only as text; just the ignore file is on disk.
 */
import { spawnSync } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { git, testFolder } from '../folder.fixture.ts'
import { randomFrom } from '../random.fixture.ts'
import { isIgnored, parseRules } from './git-rules.ts'

const PIECES = [
  'a', 'b', 'ab', 'é', 'A', '*', '**', '***', '?', '/', '/', '**/', '/**', '/**/', '[ab]', '[!a]', '[^b]', '[a-c]', '[c-a]', '[]a]', '[a', '[a-', '[--0]', '[\\]]',
  '[é]', '[[:alpha:]]', '[[:digit:]a]', '[[:none:]]', '[[:al]', '\\', '\\*', ' ', '!', '#', '\r',
]
const NAMES = ['a', 'b', 'ab', 'aab', 'c', 'é', 'a b', 'b ', '-', '*', '[a', 'a]', '!a', '#', '\\', 'A', '0', 'a\r']

test('random ignore files say the same as to git', async () => {
  const random = randomFrom(5)
  const some = (from: string[], most: number) => Array.from({ length: 1 + Math.floor(random() * most) }, () => from[Math.floor(random() * from.length)]!)
  const root = await testFolder()
  git(root, 'init', '-q')
  for (let round = 0; round < 60; round++) {
    const text = some(['1', '2', '3'], 3).map(() => some(PIECES, 5).join('')).join('\n')
    await writeFile(join(root, '.gitignore'), text)
    const paths = [...new Set(Array.from({ length: 80 }, () => some(NAMES, 4).join('/')))]
    const rules = { start: 0, rules: parseRules(text) }
    // `isIgnored` presumes that the directory above isn't ignored, so each step is asked in turn:
    // for 'a/b/ab' first 'a' and 'a/b' as directories, then the whole as a file.
    const isHidden = (path: string) => path.split('/').some((_, index, names) => isIgnored(rules, names.slice(0, index + 1).join('/'), index < names.length - 1))
    // The text stands on both sides only so that a failure shows the rules that caused it.
    expect({ text, ignored: paths.filter(isHidden) }).toEqual({ text, ignored: askGit(root, paths) })
  }
})

function askGit(root: string, paths: string[]): string[] {
  // Keeps the ignore settings of the machine and its user out of git's answer.
  const env = { PATH: process.env.PATH, HOME: '/', GIT_CONFIG_NOSYSTEM: '1' }
  const input = paths.map((path) => `./${path}`).join('\0')
  const { stdout } = spawnSync('git', ['check-ignore', '--no-index', '-z', '--stdin'], { cwd: root, env, input, encoding: 'utf8' })
  return stdout.split('\0').filter(Boolean).map((path) => path.slice(2))
}
