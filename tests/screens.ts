/*
 * Pairs picture names with an address and, where the address alone is not enough, the steps that
 * bring the page into the wanted state. The steps expect the page to stand at that address
 * already, and resolve when the state has had time to settle. Quick changes go through `show`,
 * which ends with a fixed pause; a question goes through `ask`, which first waits for an element
 * that comes with the answer.
 */
import type { Page } from '@playwright/test'
import { setSharedState, showToasts } from './support/interface.ts'

/** Every screen that `npm run screens` takes a picture of. */
export interface Screen {
  /** Names the picture's file. */
  name: string
  path: string
  /** What a user does first, for a state that no address leads to. */
  prepare?: (page: Page) => Promise<void>
}

/**
 * A path may repeat, but a name may not, since it names the file. `TOASTS` is declared further
 * down, which works because it is read inside callbacks, when `prepare` runs and not while this
 * list is built.
 */
export const screens: Screen[] = [
  { name: 'controls', path: '/dev/kit', prepare: showWholePage },
  { name: 'controls-menu', path: '/dev/kit', prepare: (page) => show(page, () => page.getByRole('button', { name: 'Меню', exact: true }).click()) },
  { name: 'controls-dialog', path: '/dev/kit', prepare: (page) => show(page, () => page.getByRole('button', { name: 'Переименовать' }).click()) },
  { name: 'attachments', path: '/dev/attachments' },
  { name: 'attachments-menu', path: '/dev/attachments', prepare: (page) => show(page, () => page.locator('.attach button').click()) },
  { name: 'chat-new', path: '/' },
  { name: 'chat-new-written', path: '/', prepare: (page) => show(page, () => write(page)) },
  { name: 'chat-answered', path: '/', prepare: (page) => ask(page, 'Как лучше начать утро?', '.katex') },
  { name: 'chat-permission', path: '/', prepare: (page) => ask(page, 'Change the file please, ask for permission', 'main h2') },
  { name: 'answer-elements', path: '/dev/answers', prepare: (page) => page.evaluate(() => scrollTo(0, 900)) },
  { name: 'service-away', path: '/', prepare: (page) => show(page, () => setSharedState(page, 'serviceUnavailable', true)) },
  { name: 'page-missing', path: '/', prepare: (page) => show(page, () => showError(page, 404)) },
  { name: 'page-broken', path: '/', prepare: (page) => show(page, () => showError(page, 500)) },
  { name: 'page-in-work', path: '/tasks' },
  { name: 'toasts', path: '/', prepare: (page) => show(page, () => showToasts(page, ...TOASTS)) },
  { name: 'toasts-spread', path: '/', prepare: (page) => show(page, () => spreadToasts(page)) },
  { name: 'new-year', path: '/?season=2027-01-01T12:00', prepare: (page) => page.waitForTimeout(2500) },
]

/**
 * `as const` keeps a color from widening to `string`, which `TestToast` does not accept.
 */
const TOASTS = [
  { title: 'Сохранено', color: 'success' as const },
  { title: 'Не удалось сохранить файл', description: 'На диске нет места', color: 'error' as const },
  { title: 'Файл сохранён', description: '/home/anna/Загрузки/Отчёт за третий квартал 2026 года.pdf', actions: [{ label: 'Показать в папке' }] },
]

/**
 * Takes a function and not a promise, so that the change begins here and the pause is counted from
 * its end.
 */
async function show(page: Page, change: () => Promise<void>) {
  await change()
  await page.waitForTimeout(800)
}

/** Some lines and, where the message box takes them, files. */
async function write(page: Page) {
  const chooser = page.locator('[data-composer] input[type=file]')
  const file = (name: string, mimeType: string) => ({ name, mimeType, buffer: Buffer.alloc(48_000) })
  // `count()` does not wait: without a file input it gives 0 and only the text is written, where
  // `setInputFiles` would wait for one until it timed out.
  if (await chooser.count()) await chooser.setInputFiles([file('Бюджет поездки.xlsx', ''), file('Маршрут.pdf', 'application/pdf')])
  // `fill` sets the text in one go, so its line breaks are no presses of Enter and send nothing.
  await page.getByRole('textbox').first().fill('Собери маршрут на четыре дня\nи проверь, хватит ли бюджета.\nА ещё скажи, что взять с собой')
}

async function showWholePage(page: Page) {
  const height = await page.evaluate(() => document.documentElement.scrollHeight)
  // The width stays, so the layout does not shift: 1280 × 800 over 3000 px of content becomes 1280
  // × 3000.
  await page.setViewportSize({ width: page.viewportSize()!.width, height })
}

async function spreadToasts(page: Page) {
  await showToasts(page, ...TOASTS)
  await page.mouse.move(page.viewportSize()!.width / 2, 40)
}

async function showError(page: Page, statusCode: number) {
  // This function runs in the page, where the variables of this module do not exist, so the status
  // is handed over as an argument.
  await page.evaluate((status) => {
    const { payload } = (window as unknown as { useNuxtApp: () => { payload: { error: unknown } } }).useNuxtApp()
    payload.error = { statusCode: status, message: '' }
  }, statusCode)
}

/** Until something shows that the answer brings. */
async function ask(page: Page, question: string, brought: string) {
  await page.getByRole('textbox').first().fill(question)
  await page.keyboard.press('Enter')
  // The selector may match several elements, which `waitFor` refuses without `first()`.
  await page.locator(brought).first().waitFor()
  await page.waitForTimeout(800)
}
