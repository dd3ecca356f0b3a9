import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'
import type { DesktopBridge } from '../../app/composables/service/desktop.ts'
import { launchStandIn, type LaunchOptions, type StandInShell } from '../../dev/electron/launch.ts'
import type { Service } from '../../dev/service/index.ts'
import { buildHost } from '../../scripts/host.ts'

declare global {
  interface Window { veskDesktop?: DesktopBridge }
}

/** Where `app://vesk` lives in Chromium. */
const APP_ADDRESS = 'https://vesk.app.invalid/'

/** The desktop program with a data folder of its own. */
export class AppWindow {
  page!: Page
  readonly home: string
  #folder: string
  #shell!: StandInShell
  #browser!: Browser

  static async open(service: Service, options: LaunchOptions = {}): Promise<AppWindow> {
    const home = await mkdtemp(join(tmpdir(), 'vesk-window-'))
    const folder = await buildHost({ folder: join(home, 'app'), endpoints: service.endpoints, userToken: service.userToken })
    const window = new AppWindow(home, folder)
    if (options.platform === 'darwin') await window.addEmptyFile('dist-native/vesk-services.node')
    await window.#start(options)
    return window
  }

  private constructor(home: string, folder: string) {
    this.home = home
    this.#folder = folder
  }

  /** What stands around the page: the window itself, menus, tray, notifications, dialogs. */
  get desktop(): StandInShell['desktop'] { return this.#shell.desktop }

  /** The program has quit by itself. */
  get ended(): Promise<number> { return this.#shell.ended }

  /** Goes to a path of the interface. */
  async goto(path: string): Promise<void> {
    await this.page.goto(new URL(path, this.page.url()).href)
  }

  /** A page of the app without the interface, so that a test alone talks to the host. */
  async gotoEmptyPage(): Promise<void> {
    await this.addEmptyFile('.output/public/empty.txt')
    await this.goto('/empty.txt')
  }

  /** Its page then asks before it is left. */
  async startUnfinishedWork(): Promise<void> {
    await this.gotoEmptyPage()
    // The host answers, not the test's own driver.
    this.page.on('dialog', () => {})
    await this.page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
    await this.page.mouse.click(10, 10)
  }

  /** Lays a file into the program's own folder. */
  async addEmptyFile(path: string): Promise<void> {
    const file = join(this.#folder, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, '')
  }

  /** Runs a command as the page does; a refusal fails with the host's text. */
  async invoke(command: string, args: Record<string, unknown> = {}): Promise<unknown> {
    const reply = await this.page.evaluate(async ([name, given]) => {
      return window.veskDesktop!.invoke(name, given).then((value) => ({ value, refusal: '' }), (refusal: string) => ({ value: null, refusal }))
    }, [command, args] as const)
    if (reply.refusal) throw new Error(reply.refusal)
    return reply.value
  }

  /** Collects what the host tells the page from now on. */
  async heard(event: string): Promise<() => Promise<unknown[]>> {
    const heard = await this.page.evaluateHandle((name) => {
      const payloads: unknown[] = []
      window.veskDesktop!.listen(name, (payload) => { payloads.push(payload) })
      return payloads
    }, event)
    return () => heard.jsonValue()
  }

  /** Starts the program once more with the same data folder. */
  launchAgain(options: LaunchOptions = {}): StandInShell {
    return launchStandIn(this.#folder, {
      hasDebuggingPort: true, ...options, env: { HOME: this.home, XDG_CONFIG_HOME: join(this.home, 'config'), ...options.env },
    })
  }

  /** Quits, and starts anew with all that was stored. */
  async restart(options: LaunchOptions = {}): Promise<void> {
    await this.quit()
    await this.#start(options)
  }

  async quit(): Promise<void> {
    await this.#browser.close()
    await this.desktop.quit().catch(() => {})
    await this.#shell.ended
  }

  async close(): Promise<void> {
    await this.quit()
    await rm(this.home, { recursive: true, force: true })
  }

  async #start(options: LaunchOptions): Promise<void> {
    this.#shell = this.launchAgain(options)
    this.#browser = await chromium.connectOverCDP(await this.desktop.debuggerUrl())
    this.page = await this.pageAt(APP_ADDRESS)
    await this.page.waitForLoadState()
  }

  /** A window of the program, by the start of its address. They open by themselves, so it is there or on its way. */
  async pageAt(address: string): Promise<Page> {
    for (;;) {
      const page = this.#browser.contexts()[0]!.pages().find((candidate) => candidate.url().startsWith(address))
      if (page) return page
      if (this.#shell.process.exitCode !== null) throw new Error('The program has ended')
      await wait(20)
    }
  }
}
