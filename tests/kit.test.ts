import type { Page } from '@playwright/test'
import { showToasts } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const item = (page: Page, name: string) => page.getByRole('menuitem', { name })

for (const reducedMotion of ['no-preference', 'reduce'] as const) {
  test.describe(`with motion: ${reducedMotion}`, () => {
    test.use({ contextOptions: { reducedMotion } })

    test('the keyboard alone opens, walks, picks and closes, and the focus comes back', async ({ page }) => {
      await page.goto('/dev/kit')
      await button(page, 'Меню').press('Enter')
      await expect(item(page, 'Закрепить')).toBeFocused()
      await page.keyboard.press('ArrowDown')
      await page.keyboard.press('ArrowRight')
      await expect(page.getByRole('menuitemcheckbox', { name: 'Путешествия', checked: true })).toBeFocused()
      await page.keyboard.press('ArrowLeft')
      await page.keyboard.press('ArrowDown')
      await expect(item(page, 'Переименовать')).toBeFocused()

      await page.keyboard.press('Enter')
      await expect(page.getByRole('dialog', { name: 'Переименовать чат' }).getByLabel('Название')).toBeFocused()
      await expect(page.getByRole('menu')).toHaveCount(0)
      await page.keyboard.type('Карелия')
      await page.keyboard.press('Enter')
      await expect(page.getByRole('dialog')).toHaveCount(0)
      await expect(button(page, 'Меню')).toBeFocused()
      await expect(page.getByRole('menu')).toHaveCount(0)

      await page.keyboard.press('Enter')
      await expect(item(page, 'Закрепить')).toBeFocused()
      await page.keyboard.press('End')
      await page.keyboard.press('Enter')
      await expect(item(page, 'Точно удалить?')).toBeFocused()
      await page.keyboard.press('Enter')
      await expect(page.getByTestId('picked')).toHaveText('remove')
      await expect(button(page, 'Меню')).toBeFocused()
      await expect(page.getByRole('menu')).toHaveCount(0)

      await page.keyboard.press('Enter')
      await expect(item(page, 'Закрепить')).toBeFocused()
      await page.keyboard.press('ArrowDown')
      await page.keyboard.press('ArrowRight')
      await expect(page.getByRole('menuitemcheckbox', { name: 'Путешествия' })).toBeFocused()
      await page.keyboard.press('Enter')
      await expect(page.getByTestId('picked')).toHaveText('trips')
      await expect(button(page, 'Меню')).toBeFocused()
    })

    test('only what lies on top closes, and nothing stays over the page', async ({ page }) => {
      await page.goto('/dev/kit')
      await button(page, 'Большое окно').click()
      const dialog = page.getByRole('dialog', { name: 'Инструкции' })
      const search = dialog.getByRole('searchbox')
      await button(page, 'Ещё').click()
      await expect(item(page, 'Закрепить')).toBeVisible()
      await page.keyboard.press('Escape')
      await expect(page.getByRole('menu')).toHaveCount(0)
      await expect(button(page, 'Ещё')).toBeFocused()

      await search.dispatchEvent('keydown', { key: 'Escape', isComposing: true })
      await expect(search).toHaveValue('карелия')
      await search.press('Escape')
      await expect(search).toHaveValue('')

      await search.fill('кижи')
      await showToasts(page, { title: 'Сохранено', duration: 0 })
      await page.locator('[data-toast]').getByRole('button', { name: 'Закрыть' }).click()
      await expect(page.locator('[data-toast]')).toHaveCount(0)
      await expect(search).toBeFocused()
      await expect(search).toHaveValue('кижи')

      await button(page, 'Ещё').press('Escape')
      await expect(dialog).toHaveCount(0)
      await button(page, 'Удалить группу').click()
      await expect(button(page, 'Отмена').last()).toBeFocused()
      await page.getByRole('dialog').getByRole('button', { name: 'Удалить группу' }).click()
      await expect(page.getByTestId('picked')).toHaveText('removed')
    })
  })
}

test('the right button opens a menu at the pointer, and letting go picks nothing', async ({ page }) => {
  await page.goto('/dev/kit')
  const ground = page.getByText('Меню у указателя')
  await ground.hover()
  await page.mouse.down({ button: 'right' })
  await item(page, 'Закрепить').hover()
  await page.mouse.up({ button: 'right' })
  await ground.click({ button: 'right', position: { x: 5, y: 5 } })
  await expect(page.getByRole('menu')).toHaveCount(1)
  await expect(page.getByTestId('picked')).toHaveCount(0)
  await item(page, 'Закрепить').click()
  await expect(page.getByTestId('picked')).toHaveText('pin')
})

test.describe('on the narrowest phone', () => {
  test.use({ viewport: { width: 320, height: 640 }, hasTouch: true, isMobile: true })

  test('nothing is cut off, and what opens comes from below and goes there', async ({ page }) => {
    await page.goto('/dev/kit')
    await button(page, 'Меню').tap()
    await expect(page.getByRole('menu')).toBeInViewport({ ratio: 1 })
    await item(page, 'Добавить в группу').tap()
    await expect(page.getByRole('menuitemcheckbox', { name: 'Дом' })).toBeVisible()
    await item(page, 'Добавить в группу').tap()
    await item(page, 'Переименовать').tap()
    const dialog = page.getByRole('dialog')
    await expect(dialog).toBeInViewport({ ratio: 1 })
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)

    const field = dialog.getByLabel('Название')
    await field.tap()
    await page.touchscreen.tap(20, 20)
    await expect(field).not.toBeFocused()
    await expect(dialog).toBeVisible()
    const { x, y } = (await dialog.boundingBox())!
    await page.mouse.move(x + 150, y + 8)
    await page.mouse.down()
    await page.mouse.move(x + 150, y + 150, { steps: 5 })
    await page.mouse.up()
    await expect(dialog).toHaveCount(0)
  })
})
