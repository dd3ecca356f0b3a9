/*
 * Drives the command table as the interface would: a fake handle keeps the listener that setupIpc
 * registers, and the cases call it with a frame, a name and arguments. The table and the sender
 * live in the module, so one set-up serves all the tests, and what emit sends gathers in sent.
 */
import type { IpcMainInvokeEvent } from 'electron'
import { beforeAll, expect, test } from 'vitest'
import { command, emit, numberArg, setupIpc, stringArg } from './commands.ts'

let call: (senderFrame: unknown, name: unknown, args?: unknown) => Promise<unknown>
const sent: unknown[] = []
/**
 * Trusted by identity, so another empty object counts as a stranger.
 */
const appFrame = {}

beforeAll(() => {
  // No sender is set yet, so this is dropped; the last test would find it in sent otherwise.
  emit('too-early')
  setupIpc({
    // Being async, it gives a refusal, which comes back at once, and a promised reply the same
    // shape.
    handle: (_, listener) => { call = async (senderFrame, ...rest) => listener({ senderFrame } as IpcMainInvokeEvent, ...rest) },
  }, (frame) => frame === appFrame, (...event) => { sent.push(event) })
  command('echo', (args) => args)
  command('nothing', () => {})
  command('throw_text', () => { throw 'просто текст' })
  command('need', async (args) => [stringArg(args, 'text'), numberArg(args, 'number')])
})

// An empty text is still a text, so need fails at its number, and toString finds nothing because a
// Map has no inherited names as keys.
test.each([
  ['echo', { a: 1 }, { ok: true, value: { a: 1 } }],
  ['echo', 5, { ok: true, value: {} }],
  ['echo', null, { ok: true, value: {} }],
  ['nothing', {}, { ok: true, value: null }],
  ['throw_text', {}, { ok: false, error: 'просто текст' }],
  ['need', { text: 1 }, { ok: false, error: 'нет параметра text' }],
  ['need', { text: '', number: Number.NaN }, { ok: false, error: 'нет параметра number' }],
  ['nope', {}, { ok: false, error: 'Команда nope не поддерживается этой версией приложения' }],
  ['toString', {}, { ok: false, error: 'Команда toString не поддерживается этой версией приложения' }],
  [7, {}, { ok: false, error: 'Команда 7 не поддерживается этой версией приложения' }],
])('%s with %j is answered', async (name, args, reply) => {
  expect(await call(appFrame, name, args)).toEqual(reply)
})

test('a stranger learns nothing about the commands', async () => {
  const refusal = { ok: false, error: 'Команда не от приложения' }
  expect([await call({}, 'echo'), await call(null, 'nope')]).toEqual([refusal, refusal])
})

test('a name is taken once', () => {
  expect(() => command('echo', () => {})).toThrow('команда echo зарегистрирована дважды')
})

test('events go out with their payload, and are lost before there is a window', () => {
  emit('app://open-settings')
  emit('app://navigate', '/chat/5')
  expect(sent).toEqual([['app://open-settings', null], ['app://navigate', '/chat/5']])
})
