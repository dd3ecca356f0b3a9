// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { LocalDevice } from '~/composables/devices/localDevice'
import { answerRequests } from '~~/tests/nuxt/requests'

interface Opening { /** Hold the link and the registry's answer. */ registered?: Promise<unknown>; answered?: Promise<unknown>; status?: LocalDevice['status']; deviceId?: string | null; needsRelink?: boolean; registry?: object[] | null; userToken?: string | null }

/** A freshly loaded page of the app window, over a host that keeps a link as the real one does. */
async function open({ status = 'online', deviceId = '7', needsRelink = false, registry = [{ id: 7 }], userToken = 'token', registered, answered }: Opening = {}) {
  // `isSubscribed`, `hasRelinked` and `linking` live in the module and would outlast a test.
  // Modules are therefore dropped first and imported afresh below; a static import would bring
  // back the old flags.
  vi.resetModules()
  const { resetNuxt } = await import('~~/tests/nuxt/state')
  resetNuxt({ apiUrl: 'https://api.example', chatUrl: 'https://chat.example' })

  const listeners: ((snapshot: LocalDevice) => void)[] = []
  let snapshot = { status, statusText: '', deviceId, needsRelink } as LocalDevice
  // Listeners hear of a change before the command that caused it returns, so an event can overtake
  // the command's own answer.
  function publish(change: Partial<LocalDevice>) {
    snapshot = { ...snapshot, ...change }
    for (const listener of listeners) listener(snapshot)
    return snapshot
  }
  // The device id stays, as the host still holds the old link; only `needsRelink` tells that it's
  // of no use.
  const refuse = () => publish({ status: 'error', needsRelink: true })
  const commands: Record<string, () => unknown> = {
    bridge_snapshot: () => snapshot,
    bridge_link: async () => {
      // A second link beside the first would end here and leave this text in `linkError`.
      if (snapshot.status === 'linking') throw 'Привязка уже идёт'
      publish({ status: 'linking' })
      await registered
      return publish({ status: 'online', deviceId: '8', needsRelink: false })
    },
    // `publish` returns the snapshot, which is truthy, so the command answers null.
    bridge_unlink: () => publish({ status: 'unlinked', deviceId: null, needsRelink: false }) && null,
  }
  const invoked: string[] = []
  window.veskDesktop = {
    platform: 'linux',
    invoke: async (command) => {
      // Noted before it runs, so a command that fails is counted too.
      invoked.push(command)
      return commands[command]!()
    },
    listen: (_event, listener) => {
      listeners.push(listener as never)
      return () => {}
    },
  }

  // The service drops the connection of a revoked device before it answers, and the host finds its token refused.
  const asked = answerRequests({
    'GET /devices': async () => {
      await answered
      // A null registry isn't replaced by the default, which fills in for undefined only, and so
      // stands for a service that can't be reached.
      if (!registry) throw new Error('offline')
      return { data: registry }
    },
    'GET /code-bridge/devices': { devices: [] },
    'DELETE /devices/7': refuse,
    'DELETE /devices/8': refuse,
  })
  const { useUserToken } = await import('~/composables/service/tokens')
  useUserToken().value = userToken
  const { useLocalDevice } = await import('./useLocalDevice')
  const { useDevicesStore } = await import('~/stores/devices')
  const links = () => invoked.filter((command) => command === 'bridge_link').length
  return { device: useLocalDevice(), devices: useDevicesStore(), commands, invoked, asked, refuse, links }
}

test('a computer without a link links itself; once its user disconnects it, it waits until it is asked', async () => {
  const { device, devices, invoked, refuse, links } = await open({ status: 'unlinked', deviceId: null })
  // With no device id the registry isn't asked: it links at once and gets the id "8".
  await device.autoLink()
  expect([links(), device.linked.value]).toEqual([1, true])

  // The DELETE itself makes the host publish a refusal. Were the computer not marked as unlinked
  // by then, `takeSnapshot` would link it again and the count would reach 2.
  await devices.revoke('8')
  refuse()
  await vi.waitFor(() => expect(invoked.at(-1)).toBe('bridge_unlink'))
  expect(links()).toBe(1)

  // Asking for a link clears that mark.
  expect(await device.link()).toBe(true)
  expect(links()).toBe(2)
})

test('disconnecting that failed leaves the link as it was', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { device, devices, invoked, refuse, links } = await open()
  await device.init()
  // From here the DELETE has no answer and fails.
  answerRequests({})
  await expect(devices.revoke('7')).rejects.toThrow()
  expect(invoked).not.toContain('bridge_unlink')
  refuse()
  // The refusal links again, which shows that the failed attempt left no unlinked mark behind.
  expect(links()).toBe(1)
})

// The number is how many links are asked of the host. A revoked entry counts like a missing one,
// while a failed request counts as not revoked. Without a user `link` is still called, but returns
// false before it reaches the host.
test.each<[string, Opening, number]>([
  ['linked', {}, 0],
  ['revoked from another device', { registry: [{ id: 7, revoked: true }] }, 1],
  ['linked, while the service is silent', { registry: null }, 0],
  ['refused', { needsRelink: true }, 1],
  ['being linked', { status: 'linking', deviceId: null }, 0],
  ['served by another program', { status: 'external', deviceId: null }, 0],
  ['without a signed-in user', { deviceId: null, userToken: null }, 0],
])('at the start a computer that is %s', async (_, opening, expected) => {
  const { device, links } = await open(opening)
  await device.autoLink()
  expect(links()).toBe(expected)
})

// Before: the id has become "8" when the registry answers, no longer the "7" that `autoLink`
// started with, so it stops. While: the link is still pending when the answer is let go, and a
// further `link` would share its promise instead of asking the host twice.
test.each(['before', 'while'])('a revoked computer whose token is refused %s the registry answers is linked once', async (moment) => {
  let register = () => {}
  let answer = () => {}
  const registered = new Promise<void>((resolve) => { register = resolve })
  const answered = new Promise<void>((resolve) => { answer = resolve })
  const { device, refuse, links } = await open({ registry: [], registered, answered })
  const started = device.autoLink()
  // Once the snapshot is there, the listener is subscribed and the refusal can reach it.
  await vi.waitFor(() => expect(device.snapshot.value).not.toBeNull())
  refuse()
  if (moment === 'before') {
    register()
    await vi.waitFor(() => expect(device.snapshot.value?.deviceId).toBe('8'))
  }
  answer()
  // In the first case this was settled already, and settling it again changes nothing.
  register()
  await started
  expect([links(), device.linkError.value, device.snapshot.value?.deviceId]).toEqual([1, null, '8'])
})

test('a refused token is renewed by itself only once, and a failure says why', async () => {
  const { device, commands, refuse, links } = await open()
  await Promise.all([device.init(), device.init()])
  // The host throws a bare string, which `linkError` takes over as it is.
  commands.bridge_link = () => { throw 'Сессия истекла' }
  refuse()
  // `hasRelinked` was set by the first refusal and stays set though the link fails, so this one
  // starts nothing.
  refuse()
  await vi.waitFor(() => expect(device.linkError.value).toBe('Сессия истекла'))
  expect(links()).toBe(1)
})

test('signing out lets go of the account, unless another program holds the connection', async () => {
  const own = await open()
  await own.device.init()
  await own.device.forget()
  // The DELETE brings a refusal here too, but `forget` marks the computer as unlinked first, so no
  // link follows.
  expect([own.asked, own.links(), own.device.snapshot.value?.status]).toEqual([['DELETE /devices/7'], 0, 'unlinked'])

  const external = await open({ status: 'external' })
  await external.device.init()
  await external.device.forget()
  // The one command is from `init`; `forget` returns before any request.
  expect([external.asked, external.invoked]).toEqual([[], ['bridge_snapshot']])
})

test('in an ordinary browser nothing happens', async () => {
  const { device, invoked } = await open()
  // Taken away only now, because `open` puts the host in place. The composable looks for it at
  // each call.
  delete window.veskDesktop
  await device.autoLink()
  await device.forget()
  expect([device.available.value, invoked]).toEqual([false, []])
})
