import type { Page } from '@playwright/test'
import { offerNextDesign, setSharedState, showToasts } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

const root = (page: Page) => page.locator('html')
const accent = (page: Page) => page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--accent'))
const homeOrb = (page: Page) => page.locator('.orb').first()

test.describe('on a summer day', () => {
  test.use({ now: '2026-07-01T12:00:00' })

  test('the first start follows the system, and the splash of the next start knows the look', async ({ page }) => {
    await page.goto('/')
    await expect(root(page)).toHaveAttribute('data-look', 'vesk/light')
    await expect(root(page)).toHaveAttribute('data-theme', 'light')
    await expect.poll(() => accent(page)).toBe('oklch(0.665 0.150 245)')

    await page.emulateMedia({ colorScheme: 'dark' })
    await expect(root(page)).toHaveAttribute('data-look', 'vesk/dark')
    await expect(page.locator('body')).toHaveCSS('background-color', 'oklch(0.185 0.01 60)')

    const splash = await page.evaluate(() => JSON.parse(localStorage.getItem('vesk:look-paint')!))
    expect([splash.light.mode, splash.dark.mode]).toEqual(['light', 'dark'])
  })

  test('the classic design has no look, and coming back brings it again', async ({ page }) => {
    await page.goto('/')
    await expect(root(page)).toHaveAttribute('data-look', 'vesk/light')
    await offerNextDesign(page, false)
    await expect(page.locator('#vesk-look')).toHaveCount(0)
    await expect(root(page)).not.toHaveAttribute('data-theme')
    await offerNextDesign(page, true)
    await expect(root(page)).toHaveAttribute('data-look', 'vesk/light')
  })

  test('a chosen look spreads, stays, and is told to the other devices once', async ({ page, service }) => {
    await page.goto('/dev/looks?look=')
    await expect(page.getByTitle('iris')).toBeVisible()
    await page.evaluate(() => { for (const name of ['coral', 'mint', 'iris']) document.querySelector<HTMLElement>(`[title=${name}]`)!.click() })
    await expect.poll(() => accent(page)).toBe('oklch(0.665 0.190 285)')
    const { body } = await service.whenAsked('PATCH /profile')
    expect(body).toMatchObject({ appearance: { look: { accent: 'iris', v: 2 }, mascot: { hat: 'none' } } })

    await page.getByTitle('forest/night').click()
    await expect(root(page)).toHaveAttribute('data-look', 'forest/night')
    await expect.poll(() => service.asked('PATCH /profile').length).toBe(2)
    await page.goto('/')
    await expect(root(page)).toHaveAttribute('data-look', 'forest/night')
  })

  test('a look chosen on another device arrives with a notice and is not sent back', async ({ page, service }) => {
    await page.goto('/')
    await expect.poll(() => service.listeners('user.1')).toBe(1)
    const look = { theme: 'sakura', appearance: {}, accent: 'sky', v: 2, festive: true }
    service.push('user.1', 'appearance.updated', { appearance: { look, mascot: { hat: 'crown' } }, source: 'mac' })
    await expect(page.getByText('Тема сменилась в Vesk для Mac')).toBeVisible()
    await expect(root(page)).toHaveAttribute('data-look', 'sakura/bloom')
    await page.clock.runFor(3000)
    expect(service.asked('PATCH /profile')).toEqual([])
  })

  test('a look changed right before the page is closed is not lost', async ({ page, service }) => {
    await page.goto('/dev/looks?look=')
    await page.getByTitle('mint').click()
    await expect.poll(() => accent(page)).toBe('oklch(0.62 0.190 165)')
    await page.goto('about:blank')
    await expect.poll(() => service.asked('PATCH /profile').map(({ body }) => body)).toMatchObject([{ appearance: { look: { accent: 'mint' } } }])
  })

  test('five quick clicks make the orb dizzy', async ({ page }) => {
    await page.goto('/')
    for (let click = 0; click < 5; click++) await homeOrb(page).click({ force: true })
    // Its eyes go round.
    const places = new Set<string>()
    await expect.poll(async () => {
      const [x, y] = (await homeOrb(page).locator('svg > g > g').first().getAttribute('transform'))!.match(/-?[\d.]+/g)!.map(Number)
      if (Math.hypot(x!, y!) > 2) places.add(`${x! > 0}${y! > 0}`)
      return places.size
    }, { intervals: [40] }).toBe(4)
  })

  test.describe('with reduced motion', () => {
    test.use({ contextOptions: { reducedMotion: 'reduce' } })

    test('the orb stays as it is', async ({ page }) => {
      await page.goto('/')
      const drawing = () => homeOrb(page).evaluate((orb) => orb.outerHTML)
      await expect(homeOrb(page)).toBeVisible()
      const before = await drawing()
      await homeOrb(page).click()
      await page.mouse.move(10, 10)
      expect(await drawing()).toBe(before)
    })
  })

  test('the address puts the app into another season until it is reset', async ({ page }) => {
    const garland = page.locator('.garland')
    await page.goto('/?season=2025-12-31T12:00')
    await expect(page.locator('.snow i')).toHaveCount(2)
    await expect(garland).toHaveClass(/fast/)
    await expect(page.getByRole('button', { name: 'До Нового года 12 ч' })).toBeVisible()

    await page.goto('/')
    await expect(garland).toHaveClass(/fast/)
    await page.goto('/?season=reset')
    await expect(homeOrb(page)).toBeVisible()
    await expect(garland).toHaveCount(0)
    await expect(page.locator('.snow')).toHaveCount(0)
  })
})

for (const [whose, reducedMotion, setting] of [['the system', 'reduce', '0'], ['the user', 'no-preference', '1']] as const) {
  test.describe(`less motion, as ${whose} wishes`, () => {
    test.use({ now: '2026-12-31T12:00:00', contextOptions: { reducedMotion } })

    test('nothing moves on any screen, and toasts go all the same', async ({ page }) => {
      await page.addInitScript((calm) => localStorage.setItem('vesk:calm', calm), setting)
      const moving = () => page.evaluate(() => document.getAnimations()
        .filter(({ playState }) => playState === 'running').map(({ effect }) => (effect as KeyframeEffect).target!.parentElement!.getAttribute('class')))

      const scripts = await page.route('**/_nuxt/*.js', () => {})
      await page.goto('/', { waitUntil: 'commit' })
      await expect(page.locator('#vesk-splash')).toBeVisible()
      expect(await moving()).toEqual([])
      await scripts.dispose()

      await page.goto('/')
      await expect(page.locator('.garland')).toBeVisible()
      await showToasts(page, { title: 'Сохранено', color: 'success', duration: 1500 })
      const toast = page.getByRole('status').filter({ hasText: 'Сохранено' })
      await expect(toast).toBeVisible()
      // Its ring stands still, but it is the toast's clock.
      expect(await moving()).toEqual([expect.stringContaining('toast-ring')])
      await expect(toast).toHaveCount(0)

      await setSharedState(page, 'serviceUnavailable', true)
      await expect(page.getByRole('heading', { name: 'Небольшая пауза' })).toBeVisible()
      expect(await moving()).toEqual([])
      await offerNextDesign(page, false)
      await expect(page.getByText('фон откликается')).toBeVisible()
      expect(await moving()).toEqual([])
    })
  })
}

test.describe('the classic pause screen under a dark system', () => {
  test.use({ colorScheme: 'dark' })

  test('has particles that show on its light ground', async ({ page }) => {
    await page.addInitScript(() => {
      const inks = new Set<unknown>()
      const { set } = Object.getOwnPropertyDescriptor(CanvasRenderingContext2D.prototype, 'strokeStyle')!
      Object.defineProperty(CanvasRenderingContext2D.prototype, 'strokeStyle', { set(ink) { inks.add(ink); set!.call(this, ink) } })
      Object.assign(window, { inks })
    })
    await page.goto('/')
    await expect(page.getByRole('textbox')).toBeVisible()
    await offerNextDesign(page, false)
    await setSharedState(page, 'serviceUnavailable', true)
    await expect.poll(() => page.evaluate(() => [...(window as unknown as { inks: Set<string> }).inks])).toContain('#f5b38a')
  })
})

test.describe('on New Year’s Day', () => {
  test.use({ now: '2027-01-01T09:00:00' })

  test('a press ends the greeting, and reaches what it was meant for', async ({ page }) => {
    const greeting = page.locator('.moment')
    await page.goto('/')
    await expect(greeting).toBeVisible()
    await page.getByRole('textbox').click()
    await expect(page.getByRole('textbox')).toBeFocused()
    await expect(greeting).toHaveCount(0, { timeout: 3000 })

    await page.getByRole('button', { name: 'С Новым годом!' }).click()
    await expect(greeting).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(greeting).toHaveCount(0, { timeout: 3000 })
  })

  test('the fireworks play once, and again for who asks for them', async ({ page }) => {
    const greeting = page.locator('.moment', { hasText: 'С Новым годом!' })
    await page.goto('/')
    await expect(greeting).toContainText('2027')
    await expect(greeting).toBeHidden({ timeout: 10_000 })

    await page.reload()
    const badge = page.getByRole('button', { name: 'С Новым годом!' })
    await expect(badge).toBeVisible()
    await expect(greeting).toHaveCount(0)
    await badge.click()
    await expect(greeting).toBeVisible()
    await expect(page.getByRole('textbox')).not.toHaveValue('')
  })
})
