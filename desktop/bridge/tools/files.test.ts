/*
 * Calls the file tools on a connected temporary folder and checks both their answers and what is
 * on disk afterwards. `connectedFolder` lays out the files and gives `root` along with `call`, for
 * a tool's result alone, and `dispatch`, for the result with the blob beside it. Where overwriting
 * matters the calls carry a chat id, because what a chat has read is remembered for that chat. The
 * last test goes below the tools, to the functions that open and write files.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmod, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { connectedFolder, inTurnOf } from '../device.fixture.ts'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { openRegularFile } from '../files/regular.ts'
import { folderState } from '../folder-state.fixture.ts'
import { testFolder } from '../folder.fixture.ts'

/**
 * `lines(2)` is `1\n2\n`: the last line is ended too.
 */
const lines = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}\n`).join('')

// `offset` is the number of lines to skip: of 12 lines, offset 10 leaves 11 and 12. `truncated` is
// true there although the end is reached, since earlier lines are left out. A final line feed
// starts no further line, yet an empty file counts as one line. Only the line feed is taken off
// the end, so a CR before it stays.
test.each([
  ['12 lines from the 11th', lines(12), { offset: 10 }, { content: '11\n12', totalLines: 12, truncated: true }],
  ['past the end', lines(2), { offset: 5 }, { content: '', totalLines: 2, truncated: true }],
  ['an empty file', '', {}, { content: '', totalLines: 1, truncated: false }],
  ['CR LF', 'a\r\nb\r\n', {}, { content: 'a\r\nb\r', totalLines: 2, truncated: false }],
  ['no final line feed', 'a\nb', {}, { content: 'a\nb', totalLines: 2, truncated: false }],
  ['a binary file', 'a\0b', {}, { content: '', totalLines: 0, encoding: 'binary', truncated: true }],
])('reading %s', async (_, content, params, result) => {
  const { call } = await connectedFolder({ 'a.txt': content })
  expect(await call('read_file', { path: 'a.txt', ...params })).toMatchObject(result)
})

test('a long file comes in pieces', async () => {
  // `я` takes two bytes in UTF-8, so the 524,288 characters expected below are 1,048,576 bytes.
  // Two lines of `some.txt` would need 1,200,001 bytes, which is over that, so just the first
  // whole line comes.
  const { call } = await connectedFolder({ 'long.txt': lines(3000), 'wide.txt': 'я'.repeat(1_000_000), 'some.txt': `${'x'.repeat(600_000)}\n`.repeat(3) })
  const long = await call('read_file', { path: 'long.txt', limit: 5000 })
  // A `limit` of 5000 does not lift the cap of 2000 lines, while `totalLines` still counts the
  // whole file.
  expect([long.content.split('\n').length, long.totalLines, long.truncated]).toEqual([2000, 3000, true])
  const wide = await call('read_file', { path: 'wide.txt' })
  expect([wide.content.length, wide.truncated]).toEqual([524_288, true])
  expect((await call('read_file', { path: 'some.txt' })).content).toHaveLength(600_000)
})

test('only regular files are opened: a named pipe would block for good', async () => {
  const { root, call } = await connectedFolder({ 'dir/a.txt': 'a' })
  // Opening a pipe for reading waits for a writer, and none ever comes here: a tool that opened it
  // plainly would hang the test instead of failing it.
  execFileSync('mkfifo', [join(root, 'pipe')])
  const message = 'Путь не является файлом'
  await expect(call('read_file', { path: 'pipe' })).rejects.toMatchObject({ code: 'invalid_params', message, details: { path: 'pipe' } })
  await expect(call('edit_file', { path: 'pipe', oldString: 'a', newString: 'b' })).rejects.toMatchObject({ message })
  await expect(call('write_file', { path: 'pipe', content: 'b' })).rejects.toMatchObject({ message })
  await expect(call('import_file', { path: 'pipe' })).rejects.toMatchObject({ message })
  await expect(call('import_file', { path: 'dir' })).rejects.toMatchObject({ message })
  await expect(call('read_file', { path: 'dir' })).rejects.toMatchObject({ message: 'Путь является директорией' })
  // The search has to pass over the pipe as well; its one match is in `dir/a.txt`.
  expect((await call('search_files', { pattern: 'a' })).matches).toHaveLength(1)
})

test('a listing holds nothing hidden, secret or outside', async () => {
  // `dist` drops out through `.gitignore`, which is itself listed: a leading dot alone hides
  // nothing.
  const { root, call } = await connectedFolder({
    'b/deep/c.txt': 'c', 'a.txt': 'abc', '.env': 'x', '.gitignore': 'dist\n', 'dist/x': 'x', '.git/HEAD': 'x', 'credentials-old/a.txt': 'x',
  })
  await symlink('a.txt', join(root, 'inside'))
  await symlink('/etc/passwd', join(root, 'outside'))
  const { entries, truncated } = await call('list_dir', { depth: 2 })
  // Depth 2 reaches `b/deep` but not the file in it. The upper level comes whole before the next
  // one, and only files have a size.
  expect(entries.map(({ path, type, size }) => [path, type, size])).toEqual([
    ['.gitignore', 'file', 5], ['a.txt', 'file', 3], ['b', 'dir', undefined], ['inside', 'symlink', undefined], ['b/deep', 'dir', undefined],
  ])
  expect(truncated).toBe(false)
  // An ignored folder that is asked for by name gives an empty list, whereas a missing one is an
  // error.
  expect((await call('list_dir', { path: 'dist' })).entries).toEqual([])
  await expect(call('list_dir', { path: 'none' })).rejects.toMatchObject({ code: 'not_found', details: { path: 'none' } })
})

test('files are found by name or by path', async () => {
  const { call } = await connectedFolder({ 'README.md': '', 'docs/a.MD': '', 'docs/deep/b.md': '', 'c.txt': '' }, { maxDirEntries: 2 })
  // `*` does not cross a slash, so `docs/deep/b.md` stays out; case is ignored, so `.MD` matches.
  expect(await call('find_files', { glob: './docs/*.md' })).toEqual({ paths: ['docs/a.MD'], truncated: false })
  // Three names match and the folder allows two, hence the cut. In the next call the limit of 1 is
  // met exactly and nothing is left over, so `truncated` is false.
  expect(await call('find_files', { glob: '*.md' })).toEqual({ paths: ['README.md', 'docs/a.MD'], truncated: true })
  expect(await call('find_files', { glob: '*.{txt,js}', limit: 1 })).toEqual({ paths: ['c.txt'], truncated: false })
})

test('an edit keeps CR LF and takes the new text as it is', async () => {
  const { root, call } = await connectedFolder({ 'a.txt': 'one\r\ntwo\r\nthree\r\n' })
  // `oldString` has bare line feeds and still matches the CR LF text. `$&` and `$1` are
  // replacement patterns to `String.replace`; they must land in the file literally.
  const edit = await call('edit_file', { path: 'a.txt', oldString: 'one\ntwo\n', newString: '$&\n$1\n' })
  // The fourth line of the hunk is the empty one after the final line feed, shown as a lone space.
  expect(edit).toEqual({ replacements: 1, diff: '--- a/a.txt\n+++ b/a.txt\n@@ -1,4 +1,4 @@\n-one\r\n-two\r\n+$&\r\n+$1\r\n three\r\n ' })
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('$&\r\n$1\r\nthree\r\n')
})

test('an edit that is not certain changes nothing', async () => {
  // The bytes of `old.txt` are not valid UTF-8, and `mark.txt` starts with a byte order mark,
  // which an edit has to keep.
  const { root, call } = await connectedFolder({ 'a.txt': 'aXbXc', 'old.txt': Buffer.from('\xcf\xf0\xe8\xe2\xe5\xf2 a', 'latin1'), 'mark.txt': '\uFEFFa\n' })
  await expect(call('edit_file', { path: 'a.txt', oldString: 'X', newString: 'Y' })).rejects.toMatchObject({ code: 'ambiguous_match', message: expect.stringContaining('2 раз(а)'), details: { occurrences: 2 } })
  await expect(call('edit_file', { path: 'a.txt', oldString: 'x', newString: 'Y' })).rejects.toMatchObject({ code: 'no_match' })
  await expect(call('edit_file', { path: 'old.txt', oldString: 'a', newString: 'b' })).rejects.toMatchObject({ code: 'invalid_params', message: expect.stringContaining('UTF-8') })
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('aXbXc')
  expect((await call('edit_file', { path: 'a.txt', oldString: 'X', newString: 'Y', replaceAll: true })).replacements).toBe(2)
  await call('edit_file', { path: 'mark.txt', oldString: 'a', newString: 'b' })
  expect(await readFile(join(root, 'mark.txt'), 'utf8')).toBe('\uFEFFb\n')
})

test('writing keeps line endings, rights and links, and leaves nothing behind', async () => {
  // 254 bytes in UTF-8, while common file systems allow 255 for a name: a temporary name made by
  // adding to this one would not fit.
  const long = 'я'.repeat(127)
  const { root, call } = await connectedFolder({ 'crlf.txt': 'a\r\n', 'run.sh': 'a', [long]: 'a' })
  await chmod(join(root, 'run.sh'), 0o775)
  await symlink('run.sh', join(root, 'link'))
  // Only the bare line feed gains a CR, as the file has CR LF: `b\r\nc\r\n` is 6 bytes.
  expect(await call('write_file', { path: 'crlf.txt', content: 'b\nc\r\n' })).toEqual({ bytesWritten: 6, created: false })
  expect(await readFile(join(root, 'crlf.txt'), 'utf8')).toBe('b\r\nc\r\n')
  // The write goes through the link to `run.sh`, whose rights must outlast the replacement.
  await call('write_file', { path: 'link', content: 'b' })
  expect(await readFile(join(root, 'run.sh'), 'utf8')).toBe('b')
  expect((await stat(join(root, 'run.sh'))).mode & 0o777).toBe(0o775)
  await call('write_file', { path: long, content: 'b' })

  await expect(call('write_file', { path: 'new/dir/a.txt', content: 'a' })).rejects.toMatchObject({ code: 'not_found', message: 'Директория не существует' })
  expect(await call('write_file', { path: 'new/dir/a.txt', content: 'a\n', createDirs: true })).toEqual({ bytesWritten: 2, created: true })
  // 600,000 characters of two bytes each are 1,200,000 bytes: the limit is on bytes.
  await expect(call('write_file', { path: 'a.txt', content: 'я'.repeat(600_000) })).rejects.toMatchObject({ code: 'too_large' })
  // Neither the refused `a.txt` nor a temporary file may show up here.
  expect((await readdir(root)).sort()).toEqual(['crlf.txt', 'link', 'new', 'run.sh', long])
})

test('what somebody wrote since the chat read the file is not lost', async () => {
  const { root, call } = await connectedFolder({ 'a.txt': 'one\n' })
  const chat = { call: { chatId: 'c' } }
  await call('read_file', { path: 'a.txt' }, chat)
  await writeFile(join(root, 'a.txt'), 'the user\'s own\n')
  const write = () => call('write_file', { path: 'a.txt', content: 'two\n' }, chat)
  await expect(write()).rejects.toMatchObject({ code: 'invalid_params', details: { path: 'a.txt', changed: true } })
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('the user\'s own\n')
  // An edit works on the text as it is now, so it needs no earlier read, and afterwards the chat
  // is up to date: the same write that was refused goes through.
  await call('edit_file', { path: 'a.txt', oldString: 'own', newString: 'text' }, chat)
  await write()
  // The second write shows that a write, too, renews what the chat has seen.
  await write()
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('two\n')
})

test('a hidden secret is not replaced by the mark that stands for it', async () => {
  const config = 'name: a\npassword: abcdefghijk1\n'
  const { root, call } = await connectedFolder({ 'config.yml': config })
  const { content } = await call('read_file', { path: 'config.yml' })
  // The text that was read carries the mark in place of the password; saving it whole would
  // destroy the real value.
  await expect(call('write_file', { path: 'config.yml', content: content.replace('name: a', 'name: b') })).rejects.toMatchObject({ code: 'invalid_params', message: expect.stringContaining('[REDACTED:secret]') })
  // An edit touches just its fragment, so the password line stays as it is on disk.
  await call('edit_file', { path: 'config.yml', oldString: 'name: a', newString: 'name: b' })
  expect(await readFile(join(root, 'config.yml'), 'utf8')).toBe(config.replace('name: a', 'name: b'))
})

test('a file goes to the chat and comes back', async () => {
  // Zero bytes and 255 would not survive a detour through UTF-8 text.
  const bytes = Buffer.from([0, 255, 10, 0])
  const { root, call, dispatch } = await connectedFolder({ 'docs/report.PDF': bytes, 'archive.tar.gz': '' })
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  const imported = await dispatch('import_file', { path: 'docs/report.PDF' })
  expect(imported).toMatchObject({ result: { path: 'docs/report.PDF', name: 'report.PDF', size: 4, sha256, mime: 'application/pdf' }, blob: bytes })
  expect((await dispatch('import_file', { path: 'archive.tar.gz' })).result).toMatchObject({ size: 0, mime: 'application/octet-stream' })

  const save = (path: string, more = {}, input: Buffer | undefined = bytes) => call('save_to_folder', { path, size: 4, sha256, ...more }, { ...inTurnOf('c', 't'), input })
  // `torn` is also 4 bytes long, so the size agrees and only the hash gives the damage away.
  await expect(save('new/a.bin', {}, Buffer.from('torn'))).rejects.toMatchObject({ code: 'internal', message: expect.stringContaining('повредился') })
  // `created` is true: the damaged attempt left no file behind. The missing folder `new` is made
  // without being asked for.
  expect(await save('new/a.bin')).toEqual({ path: 'new/a.bin', bytesWritten: 4, created: true })
  await expect(save('new/a.bin')).rejects.toMatchObject({ code: 'invalid_params', details: { path: 'new/a.bin', exists: true } })
  expect(await save('new/a.bin', { overwrite: true })).toMatchObject({ created: false })
  await expect(save('new')).rejects.toMatchObject({ message: 'По этому пути лежит папка' })
  // `new/..` leads back to the connected folder itself, which is no place for a file.
  await expect(save('new/..')).rejects.toMatchObject({ code: 'invalid_params' })
  expect(await readFile(join(root, 'new/a.bin'))).toEqual(bytes)
})

test.each([
  ['import_file', { path: 'a.txt' }],
  ['read_file', { path: 'a.txt' }],
  ['search_files', { pattern: 'a' }],
])('%s that is cancelled at any moment is answered, and nothing fails behind it', async (tool, params) => {
  const { dispatch } = await connectedFolder({ 'a.txt': 'a'.repeat(100_000) })
  // Cancels after 0 to 19 turns of the event loop, to hit the call before its start, amid its
  // reading and perhaps after its end.
  for (let turns = 0; turns < 20; turns++) {
    const cancelling = new AbortController()
    // A rejection becomes its code, so an error other than `cancelled` fails the check below. A
    // promise that rejects with nobody waiting makes Vitest fail the run.
    const answer = dispatch(tool, params, { signal: cancelling.signal }).then(() => 'done', ({ code }) => code)
    for (let turn = 0; turn < turns; turn++) await setImmediate()
    cancelling.abort()
    expect(['done', 'cancelled']).toContain(await answer)
  }
})

test('a directory that turns into a link after the check leads nowhere', async () => {
  const outside = await testFolder({ 'a.txt': 'far' })
  const root = await testFolder()
  // The link is there from the start and the functions are called directly, which equals a swap
  // after the path check.
  await symlink(outside, join(root, 'dir'))
  await expect(openRegularFile(join(root, 'dir/a.txt'))).rejects.toMatchObject({ code: 'ENOENT' })
  await expect(writeFileAtomic(join(root, 'dir/a.txt'), 'near')).rejects.toMatchObject({ code: 'ENOENT' })
  // The file outside keeps its content and rights, and no temporary file has appeared next to it.
  expect(await folderState(outside)).toEqual({ 'a.txt': '644 far' })
})
