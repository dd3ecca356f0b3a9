/*
 * Runs the device's client against the development service and checks what both ends see.
 * `connected` takes folders, replaced tools and limits, and gives back the client, the `events` it
 * reported and `device`, the service's end: its `frames` are what the client sent, its `call` asks
 * for a tool. `next()` stands for the coming connection, so it is asked before one can arrive.
 * Where order matters, a promise that the test resolves holds a tool or git open, so that nothing
 * depends on speed. A few tests drive `ToolCalls` or `Backoff` directly.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ErrorCode } from '../../code-protocol/errors.ts'
import { ClientMessage } from '../../code-protocol/messages.ts'
import { SECRETS } from '../../code-protocol/secrets.fixture.ts'
import type { JobInfo } from '../../code-protocol/tools.ts'
import { bridge } from '../../dev/service/areas/devices.ts'
import type { DeviceConnection } from '../../dev/service/device.ts'
import { Backoff } from './connection/backoff.ts'
import type { DispatchTool } from './calls.ts'
import { outcome, startClient, type ClientBench } from './connection/client.fixture.ts'
import { playCuts } from './connection/cuts.fixture.ts'
import type { BridgeSocket } from './connection/socket.ts'
import { StartedCalls, ToolCalls } from './connection/tool-calls.ts'
import type { JobFinishedEvent } from './device-tools.ts'
import { fail } from './errors.ts'
import { testFolder } from './folder.fixture.ts'
import { localTools } from './local-tools.ts'
import { openWorkspace } from './workspace.ts'

// Spies on `Backoff.prototype`, `Math.random` and `console.error` would otherwise reach into the
// tests that follow.
afterEach(() => { vi.restoreAllMocks() })

const folder = async () => openWorkspace(await testFolder())
/**
 * It names no folder, so it succeeds just where the device has exactly one.
 */
const call = { tool: 'read_file', context: { policy: 'read' } } as const
/**
 * Stands for a tool that ends by abort alone and passes the signal's reason on. It has to be
 * called before the abort, as a listener added later isn't told.
 */
const untilAborted = (signal: AbortSignal) => new Promise<never>((_, reject) => {
  signal.addEventListener('abort', () => reject(signal.reason as Error))
})

/**
 * `next()` comes before `start()`, or the connection could be missed. The service sees a
 * connection earlier than the client counts itself connected, hence the second wait.
 */
async function connected(options: Parameters<typeof startClient>[0] = {}): Promise<ClientBench & { device: DeviceConnection }> {
  const bench = await startClient(options)
  onTestFinished(() => bench[Symbol.asyncDispose]())
  const next = bench.next()
  bench.client.start()
  const device = await next
  await vi.waitFor(() => expect(bench.client.connected).toBe(true))
  return { ...bench, device }
}

test('the greeting tells of this computer; its profile, rules and jobs follow', async () => {
  const workspace = await folder()
  const { client, device, events, deviceId } = await connected({ workspaces: [workspace] })
  // Sorted, because what follows the greeting may come in any order; that `hello` is the first is
  // checked below.
  await vi.waitFor(() => expect(device.frames.map(({ type }) => type).toSorted())
    .toEqual(['device.environment', 'hello', 'jobs.snapshot', 'workspace.instructions']))
  expect(ClientMessage.safeParse(device.frames[0]).error).toBeUndefined()
  expect(device.frames[0]).toMatchObject({
    protocolVersions: [1], capabilities: ['list_dir'], client: { kind: 'computer', platform: 'linux-x64' },
    workspaces: [{ id: workspace.id, root: workspace.root, name: workspace.name, vcs: null }],
  })
  expect(client.workspaceIds).toEqual([workspace.id])
  expect(events).toEqual([{ type: 'connected', deviceId }])
})

test('a folder whose git never answers is greeted without its facts', async () => {
  // Just these two are faked, so the real socket goes on working while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => { vi.useRealTimers() })
  const asked = Promise.withResolvers<void>()
  const gitInfo = () => {
    asked.resolve()
    return new Promise<never>(() => undefined)
  }
  const bench = await startClient({ workspaces: [await folder()], tools: { gitInfo } })
  const next = bench.next()
  bench.client.start()
  // The clock may move only once the greeting waits for git; moved earlier, it could pass before
  // the timer is set and the wait would never end.
  await asked.promise
  vi.advanceTimersByTime(5000)
  expect((await next).frames[0]).toMatchObject({ workspaces: [{ vcs: null }] })
  vi.useRealTimers()
  await bench[Symbol.asyncDispose]()
})

test('a folder that is added during the greeting is announced after it', async () => {
  const late = Promise.withResolvers<null>()
  const gitInfo = vi.fn(() => late.promise)
  const bench = await startClient({ workspaces: [await folder()], tools: { gitInfo } })
  onTestFinished(() => bench[Symbol.asyncDispose]())
  const next = bench.next()
  bench.client.start()
  await vi.waitFor(() => expect(gitInfo).toHaveBeenCalled())
  const added = await folder()
  // Called while the first folder's git question is open, so the greeting can't have gone out yet.
  // Both folders wait for the same promise, and one `resolve` lets both go on.
  const adding = bench.client.addWorkspace(added.root)
  late.resolve(null)
  expect(await adding).toMatchObject({ id: added.id })
  const device = await next
  await vi.waitFor(() => expect([...device.workspaces.keys()]).toContain(added.id))
})

test('the folder watch tells only of what changed', async () => {
  const workspace = await folder()
  let branch = 'main'
  const gitInfo = vi.fn(async () => ({ type: 'git', branch, remote: null, dirty: false }) as const)
  const { device } = await connected({ workspaces: [workspace], workspaceWatchMs: 5, tools: { gitInfo } })
  // The greeting asks once as well, so more than four calls prove that the watch has looked
  // several times and found the same facts.
  await vi.waitFor(() => expect(gitInfo.mock.calls.length).toBeGreaterThan(4))
  const isUpdate = ({ type }: { type: string }) => type === 'workspace.update'
  expect(device.frames.filter(isUpdate)).toEqual([])
  branch = 'next'
  await vi.waitFor(() => expect(device.frames.filter(isUpdate)).toMatchObject([{ workspace: { id: workspace.id, vcs: { branch: 'next' } } }]))
})

test('a job that ends without a connection is reported on the next one, before the list of jobs', async () => {
  // Replaced by the client's own listener when it subscribes; calling it then plays the end of a
  // job.
  let finish: (event: JobFinishedEvent) => void = () => undefined
  const jobs = {
    running: false, snapshot: () => [], stopWorkspace: () => undefined, shutdown: () => undefined,
    onChange: () => () => undefined,
    onFinished: (listener: typeof finish) => {
      finish = listener
      return () => undefined
    },
  }
  const { client, device, next } = await connected({ tools: { jobs } })
  device.close()
  await vi.waitFor(() => expect(client.connected).toBe(false))
  const job: JobInfo = { id: 'job_1', command: 'make', cwd: '', state: 'exited', exitCode: 0, startedAt: '', endedAt: '', isolation: 'none', outputBytes: 0 }
  finish({ chatId: '1', job, tail: 'конец' })
  const again = next()
  client.reconnect()
  const { frames } = await again
  await vi.waitFor(() => expect(frames.map(({ type }) => type)).toContain('jobs.snapshot'))
  const [event, snapshot] = ['job.event', 'jobs.snapshot'].map((type) => frames.findIndex((frame) => frame.type === type))
  // `hello` has index 0, and a frame that is missing gives -1, so this fails for an event that
  // came too early and for one that never came.
  expect(event).toBeGreaterThan(0)
  expect(event).toBeLessThan(snapshot!)
})

test('a call is refused without a folder, with several, and with an unknown one', async () => {
  const { client, device } = await connected()
  const required = { code: 'workspace_required', message: 'Не указана папка, а на устройстве их несколько' }
  expect(await device.call(call)).toEqual({ ok: false, error: required })
  await client.addWorkspace((await folder()).root)
  // With exactly one folder the call needs no id. The second folder brings back the refusal, in
  // the same words as for none.
  expect(await device.call(call)).toMatchObject({ ok: true })
  await client.addWorkspace((await folder()).root)
  expect(await device.call(call)).toEqual({ ok: false, error: required })
  expect(await device.call({ ...call, context: { policy: 'read', workspaceId: 'ws_1' } }))
    .toMatchObject({ error: { code: 'workspace_not_found', details: { workspaceId: 'ws_1' } } })
})

test('a fifth call while four run is refused, and the four go on', async () => {
  const gate = Promise.withResolvers<void>()
  const dispatchTool: DispatchTool = async () => {
    await gate.promise
    return outcome('готово')
  }
  const { client, device, events } = await connected({ workspaces: [await folder()], tools: { dispatchTool } })
  const four = [1, 2, 3, 4].map(() => device.call(call))
  // Awaited while the gate is still shut: if the fifth call were queued instead of refused, the
  // test would hang here.
  expect(await device.call(call, { id: 'fifth' })).toMatchObject({ error: { code: 'busy' } })
  expect(client.busy).toBe(true)
  gate.resolve()
  expect((await Promise.all(four)).every(({ ok }) => ok)).toBe(true)
  expect(events.filter((event) => 'call' in event && event.call.id === 'fifth')).toMatchObject([{ type: 'tool-done', call: { error: 'busy' } }])
  expect(client.busy).toBe(false)
})

// A frame holds 20,000 bytes here, so neither the 100,000 letters of a result nor those of a
// message and its details fit. The result turns into `too_large`, while the failure keeps its own
// code and has to be shortened to arrive.
test.each<[string, ErrorCode, Partial<Parameters<DeviceConnection['call']>[0]>, DispatchTool]>([
  ['too late', 'timeout', { timeoutMs: 1 }, (_tool, _params, _policy, _workspace, signal) => untilAborted(signal)],
  ['refused by the tool', 'no_match', {}, async () => fail('no_match', 'Нет совпадений')],
  ['larger than a frame', 'too_large', {}, async () => outcome('x'.repeat(100_000))],
  ['quoted at length', 'invalid_params', {}, async () => fail('invalid_params', 'x'.repeat(100_000), { given: 'x'.repeat(100_000) })],
])('a call that is %s fails with %s', async (_, code, asked, dispatchTool) => {
  const { device } = await connected({ workspaces: [await folder()], tools: { dispatchTool }, greeting: { maxFrameBytes: 20_000 } })
  expect(await device.call({ ...call, ...asked })).toMatchObject({ ok: false, error: { code } })
  expect(ClientMessage.safeParse(device.frames.at(-1)).error).toBeUndefined()
})

test('a tool that hangs and heeds no abort keeps no call without its answer', async () => {
  const asked = Promise.withResolvers<void>()
  const dispatchTool = () => {
    asked.resolve()
    return new Promise<never>(() => undefined)
  }
  const { client, device } = await connected({ workspaces: [await folder()], tools: { dispatchTool } })
  // Faked after the connection stands and before the call, so that the call's timer is a fake one
  // and the connection needed none.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => { vi.useRealTimers() })
  const answer = device.call({ ...call, timeoutMs: 1000 })
  await asked.promise
  // Goes 5000 ms beyond the call's own 1000, while the tool's promise stays open for good.
  vi.advanceTimersByTime(6000)
  expect(await answer).toMatchObject({ error: { code: 'timeout' } })
  expect(client.busy).toBe(false)
})

test('a cancelled call says so', async () => {
  const { device } = await connected({ workspaces: [await folder()], tools: { dispatchTool: (_tool, _params, _policy, _workspace, signal) => untilAborted(signal) } })
  const cancelling = new AbortController()
  const answer = device.call(call, { signal: cancelling.signal })
  cancelling.abort()
  expect(await answer).toMatchObject({ error: { code: 'cancelled', message: 'Вызов отменён' } })
})

test.each([
  [[0, 2], 'Куски файла пришли не по порядку'],
  [[0], 'Файл передан не полностью'],
])('after the chunks %j the call fails: %s', async (order, message) => {
  const { device } = await connected({ workspaces: [await folder()] })
  // The chunks come before the call and are matched by its id. In the first row number 1 is
  // missing although the last one came; in the second no chunk is marked as last.
  for (const seq of order) device.send({ type: 'blob.chunk', id: 'a', seq, data: 'AAAA', last: seq === 2 })
  expect(await device.call(call, { id: 'a' })).toEqual({ ok: false, error: { code: 'internal', message } })
})

test('file bytes travel in both directions, in chunks that fit, ahead of call and result', async () => {
  const { device } = await connected({
    workspaces: [await folder()],
    greeting: { maxFrameBytes: 20_000 },
    tools: { dispatchTool: async (_tool, _params, _policy, _workspace, _signal, options) => outcome('ok', Buffer.concat([options!.input!, options!.input!])) },
  })
  const file = Buffer.alloc(10_000, 'Файл')
  const answer = await device.call(call, { file })
  expect(answer.ok && answer.file?.equals(Buffer.concat([file, file]))).toBe(true)
  const sizes = device.frames.filter((frame) => frame.type === 'blob.chunk').map(({ seq, data, last }) => [seq, Buffer.from(data, 'base64').length, last])
  // The answer has 20,000 bytes. The first chunk takes 11,928 of them, which are 15,904 characters
  // in base64 and leave 4096 of the frame's 20,000 for the rest; 8072 remain. As 11,928 is
  // divisible by 3, the first chunk needs no padding.
  expect(sizes).toEqual([[0, 11_928, false], [1, 8072, true]])
  // An empty file still travels as one chunk that is marked as last, which tells it from no file
  // at all.
  expect(await device.call(call, { file: Buffer.alloc(0) })).toMatchObject({ ok: true })
  expect(device.frames.slice(-2)).toMatchObject([{ type: 'blob.chunk', seq: 0, data: '', last: true }, { type: 'tool.result' }])
})

// Columns are the number of files, the bytes of a piece and the pieces of a file. Each row goes
// over one limit with its last file: 16 files fit and 17 don't, 180 MB fit and 270 don't, 180,000
// pieces fit and 270,000 don't.
test.each([
  ['too many', 17, 0, 1],
  ['too large together', 3, 90_000_000, 1],
  ['in too many pieces', 3, 0, 90_000],
])('of files without a call that are %s, the oldest is let go', async (_, count, size, pieces) => {
  const inputs: (number | undefined)[] = []
  const workspace = await folder()
  const calls = new ToolCalls({
    socket: { send: () => true, isOpen: true } as unknown as BridgeSocket,
    workspaces: new Map([[workspace.id, workspace]]),
    started: new StartedCalls(),
    onEvent: () => undefined,
    dispatchTool: async (_tool, _params, _policy, _workspace, _signal, options) => {
      inputs.push(options?.input?.length)
      return outcome(null)
    },
  })
  const data = Buffer.alloc(size).toString('base64')
  for (let id = 1; id <= count; id++) {
    for (let seq = 0; seq < pieces; seq++) calls.takeChunk({ v: 1, type: 'blob.chunk', id: String(id), seq, data, last: seq === pieces - 1 })
  }
  for (const id of [1, 2, count]) await calls.run({ v: 1, type: 'tool.call', id: String(id), timeoutMs: 1000, ...call })
  // The call whose file was let go still runs, just without input. The second file and the last
  // are whole, so no more than the oldest was given up.
  expect(inputs).toEqual([undefined, size, size])
})

test('a service that acknowledges again and again gets nothing twice, and none of its limits cuts the device off', async () => {
  vi.spyOn(Backoff.prototype, 'next').mockReturnValue(1)
  const { device, events, service, next, client } = await connected({ workspaces: [await folder()], tools: { dispatchTool: async () => outcome(null) } })
  // The four frames of the greeting have to be in before `slice(4)` can stand for what came after
  // it.
  await vi.waitFor(() => expect(device.frames).toHaveLength(4))
  // A heartbeat of 2 ** 40 ms is beyond the 2 ** 31 - 1 that Node's timers hold; passed on as it
  // is, it would fire after 1 ms and fill `frames`.
  const acknowledge = (limits: object) => device.send({
    type: 'hello.ack', protocolVersion: 1, deviceId: '1', connectionId: '1', server: { name: '', version: '' },
    heartbeatIntervalMs: 2 ** 40, limits: { ...bridge(service).greeting.limits, ...limits },
  })
  for (let count = 0; count < 100; count++) acknowledge({})
  for (const _ of [1, 2]) expect(await device.call(call)).toMatchObject({ ok: true })
  expect(device.frames.slice(4).map(({ type }) => type)).toEqual(['tool.result', 'tool.result'])
  expect(events.filter(({ type }) => type === 'connected')).toHaveLength(1)

  // No frame fits into one byte, so a limit taken at its word would keep the device from greeting
  // again.
  acknowledge({ maxFrameBytes: 1 })
  const again = next()
  device.close()
  await again
  await vi.waitFor(() => expect(client.connected).toBe(true))
})

test('a frame that no computer could take ends its connection, not the app', async () => {
  const { client, next, events } = await connected({ greeting: { maxFrameBytes: 2 ** 40 } })
  const again = next()
  client.reconnect()
  ;(await again).send({ type: 'tool.cancel', reason: 'x'.repeat(65 * 1024 * 1024) })
  // `slice(1)` drops the first `connected`. The next one follows directly, as `reconnect()`
  // reports no `disconnected` of its own.
  await vi.waitFor(() => expect(events.slice(1)).toMatchObject([{ type: 'connected' }, { type: 'warning' }, { type: 'disconnected' }]), 5000)
})

test('no secret leaves in a result, a failure or a log line', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const quoted = SECRETS.map(({ text }) => text).join('\n')
  // Three ways out: the real tool reads a file with secrets, a known failure quotes them in
  // message and details, and an unexpected error carries them in its text and in a property. The
  // last is answered with a fixed sentence and leaves its trace in the log.
  const dispatchTool: DispatchTool = async (tool, ...rest) => {
    if (tool === 'read_file') return localTools.dispatchTool(tool, ...rest)
    if (tool === 'list_dir') return fail('internal', `Не вышло: ${quoted}`, { output: quoted })
    throw Object.assign(new Error(quoted), { output: quoted })
  }
  const workspace = await openWorkspace(await testFolder({ 'notes.txt': quoted }))
  const { device } = await connected({ workspaces: [workspace], tools: { dispatchTool } })
  expect(await device.call({ ...call, params: { path: 'notes.txt' } })).toMatchObject({ ok: true, meta: { redacted: true } })
  expect(await device.call({ ...call, tool: 'list_dir' })).toMatchObject({ error: { message: expect.stringContaining('Не вышло: [REDACTED:private-key]') } })
  expect(await device.call({ ...call, tool: 'find_files' })).toMatchObject({ error: { message: 'Внутренняя ошибка клиента' } })
  const logged = log.mock.calls.join('\n')
  expect(logged).toContain('[bridge] внутренняя ошибка тула find_files')
  const sent = JSON.stringify(device.frames)
  // The frames are compared as JSON, where a line break is written as a backslash and an `n`. The
  // secret is therefore escaped likewise and freed of its quotes, or one with several lines would
  // never be found.
  expect(SECRETS.filter(({ secret }) => logged.includes(secret) || sent.includes(JSON.stringify(secret).slice(1, -1)))).toEqual([])
})

test('an answer that comes after its connection does not reach the next one', async () => {
  const gate = Promise.withResolvers<void>()
  const { client, device, next } = await connected({
    workspaces: [await folder()],
    tools: { dispatchTool: async () => { await gate.promise; return outcome('поздно') } },
  })
  const lost = device.call(call, { id: 'a' })
  await vi.waitFor(() => expect(client.busy).toBe(true))
  const again = next()
  device.close()
  expect(await lost).toMatchObject({ error: { code: 'device_offline' } })
  client.reconnect()
  const { frames } = await again
  await vi.waitFor(() => expect(client.connected).toBe(true))
  gate.resolve()
  // That nothing comes can't be awaited, so a late answer gets 50 ms to turn up on the new
  // connection.
  await wait(50)
  expect(frames.filter((frame) => 'id' in frame && frame.id === 'a')).toEqual([])
})

test('cut at random moments, each call runs once and is answered once at most', async () => {
  const seed = Math.floor(Math.random() * 2 ** 31)
  // The seed differs in each run; the message of a failure names it, so that the same cuts can be
  // played again.
  expect(await playCuts(10, seed), `SEED=${seed}`).toMatchObject({ faults: [] })
})

test('a broken connection comes back after about a second', async () => {
  const { device, next, events } = await connected()
  const lostAt = performance.now()
  device.close()
  await next()
  const after = performance.now() - lostAt
  // The first wait is 1000 ms, moved by up to a quarter: 750 to 1250. The bounds leave 10 ms below
  // for the timer and 250 above for connecting.
  expect(after).toBeGreaterThan(740)
  expect(after).toBeLessThan(1500)
  expect(events).toMatchObject([{ type: 'connected' }, { type: 'disconnected', code: 1006 }])
})

test.each<[string, (bench: Awaited<ReturnType<typeof connected>>) => void, string]>([
  ['closed with 4401', ({ device }) => device.close(4401, 'revoked'), 'Устройство отключено от аккаунта — подключите компьютер заново'],
  ['refused with 401', ({ client, service }) => { service.memory.clear(); client.reconnect() }, 'Токен устройства недействителен — подключите компьютер заново'],
])('a device whose connection is %s has to be linked again and does not come back', async (_, refuse, message) => {
  // Were the client to try again, it would do so after 1 ms, so the 100 ms below have room for
  // many attempts. Each would add an event or connect.
  vi.spyOn(Backoff.prototype, 'next').mockReturnValue(1)
  const bench = await connected()
  refuse(bench)
  await vi.waitFor(() => expect(bench.events.slice(1)).toEqual([{ type: 'unauthorized', message }]))
  await wait(100)
  expect(bench.events).toHaveLength(2)
  expect(bench.client.connected).toBe(false)
})

test('a server that speaks another version asks for an update, and an address that is none is only a warning', async () => {
  const { device, events } = await connected()
  device.close(4426)
  await vi.waitFor(() => expect(events.slice(1)).toMatchObject([
    { type: 'warning', message: 'Сервер не поддерживает эту версию приложения — обновите Vesk Ai' }, { type: 'disconnected', code: 4426 },
  ]))
  const nowhere = await startClient({ bridgeUrl: '' })
  nowhere.client.start()
  // Checked without a wait: both events have to be there when `start()` returns.
  expect(nowhere.events).toMatchObject([{ type: 'warning' }, { type: 'disconnected' }])
  await nowhere[Symbol.asyncDispose]()
})

test('a server that falls silent, or never answers the greeting, is left', async () => {
  const { events } = await connected({ silenceTimeoutMs: 100 })
  // The list has to match exactly, and a new attempt comes after 750 ms at the earliest, so it
  // can't add an event before `waitFor` has looked.
  await vi.waitFor(() => expect(events).toMatchObject([{ type: 'connected' }, { type: 'disconnected' }]))

  const mute = await startClient({ silenceTimeoutMs: 100 })
  onTestFinished(() => mute[Symbol.asyncDispose]())
  // Set before `start()`, so that no greeting is answered; without `connected` the silence alone
  // has to end the attempt.
  bridge(mute.service).answersHello = false
  mute.client.start()
  await vi.waitFor(() => expect(mute.events).toMatchObject([{ type: 'disconnected', code: 1006 }]))
})

// Chance 0 and 1 are the ends of the range, three quarters and five quarters of the centre. The
// centre doubles up to 16,000 and stops at 30,000 instead of 32,000. It is moved after that limit,
// so the longest wait is 37,500 ms.
test.each([[0, 0.75], [1, 1.25]])('waits grow to half a minute, moved by chance %d', (chance, factor) => {
  vi.spyOn(Math, 'random').mockReturnValue(chance)
  const backoff = new Backoff()
  const centres = [1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]
  expect(centres.map(() => backoff.next())).toEqual(centres.map((centre) => centre * factor))
  backoff.reset()
  expect(backoff.next()).toBe(1000 * factor)
})
