/*
 * Runs the same searches through `rg` and, with `null` as the program, through the search without
 * it, and expects equal answers. One folder gathers the hard cases: ignore rules, hidden and
 * denied files, odd names, encodings and binary content. The other tests cover limits, a failing
 * program and expressions that are refused or costly. Where `rg` isn't installed, the tests that
 * compare with it are skipped and the rest still run.
 */
import { execFileSync } from 'node:child_process'
import { chmod, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectedFolder } from '../device.fixture.ts'
import { putScript } from '../folder.fixture.ts'
import { searchWith } from '../tools/search-files.ts'
import { findBinary } from '../util/exec.ts'

type Params = Parameters<typeof searchWith>[1]
type Folder = Awaited<ReturnType<typeof connectedFolder>>

const rg = await findBinary('rg')

/**
 * `params` is spread last, so a test may replace the pattern and the case rule as well.
 */
function search({ workspace }: Folder, program: string | null, params: Partial<Params>) {
  const context = { workspace, policy: 'read', approved: false, signal: new AbortController().signal } as const
  return searchWith(program, { pattern: 'needle', caseSensitive: false, ...params }, context)
}

/**
 * Many entries come in pairs, one hidden and one found. `[a-c]x` hides `bx` but not `dx`; braces
 * are ordinary in a rule, so `{one,two}` is hidden and `one` is not. `.veskignore` is read after
 * `.gitignore` and brings `keep.log` back. `.ignore` is not among the ignore files, so README.md
 * stays. `zero` has its zero byte in the first 65,536 bytes and gives nothing, while `late zero`
 * has it after 80,007 and still gives its first line.
 */
const files: Record<string, string | Buffer> = {
  'README.md': 'a needle\nnothing\nNEEDLE\r\n',
  'docs/guide.MD': 'needle in docs',
  'docs/deep/наука.md': '\uFEFFneedle под словом игла, \nиглами',
  '.hidden/a.txt': 'needle',
  '.env': 'needle=1',
  'keys/a.pem': 'needle',
  'credentials-old/a.txt': 'needle',
  '.gitignore': '*.log\n/dist/\nout\n!src/out\nsp ace\nfoo\\ \n[a-c]x\n{one,two}\n**/gen*/x\n',
  'a.log': 'needle', 'dist/a.txt': 'needle', 'src/dist/a.txt': 'needle', 'out/a.txt': 'needle', 'src/out/a.txt': 'needle',
  'sp ace': 'needle', 'foo ': 'needle', 'bx': 'needle', 'dx': 'needle', 'one': 'needle', '{one,two}': 'needle', 'lib/gen1/x': 'needle',
  '.veskignore': 'private/\n!keep.log\n',
  'keep.log': 'needle', 'private/a.txt': 'needle', 'src/private': 'needle',
  'src/.gitignore': 'local*\n!a.log\n', 'src/local.txt': 'needle', 'src/a.log': 'needle', 'local.txt': 'needle',
  '.ignore': 'README.md\n',
  'binary': 'needle\n\0', 'zero': `needle\n${'x'.repeat(9000)}\n\0`, 'late zero': `needle\n${'x\n'.repeat(40_000)}\0\nneedle\n`,
  'long line': `${'я'.repeat(3000)} needle`,
  'large': `${`${'x'.repeat(199)}\n`.repeat(6000)}needle\n`,
  '.git/a.txt': 'needle', 'sub/.git/a.txt': 'needle', 'sub/a.txt': 'needle',
  'marked': '\uFEFFneedle\n\n', 'not UTF-8': Buffer.from('caf\xE9 needle \xCF\xF0\xE8', 'latin1'), 'UTF-16': Buffer.from('\uFEFFигла', 'utf16le'), 'only a mark': '\uFEFF',
  'two\n\nlines.txt': 'needle', 'a\n*/.gitignore': 'one\n',
}

test.skipIf(!rg)('the same is found with rg and without it', async () => {
  const folder = await connectedFolder(files)
  // The link must not show up as a second README.md; the list below has no `link.md`.
  await symlink('README.md', join(folder.root, 'link.md'))
  // Opening a pipe that nobody writes to would wait forever, so a search has to pass it by.
  execFileSync('mkfifo', [join(folder.root, 'pipe')])
  // `ИГЛ\w+$` can only hit `иглами`, so case folding and `\w` must both cover Cyrillic.
  for (const params of [
    {}, { caseSensitive: true }, { glob: '*.md' }, { glob: 'docs/*.md' }, { glob: 'docs/**' }, { glob: '**/*.{md,txt}' }, { glob: '*' }, { glob: '*.LOG' }, { glob: '!*.md' },
    { pattern: '^needle$' }, { pattern: 'one$|8.3' }, { pattern: '^$' }, { pattern: '^caf. ' }, { pattern: '[^a-z] needle \\W+$' }, { pattern: '\\bигла\\b' }, { pattern: 'ИГЛ\\w+$' }, { pattern: 'needle.*\\s\\w+' }, { pattern: '^\\W' }, { pattern: 'nothing|слов' },
  ]) {
    const found = await search(folder, rg, params)
    // The parameters stand on both sides so that a failure shows which search it was.
    expect([params, await search(folder, null, params)]).toEqual([params, found])
    // Without this, two searches that both find nothing would pass as equal.
    expect(found.matches).not.toEqual([])
  }
  const { matches, truncated } = await search(folder, rg, {})
  expect(truncated).toBe(false)
  // The order is checked too. `large:6001` shows that line numbers run on across blocks: 6000
  // lines of 200 bytes come before the match.
  expect(matches.map(({ path, line }) => `${path}:${line}`)).toEqual([
    '.hidden/a.txt:1', 'README.md:1', 'README.md:3', 'docs/deep/наука.md:1', 'docs/guide.MD:1', 'dx:1', 'foo :1', 'keep.log:1', 'large:6001',
    'late zero:1', 'local.txt:1', 'long line:1', 'marked:1', 'not UTF-8:1', 'one:1', 'src/a.log:1', 'src/dist/a.txt:1', 'src/out/a.txt:1', 'sub/a.txt:1', 'two\n\nlines.txt:1',
  ])
})

test.skipIf(!rg)('no more than was asked for', async () => {
  const folder = await connectedFolder({ 'a.txt': 'needle\n'.repeat(300), 'b.txt': `${'x'.repeat(5000)}y`, 'c.txt': 'z\nz\n' })
  for (const program of [rg, null]) {
    // 300 lines match and 500 are asked for, but 200 is the most a search gives.
    expect((await search(folder, program, { limit: 500 })).matches).toHaveLength(200)
    // Two matches at a limit of 2 are complete; only a further one makes the answer truncated, as
    // with limit 1 below.
    expect(await search(folder, program, { pattern: 'z', limit: 2 })).toMatchObject({ truncated: false })
    expect(await search(folder, program, { pattern: 'z', limit: 1 })).toMatchObject({ matches: [{ path: 'c.txt', line: 1, text: 'z' }], truncated: true })
    // The match is character 5001, yet the text given is the first 1000 of its line.
    expect((await search(folder, program, { pattern: 'y' })).matches[0]?.text).toBe('x'.repeat(1000))
  }
})

test('a search program that fails is replaced', async () => {
  const folder = await connectedFolder({ 'a.txt': 'needle' })
  const broken = join(folder.root, 'rg')
  // `rg` ends with 1 for no match and with 2 for an error, so this must not pass as an empty
  // answer.
  await putScript(broken, '#!/bin/sh\nexit 2\n')
  expect((await search(folder, broken, {})).matches).toHaveLength(1)
  // Now the program can't even be started, which is another way to fail than a bad exit code.
  await chmod(broken, 0o644)
  expect((await search(folder, broken, {})).matches).toHaveLength(1)
})

test('expressions from outside: invalid ones are refused, heavy ones end', async () => {
  const folder = await connectedFolder()
  await writeFile(join(folder.root, 'a.txt'), 'a'.repeat(50_000))
  // After the unclosed group come a lookahead, a lookbehind and a back reference: JavaScript knows
  // them, but engines with linear time don't.
  for (const pattern of ['(a', '(?=a)', '(?<!a)b', '(a)\\1']) {
    await expect(search(folder, rg, { pattern })).rejects.toMatchObject({ code: 'invalid_params', message: 'Некорректное регулярное выражение', details: { pattern } })
  }
  // Nothing can follow `$` here, and a backtracking engine would try exponentially many ways to
  // split 50,000 letters before giving up.
  expect((await search(folder, null, { pattern: '(a+)+$b' })).matches).toEqual([])
})
