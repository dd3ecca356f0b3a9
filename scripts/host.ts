import type { ChildProcess } from 'node:child_process'
import { mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build, type BuildOptions } from 'esbuild'
import type { BuildSettings } from '../desktop/identity.ts'
import type { Endpoints } from '../dev/endpoints.ts'
import { launchStandIn } from '../dev/electron/launch.ts'
import { stampShellPage } from '../dev/shell-page.ts'
import { root } from './checks.ts'
import { electronProgram, launchElectron } from './electron-program.ts'

export interface HostOptions {
  /** Where the application folder is put together; what stood there is replaced. */
  folder: string
  endpoints: Endpoints
  /** Where the program keeps its data, if not at its usual place. */
  dataFolder?: string
  /** The first window is signed in. */
  userToken?: string
  contour?: BuildSettings['contour']
  /** A development server shows the interface instead of the built files. */
  hasDevServer?: boolean
}

/** Puts a runnable application folder together from the host's source and the built interface. */
export async function buildHost({ folder, endpoints, dataFolder, userToken, contour = 'local', hasDevServer = false }: HostOptions): Promise<string> {
  await rm(folder, { recursive: true, force: true })
  await mkdir(join(folder, 'desktop'), { recursive: true })
  const { version } = JSON.parse(await readFile(join(root, 'package.json'), 'utf8')) as { version: string }
  await Promise.all([
    writeFile(join(folder, 'package.json'), JSON.stringify({ name: 'vesk-ai', version, type: 'module', main: 'desktop/main.js' })),
    // Read by the updater; JSON is YAML too.
    writeFile(join(folder, 'app-update.yml'), JSON.stringify({ provider: 'generic', url: endpoints.host.updatesUrl, updaterCacheDirName: 'vesk-ai-updater' })),
    symlink(join(root, 'assets'), join(folder, 'assets')),
    bundleHost(join(folder, 'desktop'), { version, contour, endpoints: endpoints.host, dataFolder }),
    hasDevServer || layInterface(join(folder, '.output', 'public'), endpoints.page, userToken),
  ])
  return folder
}

export interface RunningHost {
  shell: 'electron' | 'chromium'
  ended: Promise<number>
  /** Asks the program to quit, as its menu would, and ends it if it stays. */
  quit: () => void
}

const START_LIMIT_MS = 5000
const QUIT_LIMIT_MS = 5000

/** Opens the app on this screen: in Electron, else in the stand-in shell. Without a screen there is nothing to open. */
export async function startHost(folder: string, env: Record<string, string> = {}): Promise<RunningHost | undefined> {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return
  const program = electronProgram()
  const electron = program && running('electron', launchElectron(program, folder, env))
  if (electron && !await failsAtOnce(electron)) return electron
  return running('chromium', launchStandIn(folder, { isHeadless: false, languages: [Intl.DateTimeFormat().resolvedOptions().locale], env }).process)
}

function running(shell: RunningHost['shell'], child: ChildProcess): RunningHost {
  const ended = new Promise<number>((resolve) => child.once('exit', (code) => resolve(code ?? 1)))
  const quit = () => {
    child.kill()
    setTimeout(() => child.kill('SIGKILL'), QUIT_LIMIT_MS).unref()
  }
  return { shell, ended, quit }
}

/** Some systems don't let an unpacked Electron have its sandbox. */
async function failsAtOnce({ ended }: RunningHost): Promise<boolean> {
  return Promise.race([ended.then((code) => code !== 0), wait(START_LIMIT_MS, false, { ref: false })])
}

async function bundleHost(folder: string, settings: BuildSettings): Promise<void> {
  const common: BuildOptions = { bundle: true, platform: 'node', target: 'node24', external: ['electron'], logLevel: 'warning' }
  await Promise.all([
    build({
      ...common,
      entryPoints: [join(root, 'desktop', 'main.ts')],
      outfile: join(folder, 'main.js'),
      format: 'esm',
      sourcemap: 'linked',
      define: { __VESK_BUILD__: JSON.stringify(settings) },
      // Packages written for `require` keep asking for Node's own modules that way.
      banner: { js: `import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);` },
    }),
    // A sandboxed preload script can be nothing but a single plain script.
    build({
      ...common,
      entryPoints: ['preload', 'quick-preload'].map((name) => join(root, 'desktop', `${name}.ts`)),
      outdir: folder,
      outExtension: { '.js': '.cjs' },
      format: 'cjs',
    }),
  ])
}

/** The built interface as it is; only its shell pages are copies, with these endpoints written in. */
async function layInterface(folder: string, page: Endpoints['page'], userToken?: string): Promise<void> {
  const built = join(root, '.output', 'public')
  await mkdir(folder, { recursive: true })
  await Promise.all((await readdir(built)).map(async (name) => {
    if (!name.endsWith('.html')) return symlink(join(built, name), join(folder, name))
    await writeFile(join(folder, name), stampShellPage(await readFile(join(built, name), 'utf8'), page, userToken))
  }))
}
