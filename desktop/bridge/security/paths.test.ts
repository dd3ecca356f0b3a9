/*
 * Checks how a path sent by the service is judged, first as text and then on disk. The table cases
 * feed spellings to assertRelative, which returns one clean relative form or throws, and the deny
 * list is tried on names alone. The resolvePath cases need real temporary folders, because links
 * decide their outcome. The last cases cover the app's own folders inside a connected one and the
 * bare containment check.
 */
import { mkdir, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectedFolder, inTurnOf } from '../device.fixture.ts'
import { testFolder } from '../folder.fixture.ts'
import { setDevicePaths } from '../paths.ts'
import { isDeniedPath } from './deny-list.ts'
import { isInside } from './inside.ts'
import { assertRelative, resolvePath } from './path-scope.ts'

// Backslashes become slashes before normalizing, so 'a\..\b' is read as 'a/../b' and ends as 'b'.
// '..cache' passes because only '..' itself or a leading '../' leaves the folder.
test.each([
  ['a\\b.txt', 'a/b.txt'], ['a\\..\\b', 'b'], ['./src/', 'src'], ['.', ''], ['a//b/./c', 'a/b/c'], ['..cache', '..cache'],
])('%s is %s inside the folder', (raw, path) => {
  expect(assertRelative(raw)).toBe(path)
})

// 'a/../../b' normalizes to '../b', so climbing out is caught even when the path starts with an
// inner folder. Any leading '~' is refused, which is why '~notes' fails too.
test.each([
  ['a\0b', 'Недопустимый символ'], ['/x', 'Абсолютные'], ['c:\\x', 'Абсолютные'], ['C:/x', 'Абсолютные'],
  ['~/x', 'домашней'], ['~notes', 'домашней'], ['a/../../b', 'за пределы'], ['..', 'за пределы'], ['..\\b', 'за пределы'],
])('%j is refused', (raw, message) => {
  expect(() => assertRelative(raw)).toThrow(message)
})

test('secret files are denied wherever they lie', () => {
  const denied = [
    '.env', 'app/.env.production', 'config/.ENV', 'keys/server.pem', 'id_rsa.pub', 'docs/credentials.md', 'CREDENTIALS',
    '.git/config', 'sub/.git/config', 'x/.ssh/known_hosts', '.ssh', 'home/.aws/config', '.docker/config.json',
    'a/.config/vesk/state.json', 'a\\.ssh\\b', './.git//config', '.git/./config', '.env/', 'a/.env.new\nline',
  ]
  // Near misses: '.git/HEAD' stays readable beside a denied '.git/config', and 'a.pem/b' shows
  // that a key's ending on a folder does not close what is in it.
  const open = ['', '.', '.envrc', 'env', '.git/HEAD', 'config.json', '.docker/daemon.json', 'my.ssh/a', 'a.pem/b']
  // Filtering down to an empty list makes a failure print the very paths that were misjudged.
  expect(denied.filter((path) => !isDeniedPath(path))).toEqual([])
  expect(open.filter(isDeniedPath)).toEqual([])
})

test('links are followed before a path is judged', async () => {
  const outside = await testFolder({ 'far.txt': 'far' })
  const root = await testFolder({ 'docs/a.txt': 'a', '.env': 'secret' })
  await symlink(outside, join(root, 'out'))
  await symlink('docs', join(root, 'notes'))
  await symlink('.env', join(root, 'harmless.txt'))
  await symlink('missing', join(root, 'dangling'))
  await mkdir(join(root, '..cache'))

  expect(await resolvePath(root)).toEqual({ abs: root, rel: '', exists: true })
  expect(await resolvePath(root, 'notes/a.txt')).toEqual({ abs: join(root, 'docs/a.txt'), rel: 'docs/a.txt', exists: true })
  // Neither 'notes/x/y.txt' nor 'notes/x' exists, so the lookup climbs to 'notes', follows it to
  // 'docs' and appends the missing 'x/y.txt'.
  expect(await resolvePath(root, 'notes/x/y.txt')).toEqual({ abs: join(root, 'docs/x/y.txt'), rel: 'docs/x/y.txt', exists: false })
  expect(await resolvePath(root, 'dangling')).toMatchObject({ rel: 'dangling', exists: false })
  expect(await resolvePath(root, '..cache')).toMatchObject({ rel: '..cache', exists: true })
  // The details carry the path as requested, not the place outside that the link led to.
  await expect(resolvePath(root, 'out/far.txt')).rejects.toMatchObject({ code: 'path_denied', message: 'Путь выходит за пределы папки (симлинк наружу)', details: { path: 'out/far.txt' } })
  // The requested name passes the first deny check; the second one, on the real path '.env',
  // refuses it.
  await expect(resolvePath(root, 'harmless.txt')).rejects.toMatchObject({ code: 'path_denied', message: expect.stringContaining('запрещённом') })
})

test('the app\'s own data stays closed when the whole home folder is connected', async () => {
  const { workspace: { root }, call } = await connectedFolder({ 'home/app/bridge/device.json': '{}', 'home/a.txt': 'a' })
  // The runtime folder is never created here. Its parent is resolved instead and the name put
  // back, so it still counts as own data.
  setDevicePaths({ data: join(root, 'home/app/bridge'), runtime: join(root, 'home/app.runtime') })
  await expect(resolvePath(root, 'home/app/bridge/device.json')).rejects.toMatchObject({ code: 'path_denied' })
  expect((await call('find_files', { glob: '*' })).paths).toEqual(['home/a.txt'])

  await call('write_file', { path: 'home/a.txt', content: 'b' }, inTurnOf('c', '1'))
  // The id is built from the same 'c' and '1' that were given to inTurnOf above.
  const { changed } = await call('checkpoint_restore', { id: 'turn:c:1' })
  expect(changed).toEqual(['home/a.txt'])
})

test('the file system\'s root holds everything', () => {
  expect(isInside('/', '/etc')).toBe(true)
  // relative() gives '../ab' here, whereas comparing string prefixes would have taken '/ab' for a
  // child of '/a'.
  expect(isInside('/a', '/ab')).toBe(false)
})
