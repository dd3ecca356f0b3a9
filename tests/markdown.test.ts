import { readFileSync } from 'node:fs'
import { expect, test } from './support/journey.ts'

test('a source shows its host and title when the pointer rests on its number', async ({ page }) => {
  await page.goto('/dev/answers')
  const chip = page.getByRole('link', { name: 'Источник 1: Ставки и проценты' }).first()
  await chip.hover()
  const card = page.locator('.md-cite-card')
  await expect(card).toContainText('www.example.com')
  await expect(card).toContainText('как считается доход')
  await card.hover()
  await expect(card).toBeVisible()
  await page.mouse.move(5, 5)
  await expect(card).toBeHidden()
  await expect(page.getByText('Маркер [3] без источника')).toBeVisible()
})

test('an answer that was streamed looks like one that came whole', async ({ page }) => {
  await page.goto('/dev/answers?answer=proof.en')
  const text = page.locator('.md')
  await expect(text.locator('.katex').first()).toBeVisible()
  await expect(text.locator('.hljs-keyword').first()).toBeVisible()
  const whole = await text.innerHTML()

  await page.getByRole('button', { name: 'Stream' }).click()
  await expect(page.locator('.md-live')).toBeVisible()
  await expect(page.locator('.md-live')).toBeHidden({ timeout: 30_000 })
  await expect.poll(() => text.innerHTML()).toBe(whole)
})

test('a table is saved as CSV, and copied only when the clipboard takes it', async ({ page, context }) => {
  await page.goto('/dev/answers')
  const table = page.locator('figure', { hasText: 'Таблица · 3 строки' })
  const download = page.waitForEvent('download')
  await table.getByRole('button', { name: 'Скачать в CSV' }).click()
  const file = readFileSync(await (await download).path(), 'utf8')
  expect(file.split('\n')).toEqual(['\uFEFFСлева,По центру,Справа', '"код, и запятая",жирный,"1 200,50"', 'ссылка,"""кавычки""","7,00"', '$x^2$,a < $b$,"−3,10"'])

  await page.evaluate(() => { navigator.clipboard.write = () => Promise.reject(new Error('refused')) })
  await table.getByRole('button', { name: 'Копировать' }).click()
  await expect(table.getByText('Скопировано')).toBeHidden()

  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.reload()
  await table.getByRole('button', { name: 'Копировать' }).click()
  await expect(table.getByText('Скопировано')).toBeVisible()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('код, и запятая\tжирный\t1 200,50')
})

test('code opens over the whole window and closes by Escape; code in the text copies itself', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.setViewportSize({ width: 1000, height: 500 })
  await page.goto('/dev/answers?answer=stream.en')
  await page.getByRole('button', { name: 'Развернуть' }).first().click()
  const view = page.getByRole('dialog')
  await expect(view).toContainText('countErrors')
  await page.keyboard.press('Escape')
  await expect(view).toBeHidden()

  const code = page.locator('.md p code').first()
  await code.click()
  await expect(code).toHaveAttribute('data-copied')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('readFile')
})

test('selected text is copied with its formulas as they are written', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.goto('/dev/answers?answer=proof.en')
  const paragraph = page.locator('.md > p').first()
  await expect(paragraph.locator('.katex')).toBeVisible()
  await paragraph.evaluate((element) => getSelection()!.selectAllChildren(element))
  await page.keyboard.press('ControlOrMeta+C')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('its sum is $\\frac{\\pi^2}{6}$. This is the Basel problem;')
})
