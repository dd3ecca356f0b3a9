/*
 * Exercises checkpoints on real folders: a state is recorded, files are altered, and a restore has
 * to bring the recorded state back. Tests go either through `call`, which runs the tools, or
 * straight to `ensureTurnCheckpoint` and `restoreCheckpoint`; a few write records themselves
 * through `ShadowRepository`. The usual measure is `folderState` taken at two moments and compared
 * whole, so a file too many fails just like a missing one. A restore also returns an `undoId`,
 * with which several tests go forward again.
 */
import { execFileSync } from 'node:child_process'
import { chmod, mkdir, readdir, readFile, rename, rm, stat, symlink, truncate, unlink, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { connectedFolder, inTurnOf } from '../device.fixture.ts'
import { folderState } from '../folder-state.fixture.ts'
import { git, putFiles, testFolder } from '../folder.fixture.ts'
import { prune, readCheckpoints } from './history.ts'
import { playKills } from './kills.fixture.ts'
import { EMPTY_TREE, ShadowRepository } from './shadow.ts'
import { ensureTurnCheckpoint, listCheckpoints, restoreCheckpoint } from './store.ts'
import { playTurns } from './turns.fixture.ts'

/**
 * Calls made with this belong to one turn, so they share the checkpoint `turn:chat:1`, which holds
 * the state before the first of them.
 */
const turn = inTurnOf('chat', '1')

test.each(['no repository', 'a repository', 'repositories inside', 'a new repository inside'])('a turn is taken back and put on again: %s', async (kind) => {
  const { root, call } = await connectedFolder({
    'a.txt': 'one\r\ntwo\r\n', 'b.txt': 'one\n', 'empty': '', 'binary': Buffer.from([0, 1, 255, 13, 10]), 'old name.txt': 'same\n',
    'sub/inner.txt': 'one\n', 'sub/deep/er/inner.txt': 'one\n', 'untouched': 'x', 'приказ.txt': 'один\n',
    // None of this may change a byte on its way through the record.
    '.gitattributes': '* text=auto eol=crlf ident filter=any working-tree-encoding=UTF-16\n',
  })
  if (kind === 'a repository') git(root, 'init', '-q')
  // Left to itself, git records a nested repository with a commit as a mere link to that commit,
  // and refuses one that has no commit yet. The files inside have to be recorded in both cases.
  for (const dir of kind.endsWith('inside') ? ['sub', 'sub/deep/er'] : []) {
    git(join(root, dir), 'init', '-q')
    if (kind === 'repositories inside') git(join(root, dir), 'commit', '-qm', 'x', '--allow-empty')
  }
  await writeFile(join(root, 'large'), '')
  // Growing an empty file gives it 100 MB without writing them. That is too large for a record, so
  // the file is expected in `skipped`.
  await truncate(join(root, 'large'), 100_000_000)
  await chmod(join(root, 'b.txt'), 0o600)
  await chmod(join(root, 'empty'), 0o755)
  await symlink('a.txt', join(root, 'link'))
  const before = await folderState(root)
  const timesBefore = await stat(join(root, 'untouched'))

  // This first call takes the checkpoint. The later changes made directly on disk have to come
  // back too, because the record covers the folder and not just what tools touched.
  await call('edit_file', { path: 'a.txt', oldString: 'two', newString: 'three' }, turn)
  await call('write_file', { path: 'sub/inner.txt', content: 'two\n' }, turn)
  await call('write_file', { path: 'made/by/hand.txt', content: 'new\n', createDirs: true }, turn)
  await unlink(join(root, 'b.txt'))
  await unlink(join(root, 'приказ.txt'))
  await unlink(join(root, 'link'))
  await symlink('b.txt', join(root, 'link'))
  await writeFile(join(root, 'binary'), Buffer.from([7, 0]))
  await rename(join(root, 'old name.txt'), join(root, 'new name.txt'))
  await chmod(join(root, 'empty'), 0o644)
  await unlink(join(root, 'sub/deep/er/inner.txt'))
  await writeFile(join(root, 'sub/deep/er/second.txt'), 'x')
  const after = await folderState(root)

  const { checkpoints } = await call('checkpoint_list', { chatId: 'chat' })
  expect(checkpoints).toMatchObject([{ id: 'turn:chat:1', kind: 'turn', chatId: 'chat', turnId: '1', skipped: ['large'] }])
  const restored = await call('checkpoint_restore', { id: 'turn:chat:1' }, { policy: 'edit' })
  expect(await folderState(root)).toEqual(before)
  // The twelve are `a.txt`, `b.txt`, `empty`, `binary`, `link`, `приказ.txt`, `sub/inner.txt`,
  // `made/by/hand.txt`, two files in `sub/deep/er`, and both names of the renamed file, which
  // counts as one removed and one added.
  expect(restored).toMatchObject({ changedTotal: 12, skipped: ['large'] })
  expect(await readdir(root)).not.toContain('made')
  // An unchanged modification time shows that the restore did not rewrite a file that already had
  // the right content.
  expect((await stat(join(root, 'untouched'))).mtimeMs).toBe(timesBefore.mtimeMs)

  await call('checkpoint_restore', { id: restored.undoId })
  expect(await folderState(root)).toEqual(after)
})

test('the user\'s own repository and ignored files stay as they are', async () => {
  const { root, workspace, call } = await connectedFolder({ 'a.txt': 'one\n', '.gitignore': 'private\nkept\n', 'private': 'mine', 'kept': 'one\n' })
  git(root, 'init', '-q')
  // `-f` is needed because `kept` is ignored; once in the index it counts as tracked in spite of
  // the rule.
  git(root, 'add', '-f', 'a.txt', 'kept')
  git(root, 'commit', '-qm', 'one')
  // A second source of ignore rules, outside of the folder's own `.gitignore`.
  await writeFile(join(root, '.git/info/exclude'), 'own\n')
  await putFiles(root, { own: 'mine' })

  await ensureTurnCheckpoint(workspace, 'chat', '1')
  await putFiles(root, { 'a.txt': 'two\n', 'private': 'mine, later', 'own': 'mine, later', 'kept': 'two\n' })
  git(root, 'add', 'a.txt')
  git(root, 'commit', '-qm', 'two')
  // Commit ids and index entries together reveal any write to the user's repository. They are
  // compared after the second commit, so going back in the files may not move the history or the
  // index back.
  const repository = () => [git(root, 'log', '--format=%H'), git(root, 'ls-files', '--stage')]
  const before = repository()

  const { changed } = await call('checkpoint_restore', { id: 'turn:chat:1' })
  // What the repository keeps is not ignored, whatever the rules say.
  expect(changed).toEqual(['a.txt', 'kept'])
  expect(repository()).toEqual(before)
  const stateOfIgnored = { private: expect.stringContaining('later'), own: expect.stringContaining('later') }
  expect(await folderState(root)).toMatchObject({ 'a.txt': expect.stringContaining('one'), ...stateOfIgnored })

  // The list of what was ignored may have gone since.
  await rm(join(root, '.git'), { recursive: true })
  await call('checkpoint_restore', { id: 'turn:chat:1' })
  // Without `.git` no rule hides `own` any more. Only the list kept in the checkpoint still tells
  // that the file was there unrecorded and may not be removed.
  expect(await folderState(root)).toMatchObject(stateOfIgnored)
})

// The two rules swap what is hidden: at first `old.log` is ignored and `data.txt` recorded, later
// the reverse. The restore has to write `data.txt` although it is ignored by then, and has to keep
// `old.log`, which now looks like a file added since.
test('a change of the ignore rules costs no file', async () => {
  const { root, workspace } = await connectedFolder({ '.gitignore': '*.log\n', 'old.log': 'was ignored', 'data.txt': 'one' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await putFiles(root, { '.gitignore': 'data.txt\n', 'data.txt': 'two', 'new.txt': 'new' })
  const after = await folderState(root)
  const { undoId, changed } = await restoreCheckpoint(workspace, 'turn:c:1')
  expect(changed).toEqual(['.gitignore', 'data.txt', 'new.txt'])
  // Each value is the octal rights, a space and the content.
  expect(await folderState(root)).toEqual({ '.gitignore': '644 *.log\n', 'old.log': '644 was ignored', 'data.txt': '644 one' })
  await restoreCheckpoint(workspace, undoId)
  expect(await folderState(root)).toEqual(after)

  // A file that the undo removes again, although the rules it brings back would hide it.
  await unlink(join(root, 'data.txt'))
  const without = await folderState(root)
  // The undo record made here has to state that `data.txt` was absent; a hidden path without such
  // a note counts as unknown, and the undo would leave the file in place.
  const second = await restoreCheckpoint(workspace, 'turn:c:1')
  await restoreCheckpoint(workspace, second.undoId)
  expect(await folderState(root)).toEqual(without)
})

test('files that a record left out for their size are never touched', async () => {
  const large = Buffer.alloc(21 * 1024 * 1024, 'a')
  // The second line of a name must not hide another file from the record.
  const { root, workspace } = await connectedFolder({ 'grows': 'small', 'shrinks': large, 'added': '', 'x\nthesis': large, 'thesis': 'mine' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await putFiles(root, { grows: large, shrinks: 'small', added: large })
  const restored = await restoreCheckpoint(workspace, 'turn:c:1')
  // A path is left alone if either side lacks its content: `shrinks` was too large at the
  // checkpoint, `grows` and `added` are too large just before the restore, and `x\nthesis` is so
  // both times.
  expect(restored).toMatchObject({ changed: [], skipped: ['added', 'grows', 'shrinks', 'x\nthesis'] })
  expect(await readFile(join(root, 'thesis'), 'utf8')).toBe('mine')
  expect((await readFile(join(root, 'grows'))).length).toBe(large.length)
  expect(await readFile(join(root, 'shrinks'), 'utf8')).toBe('small')
  // The newest record comes first. Each lists only what it left out itself, whereas the restore
  // above reports both lists joined.
  expect((await listCheckpoints(workspace)).map(({ kind, skipped }) => [kind, skipped])).toEqual([['restore', ['added', 'grows', 'x\nthesis']], ['turn', ['shrinks', 'x\nthesis']]])
})

test('files and directories that take each other\'s place', async () => {
  const { root, workspace } = await connectedFolder({ 'x': 'file', 'y/a': 'in directory', 'y/b/c': 'deeper' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  const before = await folderState(root)
  await rm(join(root, 'x'))
  await rm(join(root, 'y'), { recursive: true })
  // Both paths change their kind: `x` becomes a directory and `y` a file. Whatever stands in the
  // way has to be removed before the old entry can be written, or the write fails.
  await putFiles(root, { 'x/a': 'in directory', 'y': 'file' })
  await restoreCheckpoint(workspace, 'turn:c:1')
  expect(await folderState(root)).toEqual(before)
})

test('a link on the way leads no restore out of the folder', async () => {
  const { root, workspace } = await connectedFolder({ 'dir/a.txt': 'old' })
  const other = await connectedFolder({ 'a.txt': 'not yours' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await rm(join(root, 'dir'), { recursive: true })
  // The same file name exists behind the link, so writing `dir/a.txt` without looking at `dir`
  // would overwrite a file in the other folder. The link has to give way to a real directory
  // first.
  await symlink(other.root, join(root, 'dir'))
  await restoreCheckpoint(workspace, 'turn:c:1')
  expect(await readFile(join(other.root, 'a.txt'), 'utf8')).toBe('not yours')
  expect(await readFile(join(root, 'dir/a.txt'), 'utf8')).toBe('old')
})

test('a repository that lists files outside of the folder costs no checkpoint', async () => {
  const { root, workspace } = await connectedFolder({ '.gitignore': 'build\n', 'build/kept': 'x', 'a.txt': 'one' })
  git(root, 'init', '-q')
  git(root, 'add', '-f', '.')
  await rm(join(root, 'build'), { recursive: true })
  // The index still lists `build/kept`, but on disk that path now runs through a link, and git
  // refuses to add paths beyond one. The checkpoint has to succeed all the same.
  await symlink((await connectedFolder({ kept: 'not yours' })).root, join(root, 'build'))
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await writeFile(join(root, 'a.txt'), 'two')
  expect((await restoreCheckpoint(workspace, 'turn:c:1')).changed).toEqual(['a.txt'])
})

test('only the newest checkpoints are kept', async () => {
  const { root, workspace, call } = await connectedFolder({ a: '0' })
  // One turn more than the 30 that are kept. Each checkpoint is taken before the write, so turn 2
  // holds the content `1`.
  for (let number = 1; number <= 31; number++) {
    await ensureTurnCheckpoint(workspace, 'a/b:c', `..${number}`)
    await writeFile(join(root, 'a'), String(number))
  }
  const checkpoints = await listCheckpoints(workspace, 'a/b:c')
  // Characters that a git ref can't hold are replaced in the id: `a/b:c` becomes `a_b_c` and
  // `..31` becomes `_31`. Listing still takes the chat id as the caller knows it.
  expect([checkpoints.length, checkpoints[0]?.id]).toEqual([30, 'turn:a_b_c:_31'])
  expect(await listCheckpoints(workspace, 'other')).toEqual([])
  const restore = (id: string) => call('checkpoint_restore', { id })
  // A well-formed id whose record was pruned gets another message than `turn:x`, which lacks the
  // turn part.
  await expect(restore('turn:a_b_c:_1')).rejects.toMatchObject({ code: 'not_found', message: 'Снапшот не найден — возможно, он уже удалён как старый' })
  await expect(restore('turn:x')).rejects.toMatchObject({ code: 'not_found', message: 'Неизвестный снапшот' })
  await restore('turn:a_b_c:_2')
  expect(await readFile(join(root, 'a'), 'utf8')).toBe('1')
  const fresh = await connectedFolder()
  await expect(fresh.call('checkpoint_restore', { id: 'turn:a:b' })).rejects.toMatchObject({ code: 'not_found', message: 'Для этой папки нет снапшотов' })
})

test('an old undo keeps no endless row of later states', async () => {
  const { workspace } = await connectedFolder()
  const shadow = await ShadowRepository.of(workspace)
  await shadow.prepare()
  // Record 0 is a restore and the oldest, the others are turns. With 100 records `prune` removes
  // nothing, although 30 is the usual number; the 101st record ends that and brings the count down
  // to 30.
  for (let number = 0; number <= 100; number++) {
    const ref = number ? `refs/vesk/turns/c/${number}` : 'refs/vesk/restores/0'
    // The creation time comes from the number, one millisecond apart, which fixes the order
    // however fast the loop runs. The content plays no part, hence the empty tree.
    await shadow.commit(ref, JSON.stringify({ createdAt: new Date(number).toISOString() }), EMPTY_TREE)
    if (number >= 99) await prune(shadow)
    if (number === 99) expect((await readCheckpoints(shadow)).length).toBe(100)
  }
  expect((await readCheckpoints(shadow)).length).toBe(30)
})

test('a restore of many files names the first 200', async () => {
  const { root, workspace } = await connectedFolder()
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await mkdir(join(root, 'many'))
  await Promise.all(Array.from({ length: 250 }, (_, index) => writeFile(join(root, 'many', String(index)), '')))
  const { changed, changedTotal } = await restoreCheckpoint(workspace, 'turn:c:1')
  // The list of names stops at 200 while the total still counts all 250, and the empty listing
  // shows that the directory `many` went with its files.
  expect([changed.length, changedTotal, await readdir(root)]).toEqual([200, 250, []])
})

// The whole check is an empty list of faults; if there are any, the comparison prints them. The
// run gets two minutes because vitest's default limit is five seconds.
test('random turns, edits and restores leave what a model expects', { timeout: 120_000 }, async () => {
  expect((await playTurns(8, 2)).faults).toEqual([])
})

test('a host that is killed leaves no torn file, and the folder can be put back', { timeout: 120_000 }, async () => {
  expect((await playKills(4, 7)).faults).toEqual([])
})

// Hidden paths are not recorded when the turn begins, so a tool's write has to add the earlier
// state of its path to the checkpoint. It does so once per path: `local.json` is written twice,
// and what comes back is `mine`, not `changed`.
test('what a tool writes comes back, also where the rules hide it; what else is hidden stays', async () => {
  const { root, call } = await connectedFolder({ '.gitignore': 'local.json\nmade.json\ndist\n', 'local.json': 'mine', 'dist/app.js': 'built' })
  const before = await folderState(root)
  await call('write_file', { path: 'local.json', content: 'changed' }, turn)
  await call('edit_file', { path: 'local.json', oldString: 'changed', newString: 'changed twice' }, turn)
  await call('write_file', { path: 'made.json', content: 'new' }, turn)
  await call('write_file', { path: 'later.json', content: 'new, then hidden' }, turn)
  await call('write_file', { path: 'dist/made/by/tool.js', content: 'new', createDirs: true }, turn)
  // `later.json` was visible when it was written and is hidden only from here on; the restore
  // still has to remove it.
  await call('edit_file', { path: '.gitignore', oldString: 'dist', newString: 'dist\nlater.json' }, turn)
  await writeFile(join(root, 'dist/app.js'), 'built again')
  const after = await folderState(root)

  const { undoId } = await call('checkpoint_restore', { id: 'turn:chat:1' })
  // `dist/app.js` was changed without a tool, so nothing recorded its earlier content and it keeps
  // the new one.
  expect(await folderState(root)).toEqual({ ...before, 'dist/app.js': '644 built again' })
  expect(await readdir(join(root, 'dist'))).toEqual(['app.js'])
  await call('checkpoint_restore', { id: undoId })
  expect(await folderState(root)).toEqual(after)
})

test('a hidden file that could not be recorded is named, and never comes back as a tool left it', async () => {
  const { root, call } = await connectedFolder({ '.gitignore': 'local.json', 'local.json': 'mine' })
  await call('write_file', { path: 'other', content: '' }, turn)
  // The checkpoint of the turn exists already, so the commit that fails is the one for
  // `local.json` before its first write. By the second write the file holds `first`, and recording
  // that would present a tool's content as the user's; the path is reported as skipped instead.
  vi.spyOn(ShadowRepository.prototype, 'commit').mockRejectedValueOnce(new Error('The disk is full'))
  vi.spyOn(console, 'error').mockReturnValueOnce()
  for (const content of ['first', 'second']) await call('write_file', { path: 'local.json', content }, turn)
  vi.restoreAllMocks()
  expect((await call('checkpoint_restore', { id: 'turn:chat:1' })).skipped).toEqual(['local.json'])
  expect(await readFile(join(root, 'local.json'), 'utf8')).toBe('second')
})

test('checkpoints of before and after a hidden file was written give it back as it was then', async () => {
  const { root, call } = await connectedFolder({ '.gitignore': 'local.json', 'local.json': '0' })
  // Turn n overwrites the content n - 1, which its checkpoint therefore has to give back.
  for (const content of ['1', '2', '3']) await call('write_file', { path: 'local.json', content }, inTurnOf('chat', content))
  await call('write_file', { path: 'other', content: '' }, inTurnOf('chat', '4'))
  // The order jumps both ways, so each restore starts from a state that another one left. Turn 4
  // never wrote the hidden file, yet its checkpoint has to give `3`.
  for (const id of ['2', '1', '4', '3', '1']) {
    await call('checkpoint_restore', { id: `turn:chat:${id}` })
    expect([id, await readFile(join(root, 'local.json'), 'utf8')]).toEqual([id, String(Number(id) - 1)])
  }
})

test('the user\'s own git settings hide nothing and change nothing', async () => {
  // Git reads these two files from the home directory by default. In force, the first would keep
  // `a.txt` out of the record and the second would bring it back with CRLF line ends.
  const home = await testFolder({ '.config/git/ignore': '*.txt\n', '.config/git/attributes': '* text eol=crlf\n' })
  vi.stubEnv('HOME', home)
  const { root, workspace } = await connectedFolder({ 'a.txt': 'one\n' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await writeFile(join(root, 'a.txt'), 'two')
  await restoreCheckpoint(workspace, 'turn:c:1')
  // Undone before the assertion, so that a failing one doesn't leave later tests with this home
  // directory.
  vi.unstubAllEnvs()
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('one\n')
})

test('a larger file for which there was no room is recorded before a tool replaces it', async () => {
  const [photo, film] = [Buffer.alloc(2 * 1024 * 1024, 'a'), Buffer.alloc(21 * 1024 * 1024, 'a')]
  const { root, call } = await connectedFolder({ 'photo': photo, 'other photo': photo, '.gitignore': 'film', film })
  // With no free space reported, the two photos are left out when the turn begins. `photo` is
  // recorded after all just before the tool replaces it, while `film` is too large even then, and
  // `other photo` is never written and stays in the list.
  vi.spyOn(ShadowRepository.prototype, 'freeSpace').mockResolvedValue(0)
  for (const path of ['photo', 'film']) await call('write_file', { path, content: 'small' }, turn)
  expect((await call('checkpoint_list')).checkpoints[0]?.skipped).toEqual(['film', 'other photo'])
  expect(await call('checkpoint_restore', { id: 'turn:chat:1' })).toMatchObject({ changed: ['photo'], skipped: ['film', 'other photo'] })
  vi.restoreAllMocks()
  expect(photo.equals(await readFile(join(root, 'photo')))).toBe(true)
})

test('a file that was ignored and is tracked since then stays', async () => {
  const { root, workspace } = await connectedFolder({ '.gitignore': 'notes\n.venv/.gitignore', 'notes': 'mine', '.venv/.gitignore': '*', '.venv/lib': 'mine' })
  git(root, 'init', '-q')
  const before = await folderState(root)
  await ensureTurnCheckpoint(workspace, 'c', '1')
  git(root, 'add', '-f', 'notes')
  // The inner `*` rule hid `.venv/lib`. Without it that file, like the newly tracked `notes`,
  // looks as if it had been added since the checkpoint, and the restore may not delete either.
  await rm(join(root, '.venv/.gitignore'))
  await restoreCheckpoint(workspace, 'turn:c:1')
  // The inner rule file was itself ignored, so it does not come back; `toEqual` treats a property
  // that is undefined as missing.
  expect(await folderState(root)).toEqual({ ...before, '.venv/.gitignore': undefined })
})

test('rights and empty directories come back', async () => {
  // Git's tree tells only executable files from others, so modes such as 600 or 711 have to come
  // from the rights kept beside it. The files are named by the decimal value, 0o600 being `384`.
  const modes = [0o600, 0o640, 0o444, 0o664, 0o777, 0o711, 0o500]
  const { root, workspace } = await connectedFolder(Object.fromEntries(modes.map((mode) => [`${mode}`, 'x'])))
  for (const mode of modes) await chmod(join(root, `${mode}`), mode)
  await mkdir(join(root, 'empty/inner'), { recursive: true })
  await mkdir(join(root, 'private'))
  await chmod(join(root, 'private'), 0o700)
  const before = await folderState(root)
  await ensureTurnCheckpoint(workspace, 'c', '1')
  // The first four files only lose their rights, the other three are deleted and have to be
  // created again with theirs.
  for (const mode of modes.slice(0, 4)) await chmod(join(root, `${mode}`), 0o644)
  for (const mode of modes.slice(4)) await rm(join(root, `${mode}`))
  await rm(join(root, 'private'), { recursive: true })
  await putFiles(root, { 'empty/inner/a': 'x', 'new/b': 'x' })
  await restoreCheckpoint(workspace, 'turn:c:1')
  expect(await folderState(root)).toEqual(before)
  // Git's tree holds no empty directories, so they are checked by a listing: `empty/inner` stays
  // without its new file, `private` returns, and `new` is gone.
  expect((await readdir(root, { recursive: true, withFileTypes: true })).filter((entry) => entry.isDirectory()).map(({ name }) => name).sort()).toEqual(['empty', 'inner', 'private'])
  expect((await stat(join(root, 'private'))).mode & 0o777).toBe(0o700)
})

test.runIf(process.platform === 'linux')('a name that is no text is left alone and named', async () => {
  const { root, workspace } = await connectedFolder({ a: 'one' })
  // The last two bytes are not valid UTF-8. The path stays a Buffer, because a string would turn
  // each of them into U+FFFD and name another file; the report below shows just these two
  // replacements.
  const path = Buffer.concat([Buffer.from(join(root, 'old ')), Buffer.from([0xE4, 0xEE])])
  await writeFile(path, 'mine')
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await writeFile(path, 'mine, later')
  expect((await restoreCheckpoint(workspace, 'turn:c:1')).skipped).toEqual(['old \uFFFD\uFFFD'])
  expect(await readFile(path, 'utf8')).toBe('mine, later')
})

test('a change that keeps size and time is seen', async () => {
  const { root, workspace } = await connectedFolder({ a: '0' })
  const time = new Date(2020, 0)
  for (let content = 0; content < 5; content++) {
    await writeFile(join(root, 'a'), String(content))
    // Every version is one byte long and has the same modification time, so a comparison by these
    // two alone would take the old content for the current one. Here the checkpoint follows the
    // write, so turn n holds n.
    await utimes(join(root, 'a'), time, time)
    await ensureTurnCheckpoint(workspace, 'c', String(content))
  }
  for (let content = 0; content < 5; content++) {
    await restoreCheckpoint(workspace, `turn:c:${content}`)
    expect(await readFile(join(root, 'a'), 'utf8')).toBe(String(content))
  }
})

test('only regular files of a sane size are read as rules', async () => {
  const { root, workspace } = await connectedFolder({ 'a': 'one', 'pipe/a': 'one', 'pipe/b': 'one', 'huge/a': 'one', 'pipe/sub/.gitignore': 'b', 'pipe/sub/b': 'one' })
  git(root, 'init', '-q')
  for (const name of ['.gitignore', '.gitattributes', '.gitmodules']) {
    // Opening a pipe for reading waits until someone writes to it, so reading one as a rule file
    // would hang the checkpoint.
    execFileSync('mkfifo', [join(root, 'pipe', name)])
    await writeFile(join(root, 'huge', name), '')
    // One tebibyte in length, but nothing is written; reading it whole would exhaust the memory.
    await truncate(join(root, 'huge', name), 2 ** 40)
  }
  execFileSync('mkfifo', [join(root, '.gitattributes')])
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await putFiles(root, { 'a': 'two', 'pipe/a': 'two', 'huge/a': 'two', 'pipe/sub/b': 'two' })
  // `pipe/sub/b` is missing from the list because the `.gitignore` beside it is a regular file and
  // still applies.
  expect((await restoreCheckpoint(workspace, 'turn:c:1')).changed).toEqual(['a', 'huge/a', 'pipe/a'])
})

test('a folder that was moved away for a turn counts as unknown, not as empty', async () => {
  const { root, workspace } = await connectedFolder({ a: 'mine', 'b/c': 'mine' })
  await ensureTurnCheckpoint(workspace, 'c', '1')
  await rename(root, `${root}-moved`)
  // The path still leads to the files, but the folder itself is now a link.
  await symlink(`${root}-moved`, root)
  await ensureTurnCheckpoint(workspace, 'c', '2')
  await rm(root)
  await rename(`${root}-moved`, root)
  // The second call completes without leaving a record. An empty one would claim that no file
  // existed, and restoring it would delete them all.
  expect((await listCheckpoints(workspace)).map(({ id }) => id)).toEqual(['turn:c:1'])
})

test('empty directories that were hidden all along stay', async () => {
  const { root, call } = await connectedFolder({ '.gitignore': 'dist', 'dist/a': 'built' })
  for (const path of ['dist/empty/inner', 'dist/cache']) await mkdir(join(root, path), { recursive: true })
  await call('write_file', { path: 'b', content: '' }, turn)
  await call('write_file', { path: 'dist/cache/made/c', content: '', createDirs: true }, inTurnOf('chat', '2'))
  // With the rule gone, everything in `dist` becomes visible. Only `made`, which a tool created,
  // may go; `empty/inner` and `cache` existed before, though the first checkpoint could not see
  // them.
  await writeFile(join(root, '.gitignore'), '')
  await call('checkpoint_restore', { id: 'turn:chat:1' })
  expect((await readdir(root, { recursive: true })).sort()).toEqual(['.gitignore', 'dist', 'dist/a', 'dist/cache', 'dist/empty', 'dist/empty/inner'])
})

test('a checkpoint of an earlier version is restored whole, by its own rules', async () => {
  const { root, workspace } = await connectedFolder({
    'a': 'one', 'private': 'one', 'gone': 'one', 'run': 'one', 'sub/.gitignore': 'ignored', 'sub/ignored/b': 'mine', 'own': 'mine',
  })
  for (const [path, mode] of [['private', 0o600], ['gone', 0o600], ['run', 0o700]] as const) await chmod(join(root, path), mode)
  await mkdir(join(root, 'empty/inner'), { recursive: true })
  const before = await folderState(root)
  const shadow = await ShadowRepository.of(workspace)
  await shadow.prepare()
  // This record is built by hand in another form: the rights lie in a separate file, and the
  // message has `excludes` in place of the lists of hidden paths, rights and directories.
  await writeFile(join(shadow.dir, 'modes.json'), JSON.stringify({ private: 0o600, gone: 0o600, run: 0o700 }))
  await shadow.run(['add', '--', '.', ':!own'])
  const message = JSON.stringify({ kind: 'turn', chatId: 'c', turnId: '1', skipped: [], excludes: 'own', createdAt: '2026-01-01T00:00:00.000Z' })
  await shadow.commit('refs/vesk/turns/c/1', message, (await shadow.run(['write-tree'])).trim())

  await rm(join(root, 'gone'))
  // Emptying `sub/.gitignore` exposes `sub/ignored/b`, which the record does not contain. It has
  // to survive by the rules in the recorded tree, just as `own` does by `excludes`.
  await putFiles(root, { 'a': 'two', 'private': 'two', 'run': 'two', 'new/c': 'two', 'sub/.gitignore': '' })
  const { undoId, skipped } = await restoreCheckpoint(workspace, 'turn:c:1')
  expect([await folderState(root), skipped]).toEqual([before, []])
  // `empty` stays although the record says nothing about directories, while `new` is removed with
  // its file.
  expect((await readdir(root)).sort()).toEqual(['a', 'empty', 'gone', 'own', 'private', 'run', 'sub'])
  await restoreCheckpoint(workspace, undoId)
  expect(await folderState(root)).toMatchObject({ 'private': '600 two', 'new/c': '644 two' })
})
