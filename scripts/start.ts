import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Endpoints, pageConfig } from '../dev/endpoints.ts'
import { startService } from '../dev/service/index.ts'
import { buildIfStale } from './build.ts'
import { ENDINGS } from './checks.ts'
import { buildHost, startHost } from './host.ts'

const build = await buildIfStale(() => console.log('Building the interface…'))
if (build?.failed) {
  console.error(build.output)
  process.exit(1)
}

const own = process.env.VESK_ENDPOINTS ? await ownEndpoints(process.env.VESK_ENDPOINTS) : undefined
const service = own ? undefined : await startService()
const folder = await mkdtemp(join(tmpdir(), 'vesk-app-'))
const host = await startHost(await buildHost({
  folder: join(folder, 'app'),
  endpoints: own ?? service!.endpoints,
  // The stand-in service forgets all when it ends, so the app starts anew as well.
  dataFolder: service && join(folder, 'data'),
  userToken: service?.userToken,
}))

// The wrapper keeps the event's own arguments, such as a signal's name, from reaching `end` as the
// exit code.
for (const event of ENDINGS) process.on(event, () => end(0))
if (host) {
  console.log(`Vesk Ai is open${host.shell === 'chromium' ? ' (in Chromium, since Electron can’t be had here)' : ''}.`)
  host.ended.then(end)
} else if (!service) {
  console.log('There is no screen to open the app on.')
  await end(1)
}
if (service) console.log(`${host ? 'The same in a browser' : 'There is no screen to open the app on. Open it in a browser'}: ${service.url}\nCtrl+C ends it.`)

/**
 * The folder goes last because the app and its data lie in it.
 */
async function end(code: number): Promise<never> {
  host?.quit()
  await Promise.all([host?.ended, service?.close()])
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  process.exit(code)
}

/** A file with the endpoints of a real service, under the names that the host uses. */
async function ownEndpoints(path: string): Promise<Endpoints> {
  const host = JSON.parse(await readFile(path, 'utf8')) as Endpoints['host']
  return { host, page: pageConfig(host) }
}
