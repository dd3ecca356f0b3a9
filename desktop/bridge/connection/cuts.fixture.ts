import { setTimeout as wait } from 'node:timers/promises'
import type { DeviceConnection } from '../../../dev/service/device.ts'
import { outcome, startClient } from './client.fixture.ts'
import { randomFrom } from '../random.fixture.ts'
import { openWorkspace } from '../workspace.ts'

interface CutsReport { calls: number; results: number; faults: string[] }

/**
 * Cuts the connection at random moments while calls run. The service here is as bad as it can be:
 * on each new connection it asks again for all that it got no answer to.
 */
export async function playCuts(cuts: number, seed: number): Promise<CutsReport> {
  const random = randomFrom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const runs: string[] = []
  const devices: DeviceConnection[] = []
  const asked: string[] = []

  await using bench = await startClient({
    workspaces: [await openWorkspace('/')],
    tools: {
      dispatchTool: async (_tool, params, _policy, _workspace, signal) => {
        const { id, ms, heedsCancel, size } = params as Order
        runs.push(id)
        await wait(ms, undefined, heedsCancel ? { signal } : {})
        return outcome(id, size ? Buffer.alloc(size) : undefined)
      },
    },
  })

  const ask = (device: DeviceConnection, id: string) => {
    const params: Order = { id, ms: below(12), heedsCancel: random() < 0.5, size: random() < 0.3 ? below(5_000_000) : 0 }
    device.send({ type: 'tool.call', id, tool: 'run_command', params, timeoutMs: random() < 0.1 ? 5 : 10_000, context: { policy: 'full' } })
  }
  const answersOn = (device: DeviceConnection) => device.frames.filter((frame) => frame.type === 'tool.result' || frame.type === 'tool.error')

  let connecting = bench.next()
  bench.client.start()
  for (let cut = 0; cut < cuts; cut++) {
    const device = await connecting
    devices.push(device)
    const answered = new Set(devices.flatMap(answersOn).map(({ id }) => id))
    for (const id of asked.slice(-20)) if (!answered.has(id)) ask(device, id)
    for (let more = below(6); more > 0; more--) {
      const id = `call-${asked.length}`
      asked.push(id)
      ask(device, id)
    }
    await wait(below(25))
    connecting = bench.next()
    if (random() < 0.7) device.close()
    else if (random() < 0.5) device.close(1001)
    if (random() < 0.5) await wait(below(5))
    bench.client.reconnect()
  }

  const device = await connecting
  devices.push(device)
  const last = await device.call({ tool: 'run_command', params: { id: 'last', ms: 1 }, context: { policy: 'full' } })
  const answers = devices.flatMap(answersOn)
  const faults = [
    ...last.ok ? [] : [`the last call failed: ${last.error.code}`],
    ...repeated(runs).map((id) => `${id} ran more than once`),
    ...repeated(answers.map(({ id }) => id)).map((id) => `${id} was answered more than once`),
  ]
  return { calls: asked.length, results: answers.filter(({ type }) => type === 'tool.result').length, faults }
}

function repeated(ids: string[]): string[] {
  return ids.filter((id, index) => ids.indexOf(id) < index)
}

interface Order { id: string; ms: number; heedsCancel: boolean; size: number }
