import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { connectedDevice } from '../dev/service/areas/devices.ts'
import { chats, makeChat } from '../dev/service/areas/chats.ts'
import { expect, test } from './support/journey.ts'

test('the assistant changes a file of a connected folder, and the user takes the turn back', async ({ window, service }) => {
  const { page } = window
  const device = await connectedDevice(service)
  const root = join(window.home, 'Покупки')
  const list = join(root, 'список.txt')
  await mkdir(root)
  await writeFile(list, 'молоко\r\nяблоки\r\n')
  await window.desktop.answerDialog([root])
  const folder = await window.invoke('bridge_pick_folder') as { id: string }

  const chat = makeChat(service, { device_id: device.deviceId, workspace_id: folder.id, device_policy: 'edit' })
  chats(service).push(chat)
  await window.goto(`/chat/${chat.id}`)
  await page.getByRole('textbox').fill('Замени «молоко» на «хлеб» в список.txt')
  await page.keyboard.press('Enter')
  await expect(page.getByText('было «молоко», стало «хлеб»')).toBeVisible()
  expect(await readFile(list, 'utf8')).toBe('хлеб\r\nяблоки\r\n')

  const restore = (body: object) => page.evaluate(async ([url, token, sent]) => {
    const answer = await fetch(url, { method: 'POST', body: sent, headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' } })
    return answer.json()
  }, [`${service.endpoints.host.apiUrl}/chats/${chat.id}/folder-checkpoints/restore`, service.userToken, JSON.stringify(body)] as const)
  const { results: [taken] } = await restore({ turn_id: chat.turns.at(-1)!.id })
  expect(taken).toMatchObject({ changed: ['список.txt'], changed_total: 1 })
  expect(await readFile(list, 'utf8')).toBe('молоко\r\nяблоки\r\n')

  await restore({ undo: [{ id: taken.undo_id, workspace_id: folder.id }] })
  expect(await readFile(list, 'utf8')).toBe('хлеб\r\nяблоки\r\n')
})

test('the rules of a connected project reach the assistant, each file followed by what it imports', async ({ window, service }) => {
  const device = await connectedDevice(service)
  const root = join(window.home, 'Проект')
  await mkdir(join(root, 'docs'), { recursive: true })
  await writeFile(join(root, 'AGENTS.md'), 'Пиши как в @docs/style.md')
  await writeFile(join(root, 'docs/style.md'), 'Коротко.')
  await window.desktop.answerDialog([root])
  const folder = await window.invoke('bridge_pick_folder') as { id: string }
  await expect.poll(() => device.instructions.get(folder.id)?.map(({ path }) => path)).toEqual(['AGENTS.md', 'docs/style.md'])
})
