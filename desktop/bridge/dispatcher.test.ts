/*
 * Sends tool calls through `dispatchTool` against a folder on disk. `connectedFolder` opens it and
 * supplies the policy 'full' and a signal of its own unless a test gives others. `call` hands back
 * the bare result, `dispatch` also the `meta`, and a refusal arrives as a rejected promise whose
 * `code` and `details` are matched.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectedFolder, inTurnOf } from './device.fixture.ts'
import { capabilities, onChatCall } from './dispatcher.ts'

// An approval lifts the policy and nothing else: the path check still refuses `.env`. `created:
// true` on the second call also shows that the denied first one left no file.
test('the policy, an approval and the secret files', async () => {
  const { root, call } = await connectedFolder()
  const file = { path: 'a.txt', content: 'a' }
  await expect(call('write_file', file, { policy: 'read' })).rejects.toMatchObject({
    code: 'policy_denied', message: 'Тул "write_file" запрещён режимом "read"', details: { tool: 'write_file', policy: 'read' },
  })
  expect(await call('write_file', file, { policy: 'read', approved: true })).toEqual({ bytesWritten: 1, created: true })
  expect(await readFile(join(root, 'a.txt'), 'utf8')).toBe('a')
  await expect(call('write_file', { path: '.env', content: 'a' }, { policy: 'read', approved: true })).rejects.toMatchObject({ code: 'path_denied' })
})

// `toString` is here because every object inherits it: a plain lookup in the table of handlers
// would find it, `Object.hasOwn` doesn't. Under 'read' the code is still `unsupported_tool`, since
// this check comes before the policy's.
test('what this computer cannot do is refused before anything else', async () => {
  const { dispatch } = await connectedFolder()
  for (const tool of ['tab_list', 'toString', 'nothing']) {
    await expect(dispatch(tool, null, { policy: 'read' })).rejects.toMatchObject({ code: 'unsupported_tool', details: { tool } })
  }
  // The order is that of the handlers' table, with the two abilities that are no tools added at
  // the end.
  expect(capabilities().slice(0, 4)).toEqual(['list_dir', 'read_file', 'find_files', 'search_files'])
  expect(capabilities().slice(-2)).toEqual(['workspace_instructions', 'background_jobs'])
})

// Missing parameters count as `{}`. That is enough for `list_dir`, whose schema fills in the rest,
// while `read_file` lacks its `path`.
test('parameters are checked and filled in', async () => {
  const { call } = await connectedFolder({ 'a/b.txt': '' })
  await expect(call('read_file', undefined)).rejects.toMatchObject({
    code: 'invalid_params', message: 'Параметры не прошли схему', details: { tool: 'read_file', issues: [{ path: 'path', message: expect.any(String) }] },
  })
  expect((await call('list_dir', undefined)).entries.map(({ path }) => path)).toEqual(['a'])
})

// `bytes` is taken from the JSON after redaction, in UTF-8: 'ё' makes two bytes, so a count of
// characters would come out too low.
test('secrets stay here; the answer is measured as it goes out', async () => {
  const { dispatch } = await connectedFolder({ 'a.txt': 'password: abcdefghijk1\nё' })
  const { result, meta } = await dispatch('read_file', { path: 'a.txt' })
  expect(result).toMatchObject({ content: 'password: [REDACTED:secret]\nё' })
  expect(meta).toMatchObject({ redacted: true, bytes: Buffer.byteLength(JSON.stringify(result)) })
})

test('a cancelled call changes nothing', async () => {
  const { call, root } = await connectedFolder()
  // The signal is aborted before the call starts, so the dispatcher gives up before both
  // checkpoint and handler.
  const cancelled = call('write_file', { path: 'a.txt', content: 'a' }, { ...inTurnOf('c', 't'), signal: AbortSignal.abort() })
  await expect(cancelled).rejects.toMatchObject({ code: 'cancelled', message: 'Вызов отменён' })
  await expect(readFile(join(root, 'a.txt'))).rejects.toThrow('ENOENT')
})

// What was already given is remembered by chat and turn: the second read in turn '1' adds nothing,
// and turn '2' starts afresh. The root's own rules aren't added, and outer directories come before
// inner ones.
test('a turn gets the rules of a directory with the first file that it reads there', async () => {
  const { call } = await connectedFolder({ 'AGENTS.md': 'root', 'src/AGENTS.md': 'outer', 'src/app/CLAUDE.md': 'inner', 'src/app/notes.md': '' })
  const rules = async (path: string, turn: string) => (await call('read_file', { path }, inTurnOf('c', turn))).instructions?.map((file) => file.path)
  expect(await rules('AGENTS.md', '1')).toBeUndefined()
  expect(await rules('src/app/notes.md', '1')).toEqual(['src/AGENTS.md', 'src/app/CLAUDE.md'])
  expect(await rules('src/app/notes.md', '1')).toBeUndefined()
  expect(await rules('src/AGENTS.md', '2')).toEqual(['src/AGENTS.md'])
})

test('whoever asks hears of the calls of each chat', async () => {
  const { call } = await connectedFolder()
  const heard: string[] = []
  const stop = onChatCall((chatId) => heard.push(chatId))
  await call('list_dir', {}, inTurnOf('7', '1'))
  // The listeners belong to the module, not to a folder; without this the call of chat '8' would
  // be heard too.
  stop()
  await call('list_dir', {}, inTurnOf('8', '1'))
  expect(heard).toEqual(['7'])
})
