import type { DeviceEnvironment } from '../../../code-protocol/environment.ts'
import { bridge, linkedDevice, nextDevice } from '../../../dev/service/areas/devices.ts'
import type { DeviceConnection, Greeting } from '../../../dev/service/device.ts'
import { startService, type Service } from '../../../dev/service/index.ts'
import type { DispatchOutcome } from '../calls.ts'
import { BridgeClient, type BridgeClientOptions, type ClientEvent } from '../connection.ts'
import type { DeviceTools } from '../device-tools.ts'

const ENVIRONMENT: DeviceEnvironment = {
  collectedAt: '2026-12-31T00:00:00.000Z',
  os: { family: 'linux', name: 'Linux', version: null, arch: 'x64', kernel: null },
  locale: null,
  timezone: null,
  resources: { memoryMb: 1, cpus: 1, diskFreeMb: null },
  shells: [],
  python: { system: null, managed: null },
  tools: [],
  missing: [],
  elevation: { method: 'none', privileged: false },
  isolation: { available: [], enforced: false },
}

/** Tools that have nothing to tell; a test gives those that it is about. */
export function quietTools(given: Partial<DeviceTools> = {}): DeviceTools {
  return {
    dispatchTool: async () => outcome(null),
    capabilities: () => ['list_dir'],
    gitInfo: async () => null,
    environment: { getEnvironment: async () => ENVIRONMENT, onEnvironmentChange: () => () => undefined },
    rules: { readRootInstructions: async () => [], rootInstructionsSignature: async () => '' },
    jobs: {
      running: false,
      onFinished: () => () => undefined,
      onChange: () => () => undefined,
      snapshot: () => [],
      stopWorkspace: () => undefined,
      shutdown: () => undefined,
    },
    ...given,
  }
}

export function outcome(result: unknown, blob?: Buffer): DispatchOutcome {
  return { result, meta: { durationMs: 1, redacted: false, bytes: 1 }, ...(blob && { blob }) }
}

/** A client and the service's end of its connections. */
export interface ClientBench extends AsyncDisposable {
  client: BridgeClient
  service: Service
  events: ClientEvent[]
  deviceId: string
  /** The connection that the client makes next. */
  next: () => Promise<DeviceConnection>
}

export async function startClient(
  { tools, greeting, ...options }: Partial<Omit<BridgeClientOptions, 'tools'>> & { tools?: Partial<DeviceTools>; greeting?: Partial<Greeting['limits']> } = {},
): Promise<ClientBench> {
  const service = await startService()
  Object.assign(bridge(service).greeting.limits, greeting)
  const { deviceId, deviceToken } = linkedDevice(service)
  const events: ClientEvent[] = []
  const client = new BridgeClient({
    bridgeUrl: service.endpoints.host.bridgeUrl,
    token: deviceToken,
    client: { name: '@vesk-ai/code-linux', version: '1', platform: 'linux-x64' },
    workspaces: [],
    ...options,
    tools: quietTools(tools),
    onEvent: (event) => {
      events.push(event)
      options.onEvent?.(event)
    },
  })
  return {
    client, service, events, deviceId,
    next: () => nextDevice(service),
    async [Symbol.asyncDispose]() {
      client.stop()
      await service.close()
    },
  }
}
