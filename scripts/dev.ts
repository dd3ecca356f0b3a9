// Interface and host with hot reload: a change in `app/` shows at once, a change in the host starts it anew.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { watch } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startService } from '../dev/service/index.ts'
import { signInOnce } from '../dev/shell-page.ts'
import { ENDINGS, root } from './checks.ts'
import { buildHost, startHost } from './host.ts'

// Not by name: `localhost` may lead to another address than the server's.
const HOST = '127.0.0.1'
// The server would silently move away from a taken port, and the window would open what stands there.
const port = await freePort(Number(process.env.PORT ?? 3000)).catch(() => freePort(0))
const address = `http://${HOST}:${port}`

const service = await startService()
const interfaceServer = spawn('nuxt', ['dev', '--port', String(port), '--host', HOST], {
  cwd: root,
  stdio: ['ignore', 'inherit', 'inherit'],
  env: { ...process.env, ...asNuxtVariables(service.endpoints.page), VESK_DEV_SIGN_IN: signInOnce(service.userToken!) },
})
process.once('exit', () => interfaceServer.kill())
const failed = new Promise<true>((resolve) => { interfaceServer.once('exit', () => resolve(true)) })
if (await Promise.race([answers(address), failed])) process.exit(1)

const folder = await mkdtemp(join(tmpdir(), 'vesk-app-'))
let host = await openHost()
if (!host) console.log(`There is no screen to open the app on. Open it in a browser: ${address}`)

let restart: NodeJS.Timeout | undefined
for (const name of host ? ['desktop', 'code-protocol'] : []) {
  watch(join(root, name), { recursive: true }, () => {
    clearTimeout(restart)
    restart = setTimeout(restartHost, 300)
  })
}
for (const event of ENDINGS) process.on(event, end)

async function openHost() {
  const app = await buildHost({ folder: join(folder, 'app'), dataFolder: join(folder, 'data'), endpoints: service.endpoints, hasDevServer: true })
  const opened = await startHost(app, { VESK_DEV_SERVER: address })
  opened?.ended.then(() => { if (opened === host) void end() })
  return opened
}

async function restartHost() {
  const previous = host
  host = undefined
  previous?.quit()
  await previous?.ended
  host = await openHost().catch((error: Error) => { console.error(error.message); return undefined })
}

async function end() {
  host?.quit()
  await Promise.all([host?.ended, service.close()])
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  process.exit()
}

async function freePort(wanted: number): Promise<number> {
  const server = createServer().listen(wanted, HOST)
  await once(server, 'listening')
  const { port: free } = server.address() as AddressInfo
  server.close()
  await once(server, 'close')
  return free
}

async function answers(url: string) {
  while (!await fetch(url).then(({ ok }) => ok, () => false)) {
    // It has told why itself.
    if (interfaceServer.exitCode !== null) process.exit(1)
    await new Promise((resolve) => setTimeout(resolve, 200))
  }
}

/** `apiUrl` of the runtime configuration is set by NUXT_PUBLIC_API_URL. */
function asNuxtVariables(config: Record<string, string>) {
  return Object.fromEntries(Object.entries(config).map(([key, value]) => [
    `NUXT_PUBLIC_${key.replace(/[A-Z]/g, (letter) => `_${letter}`).toUpperCase()}`, value,
  ]))
}
