/*
 * Plays journeys through the app as a whole: opening, signing in, redirects, an absent service, an
 * update in mid-visit, the desktop window and toasts. The `page` and `window` fixtures both talk
 * to a service started for the one test, so a test can prepare its replies beforehand and
 * afterwards count what was asked of it. Journeys in the browser use `page`; those that need
 * dialogs or the system's own programs use `window`. One test needs neither and runs a script of
 * the built page directly.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { storeFile } from '../dev/service/areas/files.ts'
import { showToasts } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

/**
 * Looks the box up anew at each use. A locator is strict, so actions fail if a page has two text
 * boxes.
 */
const start = (page: Page) => page.getByRole('textbox')

test('the app opens with each list asked for once', async ({ page, service }) => {
  await page.goto('/')
  await expect(start(page)).toBeVisible()
  await expect(page.locator('#vesk-splash')).toHaveCount(0)
  // Only this call is polled for. The checks below look once, so the other lists have to be asked
  // for by the time the groups are.
  await expect.poll(() => service.asked('GET /chat-groups').length).toBe(1)
  expect(service.asked('GET /chats')).toHaveLength(1)
  expect(service.asked('GET /profile')).toHaveLength(1)
  expect(service.asked('GET /chats')[0]!.headers).toMatchObject({ 'x-vesk-domain': 'vesk.linux', 'x-vesk-client': 'linux/2026.1120.0' })
})

test('in the app window a question is answered too', async ({ window }) => {
  await start(window.page).fill('Что взять с собой в поход?')
  await window.page.keyboard.press('Enter')
  await expect(window.page.locator('[data-role=assistant]')).not.toBeEmpty()
})

test('in the app window links open outside and downloads are saved where the user says', async ({ window, service }) => {
  const { page, desktop } = window
  await expect(start(page)).toBeVisible()
  const { url } = storeFile(service, 'отчёт.txt', 'text/plain', 'Итоги')
  // Resolving against `url` swaps its last segment, which gives an address beside the stored file:
  // `/a/b.txt` becomes `/a/0.txt`.
  const gone = new URL('0.txt', url).href
  await page.evaluate((links) => { document.body.insertAdjacentHTML('beforeend', links) }, `
    <a href="https://example.com/news"><b>новость</b></a> <a href="mailto:anna@example.com">письмо</a>
    <a href="${url}" download="отчёт.txt">файл</a> <a href="${gone}" download>пропавший файл</a>`)

  // A dispatched click needs no visible, uncovered target, which links appended to the end of the
  // body may not be. It lands on the `<b>` and has to bubble up to the link.
  await page.getByText('новость').dispatchEvent('click')
  await page.getByText('письмо').dispatchEvent('click')
  await page.getByText('пропавший файл').dispatchEvent('click')
  // The whole list is compared, in order, so the missing file has to be handed over like a link,
  // without a dialog.
  await expect.poll(() => desktop.handedOver()).toEqual([
    'openExternal https://example.com/news', 'openExternal mailto:anna@example.com', `openExternal ${gone}`,
  ])

  const path = join(window.home, 'отчёт.txt')
  // The answer is laid ready before the click that opens the dialog.
  await desktop.answerDialog([path])
  // Without `exact` the text would match «пропавший файл» too, and the strict locator would fail.
  await page.getByText('файл', { exact: true }).dispatchEvent('click')
  const toast = page.getByRole('status').filter({ hasText: 'Файл сохранён' })
  await expect(toast).toContainText(path)
  // Read once without waiting: when the toast appears, the file has to be complete.
  expect(await readFile(path, 'utf8')).toBe('Итоги')
  await toast.getByRole('button', { name: 'Показать в папке' }).click()
  await expect.poll(() => desktop.handedOver()).toContain(`showItemInFolder ${path}`)
})

test('on the app\'s own scheme the shell page brings its cookies along', async () => {
  // Reads the built interface, so a build has to exist before this test runs.
  const html = await readFile(join(import.meta.dirname, '../.output/public/200.html'), 'utf8')
  // `[^]` also matches line breaks, and the lazy `*?` stops at the first closing tag. Only a
  // script tag without attributes is found.
  const [, firstScript] = /<script>([^]*?)<\/script>/.exec(html)!
  const storage = () => {
    const values = new Map<string, string>()
    return { getItem: (key: string) => values.get(key) ?? null, setItem: (key: string, value: string) => { values.set(key, value) } }
  }
  const page = { cookie: '' }
  // The parameter names shadow the globals, so the script meets these objects instead.
  // `page.cookie` starts as a plain property that would keep just the last text assigned; the
  // script has to turn it into one that gathers cookies.
  new Function('location', 'localStorage', 'sessionStorage', 'document', firstScript!)({ protocol: 'app:' }, storage(), storage(), page)
  page.cookie = 'user_token=1%7Csecret; max-age=60; path=/; secure'
  page.cookie = 'sidebarPinned=false'
  // As in a browser, reading gives names and values only: `max-age`, `path` and `secure` are gone,
  // and `%7C` stays encoded.
  expect(page.cookie).toBe('user_token=1%7Csecret; sidebarPinned=false')
})

test('a signed-in user has no use for the sign-in page, and Back does not lead to it', async ({ page }) => {
  await page.goto('/assistants')
  await page.goto('/login')
  // The redirect has to replace the history entry of `/login`. If it added one, Back would land on
  // `/login` instead of `/assistants`.
  await expect(page).toHaveURL('/')
  await page.goBack()
  await expect(page).toHaveURL('/assistants')
})

test.describe('nobody is signed in', () => {
  test.use({ signedIn: false })

  test('every page leads to the sign-in page, and no profile is asked for', async ({ page, service }) => {
    await page.goto('/tasks')
    await expect(page).toHaveURL('/login')
    expect(service.asked('GET /profile')).toHaveLength(0)
  })
})

test('while the service is away the app waits, and goes on by itself', async ({ page, service, context }) => {
  // Two refusals are prepared: opening the page uses up the first, the first press of the button
  // the second, and the second press gets through.
  service.reply('GET /profile', 503, undefined, {}, 2)
  await page.goto('/tasks')
  await expect(page.getByRole('heading', { name: 'Небольшая пауза' })).toBeVisible()
  // A mark on `window` does not survive a reload, so finding it at the end proves that the app
  // went on within the same visit.
  await page.evaluate(() => { Object.assign(window, { sameVisit: true }) })
  // Unlike a 401, a 503 must not cost the user the token.
  expect((await context.cookies()).some(({ name }) => name === 'user_token')).toBe(true)

  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  await expect(page.getByText('Проверим снова через')).toBeVisible()
  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  await expect(page.getByRole('heading', { name: 'Небольшая пауза' })).toBeHidden()
  await expect(page).toHaveURL('/tasks')
  expect(await page.evaluate(() => 'sameVisit' in window)).toBe(true)
})

test('a refused token is forgotten', async ({ page, service, context }) => {
  service.reply('GET /profile', 401)
  await page.goto('/')
  await expect(page).toHaveURL('/login')
  expect((await context.cookies()).some(({ name }) => name === 'user_token')).toBe(false)
})

for (const [from, to] of [
  ['/devices?code=AB', '/?settings=devices&link_code=AB'],
  ['/devices', '/?settings=devices'],
  ['/chat/5', '/'],
  ['/nowhere/at/all', '/'],
  ['/?payment=success', '/?payment=success'],
]) {
  test(`${from} leads to ${to}`, async ({ page }) => {
    // What an address wishes is soon done, and gone from it.
    const arrived = page.waitForURL(to!)
    // `waitForURL` is already listening here; begun after `goto`, it could miss an address that is
    // soon cleared.
    await page.goto(from!)
    await arrived
    await expect(start(page)).toBeVisible()
  })
}

test('a page that an update has replaced is loaded anew once, not for ever', async ({ page }) => {
  // Waits for the network to fall quiet, so that scripts loaded ahead count as known as well.
  await page.goto('/', { waitUntil: 'networkidle' })
  const known = new Set(await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name)))
  // Scripts not loaded so far fail from here on, as when a release has removed the old files.
  await page.route('**/_nuxt/*.js', (route) => (known.has(route.request().url()) ? route.continue() : route.abort()))
  let loads = 0
  page.on('request', (request) => { if (request.isNavigationRequest()) loads++ })

  // The listener missed the first opening, so this is load 1. The script of `/gallery` fails and
  // the app reloads: load 2. `page.goto` could be broken off by that reload.
  await page.evaluate(() => { location.assign('/gallery') })
  await expect.poll(() => loads).toBe(2)
  await expect(page.getByRole('heading', { name: 'Вышло обновление' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Обновить страницу' })).toBeVisible()
  // Counted again once the message stands, to show that no third load followed.
  expect(loads).toBe(2)
})

test.describe('toasts', () => {
  const toast = (page: Page) => page.getByRole('status').filter({ hasText: 'Сохранено' })

  test.beforeEach(async ({ page }) => {
    await page.goto('/')
    await expect(start(page)).toBeVisible()
    // A minute is long enough that the toast does not run out by itself during a test.
    await showToasts(page, { title: 'Сохранено', color: 'success', duration: 60_000 })
    await expect(toast(page)).toBeVisible()
  })

  test('swiped a little it stays, swiped far it goes', async ({ page }) => {
    const swipe = async (distance: number) => {
      // Measured for each swipe, since the drag starts 150 px from the toast's present left edge.
      const { x, y, height } = (await toast(page).boundingBox())!
      await page.mouse.move(x + 150, y + height / 2)
      await page.mouse.down()
      await page.mouse.move(x + 150 + distance, y + height / 2, { steps: 5 })
      await page.mouse.up()
    }
    await swipe(80)
    // Waits until the toast has slid back; otherwise the next swipe would measure it on its way.
    await expect(toast(page)).toHaveCSS('translate', '0px')
    await swipe(91)
    await expect(toast(page)).toBeHidden()
  })

  test('its time stands still under the pointer', async ({ page }) => {
    // The ring's animation is the toast's clock, so its play state tells whether time is running.
    const timer = () => toast(page).locator('.toast-ring circle').evaluate((ring) => ring.getAnimations()[0]!.playState)
    expect(await timer()).toBe('running')
    await toast(page).hover()
    await expect.poll(timer).toBe('paused')
    await page.mouse.move(5, 790)
    await expect.poll(timer).toBe('running')
    // Ends the animation at once instead of waiting out the minute; the toast has to close on
    // that.
    await toast(page).locator('.toast-ring circle').evaluate((ring) => { ring.getAnimations()[0]!.finish() })
    await expect(toast(page)).toBeHidden()
  })
})
