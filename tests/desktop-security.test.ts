/*
 * Checks how tightly the desktop windows are shut, from the inside and from the outside. The page
 * is asked what it can reach, the host is asked which switches and permissions it gives, and then
 * both pages try to get away. The main window and the quick one go through the same attempts, so a
 * difference in the results is a difference in their rights.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/journey.ts'

const OUTSIDE = 'https://example.com/'

// A Mac has all the windows there are.
test.use({ shell: { platform: 'darwin' } })

/** What the page itself finds out about its cage. */
const lookAround = (page: Page) => page.evaluate(async () => {
  // A throw counts as a no, so a content policy that forbids building code from text shows up as
  // false.
  const runs = (code: () => unknown) => { try { return Boolean(code()) } catch { return false } }
  // A driver's own call is let through; what the page does afterwards is not.
  await new Promise((resolve) => { setTimeout(resolve) })
  const permission = async (name: string) => (await navigator.permissions.query({ name: name as PermissionName })).state
  return {
    isSecure: isSecureContext,
    hasNode: ['require', 'process', 'module', 'Buffer'].some((name) => name in globalThis),
    runsText: runs(() => new Function('return true')()),
    granted: (await Promise.all(['microphone', 'camera', 'geolocation', 'notifications', 'clipboard-read']
      .map(async (name) => await permission(name) === 'granted' ? name : ''))).filter(Boolean),
  }
})

test('every window is closed to what a page could bring in', async ({ window }) => {
  const quick = await window.pageAt('https://ask.quick.invalid/')
  const cage = { contextIsolation: true, sandbox: true, nodeIntegration: false, spellcheck: true }
  const windows = await window.desktop.windows()
  // Whole, so that any further switch has to be weighed here.
  expect(windows.map(({ options }) => options.webPreferences)).toEqual([
    { ...cage, preload: expect.stringMatching(/\/preload\.cjs$/) }, { ...cage, preload: expect.stringMatching(/\/quick-preload\.cjs$/) },
  ])
  expect(windows.map(({ url }) => url.split('/')[0])).toEqual(['app:', 'quick:'])

  expect(await lookAround(window.page)).toEqual({ isSecure: true, hasNode: false, runsText: false, granted: ['microphone'] })
  expect(await lookAround(quick)).toEqual({ isSecure: true, hasNode: false, runsText: false, granted: [] })
  // A missing bridge gives an empty list instead of an error, so one comparison shows both what a
  // window has and what it lacks.
  const offered = (page: Page, name: string) => page.evaluate((key) => Object.keys((globalThis as unknown as Record<string, object>)[key] ?? {}), name)
  expect([await offered(window.page, 'veskDesktop'), await offered(window.page, 'veskQuick')]).toEqual([['platform', 'invoke', 'listen'], []])
  expect([await offered(quick, 'veskDesktop'), await offered(quick, 'veskQuick')]).toEqual([[], ['submit', 'hide', 'resize', 'onShow']])
})

test('only the app itself may use the microphone, the clipboard and the full screen', async ({ window }) => {
  const asked = [
    { permission: 'fullscreen' }, { permission: 'clipboard-sanitized-write' }, { permission: 'media', mediaTypes: ['audio'] },
    { permission: 'media', mediaTypes: ['audio', 'video'] }, { permission: 'geolocation' },
  ]
  // Each question brings two answers. They agree for sound alone, but differ once video is asked
  // for along with it, which is why that pair is [true, false].
  const answers = (url: string) => Promise.all(asked.map(async (question) => Object.values(await window.desktop.askPermission(url, question))))
  const yes = [true, true]
  expect(await answers('app://vesk/chat/5')).toEqual([yes, yes, yes, [true, false], [false, false]])
  for (const stranger of [OUTSIDE, 'quick://ask/', 'about:srcdoc']) expect((await answers(stranger)).flat()).not.toContain(true)
})

test('no window leaves the app or opens another one', async ({ window }) => {
  await window.gotoEmptyPage()
  // Listening begins before the attempts, or an early event would be lost.
  const places = await window.heard('app://navigate')
  const quick = await window.pageAt('https://ask.quick.invalid/')
  for (const page of [quick, window.page]) {
    const address = page.url()
    // Three ways out for each page: a new window to a foreign address, a new window to a path of
    // the app, and a plain link.
    await page.evaluate((url) => {
      open(`${url}window`)
      open('/chat/5')
      location.href = `${url}link`
    }, OUTSIDE)
    await expect.poll(() => page.evaluate(() => location.href)).toBe(address)
  }
  // Both pages tried this path, yet it is heard once: the quick window's attempt leads nowhere.
  await expect.poll(places).toEqual(['/chat/5'])
  // Only what the app's own page leads to goes to the user's browser.
  await expect.poll(() => window.desktop.handedOver()).toEqual([`openExternal ${OUTSIDE}window`, `openExternal ${OUTSIDE}link`])
  expect(await window.desktop.windows()).toHaveLength(2)

  // The command checks the address itself, apart from the navigation rules: a scheme it doesn't
  // open and a text that is no address get different refusals.
  await expect(window.invoke('open_external', { url: 'file:///etc/passwd' })).rejects.toThrow('Адреса file: приложение не открывает')
  await expect(window.invoke('open_external', { url: 'passwd' })).rejects.toThrow('Некорректный адрес')
})
