/*
 * Runs a DeviceService against the development service and watches both ends: the snapshots the
 * device publishes and the connection the service holds. startDevice builds the pair, with
 * recorders for request paths, snapshots, notices and folder dialogs. Most cases then link, wait
 * until the device is online and act as the service through connectedDevice. Where a step causes a
 * new connection, nextDevice is called before that step and awaited after it.
 */
import { readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DeviceSnapshot, DeviceStatus } from '../../code-protocol/device-state.ts'
import { connectedDevice, nextDevice } from '../../dev/service/areas/devices.ts'
import { startService } from '../../dev/service/index.ts'
import { outcome, quietTools } from './connection/client.fixture.ts'
import type { DeviceTools } from './device-tools.ts'
import { testFolder } from './folder.fixture.ts'
import { DeviceService } from './service.ts'

/**
 * Hex stands in for the key store: reversible, yet the plain text can't be found in the file. The
 * object is shared by all cases, so a mock put on it must last for one call only.
 */
const box = {
  encrypt: async (text: string) => Buffer.from(text).toString('hex'),
  decrypt: async (sealed: string) => Buffer.from(sealed, 'hex').toString(),
}

/**
 * Tools can be replaced one by one. The device is started but not linked; a case that needs a
 * connection calls link and then waits with becomes.
 */
async function startDevice(tools: Partial<DeviceTools> = {}) {
  const service = await startService()
  const dataDir = join(await testFolder(), 'bridge')
  const paths: string[] = []
  const snapshots: DeviceSnapshot[] = []
  const picked: (string | undefined)[] = []
  // Hands out the queued answers in order. An empty queue gives undefined, which the device takes
  // as a cancelled dialog.
  const pickFolder = vi.fn(async () => picked.shift())
  const notify = vi.fn()
  // A second call makes another device over the same data folder, as after a restart of the app.
  const createDevice = () => new DeviceService({
    dataDir, runtimeDir: `${dataDir}.runtime`, box, target: service.endpoints.host,
    client: { name: '@vesk-ai/code-linux', version: '1', platform: 'linux-x64' },
    tools: quietTools(tools),
    fetch: (url, init) => {
      paths.push(new URL(url).pathname)
      return fetch(url, init)
    },
    onUpdate: (snapshot) => snapshots.push(snapshot),
    pickFolder,
    notify,
  })
  const device = createDevice()
  // Registered before start, so a start that throws is cleaned up too.
  onTestFinished(async () => {
    device.shutdown()
    await service.close()
  })
  await device.start()
  // link resolves once the client has been started, not once it is connected, so 'online' has to
  // be polled for.
  const becomes = (status: DeviceStatus) => vi.waitFor(() => expect(device.snapshot().status).toBe(status), 5000)
  return { device, service, dataDir, paths, snapshots, picked, pickFolder, notify, createDevice, becomes, link: () => device.link(service.userToken!) }
}

test('linking asks for a code, confirms it and fetches the token; the computer comes online and stays linked', async () => {
  const { device, dataDir, paths, snapshots, createDevice, becomes, link } = await startDevice()
  expect(device.snapshot()).toMatchObject({ status: 'unlinked', deviceId: null, statusText: 'Компьютер не подключён' })
  // Not awaited: link sets its flag before its first await, so the second call is refused at once.
  // That refusal is thrown outside the try block, so it doesn't reset the flag of the first call.
  const linking = link()
  await expect(link()).rejects.toThrow('Привязка уже идёт')
  expect(device.snapshot().status).toBe('linking')
  expect((await linking).deviceName).toMatch(/ · Vesk Ai для (Linux|Mac)$/)
  await becomes('online')
  expect(snapshots.at(-1)).toMatchObject({ status: 'online', statusText: 'На связи' })
  expect(paths).toEqual(['/api/user/devices/code', '/api/user/devices/confirm', '/api/user/devices/token'])
  const file = join(dataDir, 'device.json')
  // The mask drops the file type bits of the mode and keeps the permissions.
  expect((await stat(file)).mode & 0o777).toBe(0o600)
  expect(await readFile(file, 'utf8')).not.toContain('"device-')

  // Knows the device id only from what the first one stored. It has its own shutdown because the
  // common cleanup covers just the first device.
  const later = createDevice()
  await later.start()
  expect(later.snapshot()).toMatchObject({ deviceId: device.snapshot().deviceId })
  later.shutdown()
})

test('a failed first link leaves the computer unlinked and says why', async () => {
  const { device } = await startDevice()
  await expect(device.link('nobody')).rejects.toThrow('Сессия истекла — войдите в приложение заново')
  // The error is remembered, but missing credentials come before it in the status, so this is not
  // 'error'.
  expect(device.snapshot().status).toBe('unlinked')
})

test('a user who signs out while the computer is being linked leaves it unlinked', async () => {
  const { device, dataDir, link } = await startDevice()
  const linking = link()
  // link noted the count of unlinks before its first await, 0 here. After saving the credentials
  // it finds 1, clears them again and throws, so no file is left whichever of the two finishes
  // first.
  await device.unlink()
  await expect(linking).rejects.toThrow('Привязка отменена')
  expect(device.snapshot()).toMatchObject({ status: 'unlinked', deviceId: null })
  await expect(stat(join(dataDir, 'device.json'))).rejects.toThrow('ENOENT')
})

test('without a key store the service is not asked for a device', async () => {
  const { device, paths } = await startDevice()
  // link seals the device name as a trial before its first request, so a failing box must leave
  // the list of paths empty.
  vi.spyOn(box, 'encrypt').mockRejectedValueOnce(new Error('Связка ключей недоступна'))
  await expect(device.link('token')).rejects.toThrow('Связка ключей недоступна')
  expect(paths).toEqual([])
})

test('folders show at once and reach the service, also when git is slow', async () => {
  const gitInfo = vi.fn<DeviceTools['gitInfo']>(async () => ({ type: 'git', branch: 'main', remote: null, dirty: false }))
  const { device, service, snapshots, becomes, link } = await startDevice({ gitInfo })
  await link()
  await becomes('online')
  const root = await testFolder()
  const slow = Promise.withResolvers<null>()
  // From here git hangs until the case releases it. addFolder waits for the branch, which is why
  // it is not awaited yet.
  gitInfo.mockReturnValue(slow.promise)
  const adding = device.addFolder(root)
  // reloadFolders publishes twice, and this is the first time: the folder is there with a null
  // branch while git is still pending.
  await vi.waitFor(() => expect(snapshots.at(-1)?.folders).toMatchObject([{ root, branch: null }]))
  slow.resolve(null)
  const { id } = await adding
  const { workspaces } = await connectedDevice(service)
  await vi.waitFor(() => expect([...workspaces.keys()]).toEqual([id]))
  expect(device.hasFolder(root)).toBe(true)
  // Roots are compared as exact strings, so a trailing slash makes a different one.
  expect(device.hasFolder(`${root}/`)).toBe(false)

  // Taken before the removal, because removeFolder makes the client reconnect and the new
  // connection is the one to look at.
  const again = nextDevice(service)
  await device.removeFolder(id)
  expect(snapshots.at(-1)?.folders).toEqual([])
  expect((await again).workspaces.size).toBe(0)
})

test('a folder that is added while the connection starts is part of it', async () => {
  const { device, service, becomes, link } = await startDevice()
  const next = nextDevice(service)
  const root = await testFolder()
  // The folder may arrive before the client exists or after. startClient reads the roots again
  // while the change counter moves, and addFolder tells a client that is already there, so either
  // order must end with one workspace.
  const [, { id }] = await Promise.all([link(), device.addFolder(root)])
  await becomes('online')
  await vi.waitFor(async () => expect([...(await next).workspaces.keys()]).toEqual([id]))
  await device.setPaused(true)
  expect(device.snapshot().status).toBe('paused')
  const resumed = nextDevice(service)
  const other = await testFolder()
  // Pausing dropped the client, so resuming builds a new one and runs into the same race, now with
  // one folder already stored.
  await Promise.all([device.setPaused(false), device.addFolder(other)])
  await vi.waitFor(async () => expect((await resumed).workspaces.size).toBe(2))
})

test('a folder that is gone from the disk still shows, but is not connected', async () => {
  const { device, service, becomes, link } = await startDevice()
  const root = await testFolder()
  await device.addFolder(root)
  // Removed only after it was added, so the store still lists a root that can no longer be opened.
  await rm(root, { recursive: true })
  await link()
  await becomes('online')
  expect(device.snapshot().folders).toMatchObject([{ root }])
  expect((await connectedDevice(service)).workspaces.size).toBe(0)
})

test('the assistant asks for a folder, and the user chooses one or none', async () => {
  const { service, picked, becomes, link } = await startDevice()
  await link()
  await becomes('online')
  const connection = await connectedDevice(service)
  expect(await connection.askForFolder()).toMatchObject({ ok: false, reason: 'declined' })
  const root = await testFolder({ 'file.txt': '' })
  // Two answers in a row: a file, which can't be added as a root and gives 'invalid', then a
  // proper folder.
  picked.push(join(root, 'file.txt'), root)
  expect(await connection.askForFolder()).toMatchObject({ ok: false, reason: 'invalid' })
  expect(await connection.askForFolder()).toMatchObject({ ok: true, workspace: { root } })
  expect([...connection.workspaces.values()]).toMatchObject([{ root }])
})

test('a service that asks for folders without end gets one notice and few dialogs', async () => {
  const { service, pickFolder, notify, becomes, link } = await startDevice()
  await link()
  await becomes('online')
  const connection = await connectedDevice(service)
  const dialog = Promise.withResolvers<undefined>()
  // The first dialog stays open until the case resolves it. Meanwhile the other 299 requests are
  // declined without a dialog, and they don't count as refusals by the user.
  pickFolder.mockReturnValueOnce(dialog.promise)
  const answers = Array.from({ length: 300 }, () => connection.askForFolder())
  // Only the last answer can be awaited here; the first one is still waiting for its dialog.
  await answers[299]
  expect([notify.mock.calls.length, pickFolder.mock.calls.length]).toEqual([1, 1])
  dialog.resolve(undefined)
  expect(new Set((await Promise.all(answers)).map(({ reason }) => reason))).toEqual(new Set(['declined']))
  for (let count = 0; count < 10; count++) await connection.askForFolder()
  // The cancelled dialog was refusal 1. Two of these ten requests open dialogs and bring it to 3,
  // the limit, and the other eight are declined at once. The notice is sent only when no recent
  // refusal is on record, so it stays at one.
  expect([notify.mock.calls.length, pickFolder.mock.calls.length]).toEqual([1, 3])
})

test('a revoked device asks for a new link, and gets one', async () => {
  const shutdown = vi.fn()
  const jobs = { running: false, onFinished: () => () => undefined, onChange: () => () => undefined, snapshot: () => [], stopWorkspace: () => undefined, shutdown }
  const { device, service, becomes, link } = await startDevice({ jobs })
  await link()
  await becomes('online')
  // Linking stops any former client and shuts the jobs down with it. Without clearing, the check
  // below would pass on that call alone.
  shutdown.mockClear()
  ;(await connectedDevice(service)).close(4401)
  await becomes('error')
  expect(device.snapshot()).toMatchObject({ needsRelink: true, statusText: 'Устройство отключено от аккаунта — подключите компьютер заново' })
  expect(shutdown).toHaveBeenCalled()
  // Linking again has to reset needsRelink, or startClient would refuse to connect with the new
  // credentials.
  await link()
  await becomes('online')
  await device.unlink()
  expect(device.snapshot()).toMatchObject({ status: 'unlinked', needsRelink: false, deviceId: null })
})

test('recent calls: the newest first, a finished one at the top, twenty at most', async () => {
  const { device, service, becomes, link } = await startDevice({ dispatchTool: async () => outcome(null) })
  await link()
  await becomes('online')
  await device.addFolder(await testFolder())
  const connection = await connectedDevice(service)
  const call = { tool: 'read_file', params: { path: 'a.txt' }, context: { policy: 'read' } } as const
  // One after another, so the order of the ids is certain. A finished call replaces its own start
  // entry instead of adding a second one.
  for (let id = 1; id <= 21; id++) await connection.call(call, { id: String(id) })
  // Names a workspace that isn't connected. The refused call is still listed, with an empty
  // workspace name.
  await connection.call({ ...call, context: { policy: 'read', workspaceId: 'ws_1' } }, { id: 'refused' })
  const { recent } = device.snapshot()
  // 22 different ids went in, so the two oldest have dropped out.
  expect(recent).toHaveLength(20)
  expect(recent.slice(0, 2)).toMatchObject([
    { id: 'refused', workspace: '', done: true, error: 'workspace_not_found' },
    { id: '21', tool: 'read_file', summary: 'a.txt', done: true, error: null },
  ])
})

test('of a thousand calls at once the interface hears a few times', async () => {
  const { service, snapshots, becomes, link } = await startDevice()
  await link()
  await becomes('online')
  const connection = await connectedDevice(service)
  const before = snapshots.length
  const call = { tool: 'read_file', context: { policy: 'read' } } as const
  await Promise.all(Array.from({ length: 1000 }, (_, index) => connection.call(call, { id: String(index) })))
  // Ids run from 0 to 999; with the last one on top, the delayed publishing has caught up.
  await vi.waitFor(() => expect(snapshots.at(-1)!.recent[0]?.id).toBe('999'))
  // Calls share one timer of 100 ms, so the number of snapshots follows the time taken, not the
  // number of calls. The bound is loose to leave room for a slow machine.
  expect(snapshots.length - before).toBeLessThan(100)
})
