// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useLocalDeviceSnapshot } from '~/composables/devices/localDevice'
import { useDevicesStore } from '~/stores/devices'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const folder = (id: string) => ({ id, name: `Папка ${id}`, root: `/${id}`, vcs: null })
/**
 * An answer that throws; data sits where errorCode looks for the reason.
 */
const refuse = (data?: object) => () => { throw Object.assign(new Error('refused'), { data }) }
const ADD_FOLDER = 'POST /code-bridge/devices/5/workspaces/add-request'

// With a fake clock the waits for a new folder take no real time and can be measured exactly.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example', chatUrl: 'https://chat.example' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('the registry says which devices there are, the chat service how they are, and this computer comes first', async () => {
  // Device 3 is revoked and 9 is unknown to the registry, so neither may show up. Device 4 has no
  // name and gets the default one; 5 is in both answers, and the live time replaces the
  // registry's.
  const answers: Record<string, unknown> = {
    'GET /devices': { data: [{ id: 3, name: 'Старый', revoked: true }, { id: 4, kind: 'browser' }, { id: 5, name: 'Дом', last_seen_at: 'registry' }, { id: 6, name: 'Этот' }] },
    'GET /code-bridge/devices': { devices: [{ deviceId: '3', online: true }, { deviceId: '5', online: true, workspaces: [folder('a')], lastSeenAt: 'live' }, { deviceId: '9', online: true }] },
  }
  answerRequests(answers)
  const store = useDevicesStore()
  const seen = () => store.devices.map(({ id, name, online, last_seen_at: seenAt, workspaces }) => [id, name, online, seenAt, workspaces.length])
  await store.refresh()
  // The host may be slower than the service.
  useLocalDeviceSnapshot().value = { deviceId: '6' } as never
  expect(seen()).toEqual([['6', 'Этот', false, null, 0], ['4', 'Устройство', false, null, 0], ['5', 'Дом', true, 'live', 1]])
  // Devices 5 and 6 have no kind and still count as computers, since only 'browser' is told apart.
  // An empty id finds nothing.
  expect([store.browsers.length, store.computers.length, store.byId('5')?.name, store.byId('')]).toEqual([1, 2, 'Дом', null])

  // Without the registry the old list of three stays, whatever the chat service says.
  answers['GET /devices'] = refuse()
  await store.refresh()
  expect(seen()).toHaveLength(3)
  answers['GET /devices'] = { data: [{ id: 5, last_seen_at: 'registry' }] }
  // The other way round the registry alone makes the list: device 5 is offline, has no folders and
  // falls back to the registry's time.
  answers['GET /code-bridge/devices'] = refuse()
  await store.refresh()
  expect([seen(), store.bridgeUnavailable, store.loading]).toEqual([[['5', 'Устройство', false, 'registry', 0]], true, false])
})

test('calls made while a list loads share the one load after it', async () => {
  let loads = 0
  answerRequests({ 'GET /devices': () => ({ data: [{ id: ++loads }] }), 'GET /code-bridge/devices': {} })
  const store = useDevicesStore()
  const first = store.refresh()
  // The first load is already running, so its answer may be too old for these three calls. They
  // share one further load, which makes two in all, and the id shows that the second answer is the
  // one kept.
  await Promise.all([store.refresh(), store.refresh(), store.refresh()])
  expect([loads, store.devices[0]?.id]).toEqual([2, '2'])
  await first
})

test('a chat gets the name of the chosen folder, or of the only one', async () => {
  const sent: unknown[] = []
  answerRequests({
    'GET /devices': { data: [{ id: 5 }, { id: 6 }] },
    'GET /code-bridge/devices': { devices: [{ deviceId: '5', workspaces: [folder('a')] }, { deviceId: '6', workspaces: [folder('b'), folder('c')] }] },
    'PATCH /chats/x/device': ({ body }: AskedRequest) => { sent.push(Object.values(body as object)) },
  })
  const store = useDevicesStore()
  await store.refresh()
  // Device 5 has one folder, so its name is sent although the id stays null. Device 6 has two, so
  // without a choice there is no name; an unknown id is sent as it is, without a name.
  for (const [device, workspace] of [['5', null], ['6', null], ['6', 'c'], ['6', 'gone'], [null, null]] as const) {
    await store.setChatDevice('x', device, workspace, 'auto')
  }
  expect(sent).toEqual([
    ['5', null, 'Папка a', 'auto'], ['6', null, null, 'auto'], ['6', 'c', 'Папка c', 'auto'], ['6', 'gone', null, 'auto'], [null, null, null, 'auto'],
  ])
})

test('a new folder is waited for, but not forever', async () => {
  const answers: Record<string, unknown> = {
    'GET /devices': { data: [{ id: 5 }] }, 'GET /code-bridge/devices': { devices: [{ deviceId: '5' }] }, [ADD_FOLDER]: { ok: true, workspace: folder('a') },
  }
  const asked = answerRequests(answers)
  const store = useDevicesStore()
  const begin = Date.now()
  const adding = store.requestAddWorkspace('5')
  // The call sleeps between its refreshes, so it could never settle without the timers being run.
  await vi.runAllTimersAsync()
  expect(await adding).toMatchObject({ ok: true })
  // The folder never appears in the list: waits of 0, 400, 800 and 1200 ms add up to 2400, with
  // one refresh after each. The result is still ok, because the device did agree.
  expect([Date.now() - begin, asked.filter((request) => request === 'GET /devices').length]).toEqual([2400, 4])

  // The first refusal is a normal answer and passes through unchanged. The other three are failed
  // requests, whose error is an object with a code, a plain string, or absent, which gives the
  // fallback.
  for (const [answer, result] of [
    [{ ok: false, reason: 'declined' }, { ok: false, reason: 'declined' }],
    [refuse({ error: { code: 'device_offline' } }), { ok: false, error: 'device_offline' }],
    [refuse({ error: 'busy' }), { ok: false, error: 'busy' }],
    [refuse(), { ok: false, error: 'code_bridge_unavailable' }],
  ]) {
    answers[ADD_FOLDER] = answer
    expect(await store.requestAddWorkspace('5')).toEqual(result)
  }
})
