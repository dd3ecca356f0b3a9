/*
 * Checks the path between the service and a computer from both ends. The first test plays the
 * computer by hand over a bare WebSocket: it gets a code, has it confirmed, connects with the
 * token and answers one call. The second starts the desktop client with its own tools on a folder
 * and follows a change through permission, writing and restoring. In both, waiting for the device
 * begins before the step that makes it appear.
 */
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { startClient } from '../../desktop/bridge/connection/client.fixture.ts'
import { connectedFolder } from '../../desktop/bridge/device.fixture.ts'
import { capabilities, dispatchTool } from '../../desktop/bridge/dispatcher.ts'
import { SEED_TOKEN } from './access.ts'
import { nextDevice } from './areas/devices.ts'
import { startService } from './index.ts'

test('a computer links itself, is greeted and answers a call with a file', async () => {
  // `await using` shuts the service down when the test ends, even if an expectation fails.
  await using service = await startService()
  const { apiUrl, bridgeUrl, domain } = service.endpoints.host
  const post = async (path: string, body: object, token = '') => {
    const response = await fetch(`${apiUrl}${path}`, { method: 'POST', body: JSON.stringify(body), headers: { 'x-vesk-domain': domain, authorization: `Bearer ${token}` } })
    return { status: response.status, body: await response.json() as Record<string, string> }
  }
  const { body: code } = await post('/devices/code', { name: 'Проба', platform: 'linux-x64' })
  // The same device code is asked about twice: before the confirmation it gets 428, after it the
  // token.
  expect((await post('/devices/token', { deviceCode: code.deviceCode })).status).toBe(428)
  // The user's side of the linking: it sends the user code with the seed token, while the
  // computer's own calls carry none yet.
  await post('/devices/confirm', { user_code: code.userCode, name: 'Проба' }, SEED_TOKEN)
  const { body: link } = await post('/devices/token', { deviceCode: code.deviceCode })

  const socket = new WebSocket(bridgeUrl, { headers: { authorization: `Bearer ${link.deviceToken}` } })
  // The frame is spread last, so its own `id` replaces the default `x`; an answer must carry the
  // id of its call.
  const send = (frame: object) => socket.send(JSON.stringify({ v: 1, id: 'x', ...frame }))
  socket.on('message', (data) => {
    const frame = JSON.parse(String(data)) as { type: string; id: string; params: { path: string } }
    if (frame.type !== 'tool.call') return
    // The file goes ahead of the result, under the same id. One piece is enough, so it is number 0
    // and also the last.
    send({ type: 'blob.chunk', id: frame.id, seq: 0, data: Buffer.from('содержимое').toString('base64'), last: true })
    send({ type: 'tool.result', id: frame.id, result: { path: frame.params.path }, meta: { durationMs: 1, redacted: false } })
  })
  await once(socket, 'open')
  // Asked for before the greeting is sent and awaited only later, so the device cannot arrive
  // unnoticed.
  const connected = nextDevice(service)
  send({ type: 'hello', protocolVersions: [1], client: { name: 'Vesk Ai', version: '1', platform: 'linux-x64', instanceId: 'I'.repeat(26) }, capabilities: ['import_file'], workspaces: [] })

  // The inner `await` gives the device, the outer one its answer to the call.
  const answered = await (await connected).call({ tool: 'import_file', params: { path: 'a.txt' }, context: { policy: 'read' } })
  expect(answered).toMatchObject({ ok: true, result: { path: 'a.txt' } })
  expect(answered.file?.toString()).toBe('содержимое')

  const stranger = new WebSocket(bridgeUrl, { headers: { authorization: 'Bearer nobody' } })
  // `once` gives an array of the event's arguments, and `String` turns the error in it into text
  // that holds the status.
  expect(String(await once(stranger, 'error'))).toContain('401')
  socket.terminate()
})

test('asked to change a file, the assistant asks first, changes it, and the turn can be taken back', async () => {
  const { root, workspace } = await connectedFolder({ 'список.md': 'молоко\n' })
  await using bench = await startClient({ workspaces: [workspace], tools: { dispatchTool, capabilities } })
  const connecting = bench.next()
  bench.client.start()
  const { deviceId } = await connecting
  const { apiUrl, chatUrl } = bench.service.endpoints.host
  // Returns plain text because not every answer is JSON: the one to a message is read as a stream
  // of events.
  const ask = async (url: string, method = 'GET', body?: object) => (await fetch(url, { method, body: body && JSON.stringify(body), headers: { authorization: `Bearer ${SEED_TOKEN}` } })).text()
  const { id } = JSON.parse(await ask(`${chatUrl}/chats`, 'POST', {})).data as { id: string }
  // The folder is connected with the `read` policy, and the test expects the write below to ask
  // for permission.
  await ask(`${apiUrl}/chats/${id}/device`, 'PATCH', { device_id: deviceId, workspace_id: workspace.id, policy: 'read' })
  const list = () => readFile(join(root, 'список.md'), 'utf8')

  // The wording suits the scene that adds a line: «список.md» is taken as the path and «хлеб» as
  // the text.
  const question = await ask(`${chatUrl}/chats/${id}/messages`, 'POST', { input: [{ type: 'text', text: 'Добавь в файл список.md строку «хлеб»' }] })
  // The dot stops at a line break, so the group holds exactly the one line of data that follows
  // the interrupt event.
  const [request] = JSON.parse(/event: interrupt\ndata: (.*)/.exec(question)![1]!).interrupt.permission_requests
  expect(request).toMatchObject({ tool: 'write_file', target: 'список.md', mode: 'edit' })
  // While the question is open the file must still be as it was.
  expect(await list()).toBe('молоко\n')
  // The id from the request goes back as `tool_call_id`, which ties the decision to the waiting
  // call.
  await ask(`${chatUrl}/chats/${id}/resume`, 'POST', { permission_results: [{ tool_call_id: request.id, decision: 'action' }] })
  // One line break between the two words shows that the old ending was kept and not doubled.
  expect(await list()).toBe('молоко\nхлеб\n')

  const [checkpoint] = JSON.parse(await ask(`${apiUrl}/chats/${id}/folder-checkpoints`)).checkpoints
  // The checkpoint is restored by its turn, and the file read afterwards must equal the text the
  // test began with.
  const { results } = JSON.parse(await ask(`${apiUrl}/chats/${id}/folder-checkpoints/restore`, 'POST', { turn_id: checkpoint.turn_id }))
  expect(results).toMatchObject([{ changed: ['список.md'], changed_total: 1 }])
  expect(await list()).toBe('молоко\n')
})
