import { expect, test as base } from '@playwright/test'
import type { LaunchOptions } from '../../dev/electron/launch.ts'
import { type Service, startService } from '../../dev/service/index.ts'
import { AppWindow } from './app-window.ts'

interface Options {
  /** `test.use({ signedIn: false })` opens the interface as a newcomer. */
  signedIn: boolean
  /** `test.use({ now: '2026-12-24T10:00:00' })` sets the clock of page and service; it goes on from there. */
  now: string | undefined
  /** `test.use({ shell: { platform: 'darwin' } })` says what desktop `window` finds around itself. */
  shell: LaunchOptions
}

interface Fixtures {
  /** A fresh stand-in service. `page` opens its interface: `page.goto('/')`. */
  service: Service
  /** The desktop program on that service: `window.page` is its page, `window.desktop` what stands around it. */
  window: AppWindow
}

export const test = base.extend<Options & Fixtures>({
  signedIn: [true, { option: true }],
  now: [undefined, { option: true }],
  shell: [{}, { option: true }],

  service: async ({ signedIn, now }, use) => {
    const service = await startService({ signedIn, pace: 5, now: clockFrom(now) })
    await use(service)
    await service.close()
  },

  window: async ({ service, shell }, use) => {
    const window = await AppWindow.open(service, shell)
    await use(window)
    await window.close()
  },

  baseURL: async ({ service }, use) => use(service.url),

  page: async ({ page, now }, use) => {
    if (now) await page.clock.install({ time: new Date(now) })
    await use(page)
  },
})

export { expect }

function clockFrom(now: string | undefined): () => Date {
  const ahead = now ? new Date(now).getTime() - Date.now() : 0
  return () => new Date(Date.now() + ahead)
}
