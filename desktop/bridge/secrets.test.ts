/*
 * Places secrets where a limit, a block or a line offset cuts through them, then asks the tools
 * for them in many ways. Reading, searching, editing, diffs and the root instructions must not
 * give back even six characters in a row. The git steps at the end depend on their order, as each
 * diff needs an earlier state to compare with.
 */
import { expect, test } from 'vitest'
import { DEFAULT_LIMITS } from '../../code-protocol/limits.ts'
import { SECRETS } from '../../code-protocol/secrets.fixture.ts'
import { connectedFolder } from './device.fixture.ts'
import { git } from './folder.fixture.ts'
import { readRootInstructions } from './instructions.ts'
import { searchWith } from './tools/search-files.ts'
import { findBinary } from './util/exec.ts'

/** Six characters in a row of what all the secrets are made of. */
const PIECE = new RegExp([...'aB3dE6gH9kL2'].map((_, start) => 'aB3dE6gH9kL2'.repeat(2).slice(start, start + 6)).join('|'), 'i')
const name = (index: number) => `${index}.txt`
/** A line is cut after 1000 characters, and a text after as many bytes where that is the limit. */
const files = Object.fromEntries(SECRETS.map(({ text }, index) => [name(index), `${'word '.repeat(194)}${text}\nlast\n`]))
/** A search reads 65,536 bytes at a time. */
const blocks = `${'x'.repeat(65_525)}\npassword:\naB3dE6gH9kL2aB3\nlast\n`

/**
 * The whole answer is searched as JSON, so paths, messages and metadata count as well as content.
 */
function expectNothing(...answers: unknown[]) {
  for (const answer of answers) expect(JSON.stringify(answer)).not.toMatch(PIECE)
}

// 194 times `word ` is 970 characters, so a cut at 1000 leaves the first 30 of a secret.
test.each([DEFAULT_LIMITS.maxFileBytes, 1000])('no tool gives a piece of a secret, however its text is cut; files up to %i bytes', async (maxFileBytes) => {
  // Of rules, 262,144 bytes are given.
  const token = SECRETS.find(({ kind }) => kind === 'github-token')!.text
  // The filler is 262,075 bytes; with the reference before it, a final token of 32 to 61
  // characters crosses the limit. The first token sits in a file name, which a message could
  // repeat.
  const rules = `@./${token}.md ${'word '.repeat(52_415)}${token}`
  const { root, workspace, call, dispatch } = await connectedFolder({ ...files, 'AGENTS.md': rules, 'blocks.txt': blocks }, { maxFileBytes })
  expectNothing(await readRootInstructions(root))
  // Offset 5 starts inside the key, past its opening line, and it must still be recognized.
  expect(await dispatch('read_file', { path: name(0), offset: 5 })).toMatchObject({ result: { content: '[REDACTED:private-key]\nlast' }, meta: { redacted: true } })
  for (const [path, content] of Object.entries(files)) {
    for (const offset of content.split('\n').keys()) expectNothing(await call('read_file', { path, offset, limit: 1 }))
    expectNothing(await call('read_file', { path }))
  }

  const context = { workspace, policy: 'read', approved: false, signal: new AbortController().signal } as const
  for (const program of [await findBinary('rg'), null]) {
    // In `blocks.txt` the line of x and `password:` fill exactly 65,536 bytes, so the password
    // itself opens the next block.
    for (const pattern of ['.', 'L2|==', '^[b-k]aB']) expectNothing(await searchWith(program, { pattern, caseSensitive: false, glob: '*.txt' }, context))
  }

  git(root, 'init', '-q')
  // Staged now, the files are what the edits below are compared with.
  git(root, 'add', '.')
  for (const [path, content] of Object.entries(files)) {
    // Where a line of the secret starts with `faB3`, the edit falls inside it, and the diff may
    // show its middle without its beginning.
    const middle = /^faB3/m.test(content) ? 'faB3' : 'last'
    expectNothing(await call('edit_file', { path, oldString: middle, newString: `${middle}+` }))
  }
  expectNothing(await call('git_diff'))
  // This commits the files as first staged; the next `add` stages the edits for the staged diff.
  git(root, 'commit', '-qm', 'one')
  git(root, 'add', '.')
  expectNothing(await call('git_diff', { staged: true }))
})
