/*
 * Checks how rule files are gathered: which root files are chosen, how imports are followed or
 * refused, where the budget cuts, when the signature changes and what a turn is given. Each test
 * makes folders of its own, with real links and even a pipe, since the tested module remembers
 * imports by root between calls.
 */
import { execFileSync } from 'node:child_process'
import { symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { putFiles, testFolder } from './folder.fixture.ts'
import { nestedInstructions, readRootInstructions, rootInstructionsSignature } from './instructions.ts'

const paths = async (root: string) => (await readRootInstructions(root)).map(({ path }) => path)

test('at most two files of the root, each once', async () => {
  expect(await paths(await testFolder({ 'AGENTS.md': 'a', 'CLAUDE.md': 'b', '.cursorrules': 'c' }))).toEqual(['AGENTS.md', 'CLAUDE.md'])
  // Without `AGENTS.md` there is no main file, so just one is taken: the earliest of the other
  // names that exists.
  expect(await paths(await testFolder({ '.github/copilot-instructions.md': 'a', '.cursorrules': 'c' }))).toEqual(['.cursorrules'])
  expect(await paths(await testFolder({ 'AGENTS.md': 'same', 'CLAUDE.md': ' same\n' }))).toEqual(['AGENTS.md'])
  const linked = await testFolder({ 'AGENTS.md': 'a' })
  await symlink('AGENTS.md', join(linked, 'CLAUDE.md'))
  // A pipe isn't a regular file and must not count; a plain open for reading would wait for a
  // writer.
  execFileSync('mkfifo', [join(linked, '.cursorrules')])
  expect(await paths(linked)).toEqual(['AGENTS.md'])
})

test('imports follow their file; those that fail are told with the reason', async () => {
  const root = await testFolder({
    'AGENTS.md': 'Read @docs/style.md, not @../x.md or @missing.md or @.env or @someone or @~/a.md.\npassword: abcdefghijk1',
    'docs/style.md': 'style of @sub/more.md',
    'docs/sub/more.md': 'more, and again @../style.md',
    '.env': 'x',
  })
  expect(await readRootInstructions(root)).toEqual([
    {
      path: 'AGENTS.md', content: expect.stringContaining('password: [REDACTED:secret]'), truncated: false,
      unresolved: [{ path: '../x.md', reason: 'outside' }, { path: 'missing.md', reason: 'not_found' }, { path: '.env', reason: 'denied' }, { path: '~/a.md', reason: 'outside' }],
    },
    { path: 'docs/style.md', content: 'style of @sub/more.md', truncated: false, importedFrom: 'AGENTS.md' },
    { path: 'docs/sub/more.md', content: 'more, and again @../style.md', truncated: false, importedFrom: 'docs/style.md' },
  ])
})

test('a chain of imports ends at the fifth, and all share one budget', async () => {
  // `AGENTS.md` names `1.md`, that names `2.md`, and so on. `AGENTS.md` has depth 0 and `5.md`
  // depth 5, so the import of `6.md` is refused.
  const chain = Object.fromEntries(Array.from({ length: 8 }, (_, index) => [index ? `${index}.md` : 'AGENTS.md', `${index} @${index + 1}.md`]))
  const files = await readRootInstructions(await testFolder(chain))
  expect(files.map(({ path }) => path)).toEqual(['AGENTS.md', '1.md', '2.md', '3.md', '4.md', '5.md'])
  expect(files.at(-1)?.unresolved).toEqual([{ path: '6.md', reason: 'depth' }])

  // A round is 6 + 99 = 105 bytes, as "я" takes two, so 4000 rounds make 420,000 and exceed the
  // budget. The cut uses it up, which leaves nothing for `a.md` or `CLAUDE.md`.
  const long = await readRootInstructions(await testFolder({ 'AGENTS.md': `@a.md\n${'я'.repeat(49)}\n`.repeat(4000), 'a.md': 'a', 'CLAUDE.md': 'b' }))
  expect(long).toMatchObject([{ path: 'AGENTS.md', truncated: true, unresolved: [{ path: 'a.md', reason: 'limit' }] }])
  expect(Buffer.byteLength(long[0]!.content)).toBeLessThanOrEqual(262_144)
  expect(long[0]!.content).toMatch(/(?:^|\n)(@a.md|я{49})$/)
})

test('the signature follows the root\'s files and what they import', async () => {
  const root = await testFolder({ 'AGENTS.md': '@a.md', 'a.md': 'one' })
  // The signature learns of `a.md` only through this read.
  await readRootInstructions(root)
  const first = await rootInstructionsSignature(root)
  expect(await rootInstructionsSignature(root)).toBe(first)
  // The size changes too, from 3 to 5, so the signature differs even if both writes fall in the
  // same millisecond.
  await writeFile(join(root, 'a.md'), 'three')
  const second = await rootInstructionsSignature(root)
  await putFiles(root, { '.cursorrules': '' })
  expect(new Set([first, second, await rootInstructionsSignature(root)]).size).toBe(3)
})

test('a turn gets the rules of a directory once, and is forgotten after 64 others', async () => {
  const root = await testFolder({ 'a/AGENTS.md': 'a', 'a/b/AGENTS.md': 'b', 'a/b/CLAUDE.md': 'b' })
  const nested = async (dir: string, turn: string) => (await nestedInstructions(root, 'ws', dir, turn)).map(({ path }) => path)
  // `a/b/CLAUDE.md` has the same text as its neighbour and is dropped.
  expect(await nested('a/b', 'c:1')).toEqual(['a/AGENTS.md', 'a/b/AGENTS.md'])
  expect(await nested('a/b', 'c:1')).toEqual([])
  expect(await nested('', 'c:2')).toEqual([])
  // Turns 3 to 69 make 69 keys with the first two, so the five oldest go, `c:1` among them.
  for (let turn = 3; turn < 70; turn++) await nested('', `c:${turn}`)
  expect(await nested('a', 'c:1')).toEqual(['a/AGENTS.md'])
})
