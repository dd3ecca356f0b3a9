/*
 * Follows one computer from linking itself to losing its folder, seen from three sides: the page's
 * commands, the service's assistant and the system's tray, dialogs and notifications. The steps
 * build on each other, since the folder picked early is read by the assistant and removed at the
 * end. The helper below keeps the last state the host reported, and the checks compare it after
 * each step.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DeviceSnapshot } from '../code-protocol/device-state.ts'
import { connectedDevice, devices } from '../dev/service/areas/devices.ts'
import type { AppWindow } from './support/app-window.ts'
import { expect, test } from './support/journey.ts'

test('this computer links itself, and what the user does with it shows at once', async ({ window, service }) => {
  const { command, snapshot } = await deviceOf(window)
  await expect.poll(async () => (await snapshot()).statusText).toBe('На связи')
  expect(JSON.stringify(await window.desktop.tray())).toContain('На связи')
  expect(devices(service).filter(({ token }) => token)).toHaveLength(1)

  const root = join(window.home, 'Проект')
  await mkdir(root)
  await writeFile(join(root, 'заметка.txt'), 'привет')
  // The answer has to be ready before the command, which waits for the dialog.
  await window.desktop.answerDialog([root])
  const folder = await command<{ id: string }>('bridge_pick_folder')
  expect((await snapshot()).folders).toEqual([{ id: folder.id, root, name: 'Проект', branch: null }])

  const assistant = await connectedDevice(service)
  const context = { policy: 'read' } as const
  // The path is relative to the linked folder, not to the disk.
  expect(await assistant.call({ tool: 'read_file', params: { path: 'заметка.txt' }, context })).toMatchObject({ ok: true, result: { content: 'привет' } })
  expect(await assistant.call({ tool: 'tab_list', context })).toMatchObject({ ok: false, error: { code: 'unsupported_tool' } })
  // The newest call comes first, and a refused one is listed with its error.
  await expect.poll(async () => (await snapshot()).recent.map(({ tool, error }) => [tool, error])).toEqual([['tab_list', 'unsupported_tool'], ['read_file', null]])

  // Out of focus, the request for a folder leaves a notification, which then brings the closed
  // window back. No folder is chosen here, so the request counts as declined.
  await window.desktop.blurWindow()
  expect(await assistant.askForFolder()).toMatchObject({ reason: 'declined' })
  await window.desktop.closeWindow()
  await window.desktop.clickNotification()
  expect((await window.desktop.windows())[0]).toMatchObject({ isVisible: true })

  await command('bridge_set_paused', { paused: true })
  expect((await snapshot()).status).toBe('paused')
  // A paused computer looks offline to the assistant, though the page sees it as paused.
  expect(await assistant.call({ tool: 'list_dir', context })).toMatchObject({ error: { code: 'device_offline' } })
  await command('bridge_set_paused', { paused: false })
  await expect.poll(async () => (await snapshot()).status).toBe('online')

  await command('bridge_remove_folder', { id: folder.id })
  expect((await snapshot()).folders).toEqual([])
  // Turns the refusal into text; a success would give no such text and fail the check.
  expect(await command('bridge_open_folder', { root }).catch(String)).toContain('Папка не подключена')
})

/** The host's commands, and the last state that it told the page. */
async function deviceOf({ page }: AppWindow) {
  const command = <Result = null>(name: string, args: object = {}) =>
    page.evaluate(([name, args]) => window.veskDesktop!.invoke(name, { ...args }), [name, args] as const) as Promise<Result>
  // The object stays in the page and the listener goes on writing to it, so each later read gets
  // the newest state. Listening starts before the first request, so that no change falls between
  // the two.
  const told = await page.evaluateHandle(async () => {
    const told: { last?: DeviceSnapshot } = {}
    window.veskDesktop!.listen('bridge://snapshot', (snapshot) => { told.last = snapshot })
    told.last = await window.veskDesktop!.invoke('bridge_snapshot') as DeviceSnapshot
    return told
  })
  return { command, snapshot: () => told.evaluate(({ last }) => last!) }
}
