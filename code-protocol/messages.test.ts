/*
 * Checks the protocol's schemas from outside: which server frames are taken, what parsing drops or
 * fills in, and which errors and requests are valid. The helpers build valid frames, and each case
 * changes one thing, so a refusal points to that change.
 */
import { expect, test } from 'vitest'
import { ErrorCode } from './errors.ts'
import { DeviceInfo, ToolCallRequest, ToolCallResponse } from './internal.ts'
import { ClientMessage, parseServerMessage } from './messages.ts'

/**
 * Later fields win, which lets a case replace `v` or `id`.
 */
const frame = (type: string, fields: object = {}) => ({ v: 1, type, id: 'a', ...fields })
/**
 * The spread is shallow: a given `context` replaces the whole default one, so an empty object
 * really lacks a policy.
 */
const call = (fields: object = {}) => frame('tool.call', { tool: 'list_dir', timeoutMs: 1, context: { policy: 'read' }, ...fields })
const ack = {
  protocolVersion: 1, deviceId: 'd', connectionId: 'c', server: { name: 's', version: '1' }, heartbeatIntervalMs: 1,
  limits: { maxFrameBytes: 1, maxFileBytes: 1, maxConcurrentCalls: 1, defaultToolTimeoutMs: 1 },
}

test.each<[string, boolean, unknown]>([
  ['an acknowledgement', true, frame('hello.ack', ack)],
  ['one without a limit', false, frame('hello.ack', { ...ack, limits: { ...ack.limits, defaultToolTimeoutMs: undefined } })],
  ['a call without parameters', true, call()],
  ['a call of an unknown tool', true, call({ tool: 'fly' })],
  ['a call without a policy', false, call({ context: {} })],
  ['a call that leaves the policy to the device', false, call({ context: { policy: 'auto' } })],
  ['another version', false, call({ v: 2 })],
  ['an id of 64 characters', true, call({ id: 'a'.repeat(64) })],
  ['an id of 65 characters', false, call({ id: 'a'.repeat(65) })],
  ['an empty id', false, call({ id: '' })],
  ['a question about a known tool', true, frame('permission.ask', { tool: 'read_file', prompt: '' })],
  ['a question about an unknown tool', false, frame('permission.ask', { tool: 'fly', prompt: '' })],
  ['a chunk before the first', false, frame('blob.chunk', { seq: -1, data: '', last: true })],
  ["the device's own frame", false, { v: 1, type: 'keepalive' }],
  ['a list', false, []],
])('from the server, %s is taken: %s', (_, taken, message) => {
  // Turning the frame into JSON drops keys that are undefined, so the limit set to undefined is
  // truly missing when parsed.
  expect(parseServerMessage(JSON.stringify(message)) !== undefined).toBe(taken)
})

test('text that is no JSON gives nothing', () => {
  expect(parseServerMessage('{')).toBeUndefined()
})

test('undeclared fields are dropped and defaults filled in', () => {
  // `extra` disappears, while the numeric chat id stays a number and isn't turned into text.
  expect(parseServerMessage(JSON.stringify(call({ extra: 1, context: { policy: 'read', chatId: 42 } }))))
    .toEqual(call({ context: { policy: 'read', chatId: 42 } }))
  expect(ClientMessage.parse(frame('tool.result', { result: null, meta: { durationMs: 1 } })))
    .toMatchObject({ meta: { redacted: false } })
  expect(DeviceInfo.parse({ deviceId: 'd', name: '', platform: '', workspaces: [], online: true, lastSeenAt: '' }))
    .toMatchObject({ kind: 'computer', capabilities: [], environment: null })
})

test('a failed call has one of the known codes', () => {
  const error = (code: string) => ClientMessage.safeParse(frame('tool.error', { error: { code, message: '' } })).success
  // Adding or removing a code fails here until the count is changed with it.
  expect(ErrorCode.options).toHaveLength(20)
  expect(ErrorCode.options.every(error)).toBe(true)
  expect(error('oops')).toBe(false)
})

test('the service itself asks only for known tools, and a failure has its error', () => {
  // The policy 'auto' is valid in this request, though a `tool.call` frame refuses it, so the
  // unknown tool alone makes this one fail.
  expect(ToolCallRequest.safeParse({ tool: 'fly', context: { policy: 'auto' } }).success).toBe(false)
  expect(ToolCallRequest.safeParse({ tool: 'list_dir', context: { policy: 'auto' } }).success).toBe(true)
  // `ok` selects the variant: with false, `error` is required and a `result` can't stand in for
  // it.
  expect(ToolCallResponse.safeParse({ ok: false, result: 1 }).success).toBe(false)
})
