/*
 * Drives the message box of the chat page in a real browser and checks the outcome on both sides:
 * what the page shows, and which turns the service ends up with. Each test opens a page, acts
 * through the locators and the two helpers at the end, then polls the service where the result
 * arrives later than the key press. Replies and failures are set up on the service before the
 * action that meets them. Promises and held requests keep a moment open long enough to look at it.
 */
import type { Page } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import { chatOf, chats } from '../dev/service/areas/chats.ts'
import { textOf } from '../dev/service/turns.ts'
import { openChat } from './support/chat.ts'
import { followTo } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

// The flags give Chromium a synthetic microphone and answer its permission prompt, so recording
// works without hardware. The clipboard permissions are needed by the paste helper, which writes
// through the page's own clipboard API.
test.use({
  permissions: ['microphone', 'clipboard-read', 'clipboard-write'],
  launchOptions: { executablePath: chromiumPath(), args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] },
})

const field = (page: Page) => page.getByRole('textbox', { name: 'Сообщение' })
/**
 * The match is exact because one name here begins another: 'Остановить' would also find
 * 'Остановить ответ', and a click on two matches fails.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const chips = (page: Page) => page.locator('[data-chip]')

test('a question can be typed and sent while all but the field is still loading', async ({ page, service }) => {
  const rest = Promise.withResolvers<void>()
  await page.route(/_nuxt\/[^/]+\.js$/, async (route) => {
    const response = await route.fetch()
    const script = await response.text()
    // Holds back just the scripts that contain this text; the others are passed on as soon as they
    // are fetched.
    if (script.includes('composer.dropHint')) await rest.promise
    await route.fulfill({ response, body: script })
  })
  // Waiting for the usual load event could hang here, because the held scripts are let go only
  // further down.
  await page.goto('/', { waitUntil: 'commit' })
  await field(page).pressSequentially('Уже пишу')
  await field(page).press('Enter')
  // The early Enter neither loses the text nor has to be repeated: the text stays in the field
  // until the rest arrives, and is then sent without another key.
  await expect(field(page)).toHaveValue('Уже пишу')
  rest.resolve()
  await expect.poll(() => chats(service).flatMap(({ turns }) => turns.map(({ input }) => textOf(input)))).toContain('Уже пишу')
  await expect(field(page)).toHaveValue('')
  // Some are still on their way.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
})

test('a long paste becomes a chip, and Ctrl+Z takes back just that', async ({ page }) => {
  await page.goto('/')
  // The two pastes sit on either side of the boundary: 999 characters stay in the field as text,
  // 1000 turn into a chip.
  await paste(page, 'я'.repeat(999))
  await expect(field(page)).toHaveValue('я'.repeat(999))
  await expect(chips(page)).toHaveCount(0)

  await paste(page, 'ю'.repeat(1000))
  await expect(chips(page)).toHaveCount(1)
  await expect(field(page)).toHaveValue('я'.repeat(999))
  await page.keyboard.press('Control+z')
  await expect(chips(page)).toHaveCount(0)
  await expect(field(page)).toHaveValue('я'.repeat(999))
  await page.keyboard.press('Control+z')
  await expect(field(page)).toHaveValue('')

  // The field is empty again, so only the chips count: 99 001 + 1000 = 100 001 characters. The
  // second paste is refused whole, and the first chip stays.
  await paste(page, 'ю'.repeat(99_001))
  await paste(page, 'ю'.repeat(1000))
  await expect(page.getByText('Слишком длинный текст')).toBeVisible()
  await expect(chips(page)).toHaveCount(1)
})

test('while a reply is written, the main button sends a text and stops for all else', async ({ page, service }) => {
  await openChat(page, service)
  // Keeps the reply unfinished while the buttons are checked. The script of the reply has to be in
  // place before the question is sent.
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Пишу… ')
    await pause.promise
  })
  await field(page).fill('Начинай')
  await field(page).press('Enter')
  await expect(page.getByText('Пишу…')).toBeVisible()
  await expect(button(page, 'Остановить')).toBeVisible()

  await field(page).fill('И покороче')
  await expect(button(page, 'Отправить')).toBeVisible()
  await expect(button(page, 'Остановить ответ')).toBeVisible()

  // A file changes what can be sent during a reply: the button goes back to stopping, and Enter
  // gives a notice and leaves the text alone. The request count is read after the notice, when the
  // key has been dealt with.
  await attach(page, 'план.txt')
  await expect(button(page, 'Отправить')).toHaveCount(0)
  await field(page).press('Enter')
  await expect(page.getByText('Дождись ответа или останови его')).toBeVisible()
  await expect(field(page)).toHaveValue('И покороче')
  expect(service.asked('POST /chats/:id/inject')).toHaveLength(0)
  await button(page, 'Остановить').click()
  await expect(button(page, 'Отправить')).toBeVisible()
  pause.resolve()
})

test('a message whose files didn’t arrive waits in its chat, above what was written since', async ({ page, service }) => {
  const chat = await openChat(page, service)
  // The upload is held first and fails only on release, which leaves time to write more and to
  // leave the chat while it is still under way.
  const upload = service.hold('POST /files')
  service.reply('POST /files', 500)
  await paste(page, 'ю'.repeat(1000))
  await attach(page, 'план.txt')
  await field(page).fill('Что скажешь?')
  await field(page).press('Enter')
  await expect(chips(page)).toHaveCount(0)
  await field(page).pressSequentially('И ещё')
  // Leaving before the request has arrived might test a message that never began to upload.
  await upload.arrived
  await followTo(page, '/')
  await expect(field(page)).toHaveValue('')
  upload.release()
  await expect(page.getByText('Ошибка при загрузке файлов')).toBeVisible()

  await followTo(page, `/chat/${chat}`)
  // The unsent text comes first, then a blank line, then what was typed later. Both chips are back
  // too: the long paste and the file.
  await expect(field(page)).toHaveValue('Что скажешь?\n\nИ ещё')
  await expect(chips(page)).toHaveCount(2)
  await field(page).press('Enter')
  // The pasted chip travels as text, not as a file, so the turn has two parts. Its 1000 letters
  // stand before the words of the field.
  await expect.poll(() => chatOf(service, chat).turns.map(({ input }) => input.map(({ type }) => type))).toEqual([['text', 'file']])
  expect(textOf(chatOf(service, chat).turns[0]!.input)).toBe(`${'ю'.repeat(1000)}\n\nЧто скажешь?\n\nИ ещё`)
})

test('a voice message is recorded and sent by keyboard, and kept when it doesn’t arrive', async ({ page, service }) => {
  await page.clock.install()
  const chat = await openChat(page, service)
  await field(page).waitFor()
  await expect(field(page)).toBeFocused()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await expect(button(page, 'Записать голосом')).toBeFocused()
  // The page's clock stands still from here and moves only by runFor, so the length of a recording
  // is exact. The minute ahead keeps the target from being in the page's past, which Playwright
  // refuses.
  await page.clock.pauseAt(Date.now() + 60_000)
  // The same key starts and stops, with nothing focused in between, so focus has to stay on a
  // button that does the next step. Half a second is turned down, a second and a half is kept.
  const record = async (milliseconds: number) => {
    await page.keyboard.press('Enter')
    await expect(page.getByText('Говори, я слушаю…')).toBeVisible()
    await page.clock.runFor(milliseconds)
    await page.keyboard.press('Enter')
  }
  await record(500)
  await expect(page.getByText('Совсем коротко получилось — попробуй ещё раз')).toBeVisible()
  await record(1500)
  await expect(button(page, 'Послушать')).toBeVisible()
  await page.clock.resume()

  // One failure is set up for two presses of Enter: the first meets it and the recording stays,
  // the second sends that same recording.
  service.reply('POST /files', 500)
  await page.keyboard.press('Enter')
  await expect(page.getByText('Не удалось загрузить голосовое сообщение')).toBeVisible()
  await expect(button(page, 'Послушать')).toBeVisible()
  await page.keyboard.press('Enter')
  await expect.poll(() => chatOf(service, chat).turns.map(({ input }) => input.map(({ type }) => type))).toEqual([['voice']])
  await expect(field(page)).toBeVisible()
})

test('Enter takes a word of an input method, and sends in Korean, where there is none to take', async ({ page, service }) => {
  const chat = await openChat(page, service)
  const questions = () => chatOf(service, chat).turns.map(({ input }) => textOf(input))
  /** Some systems pass the key on once the syllable is taken, others don't. */
  const endWord = async (isPassedOn: boolean) => {
    // While an input method handles a key, the browser reports it as 'Process' and only the code
    // still says Enter.
    await field(page).dispatchEvent('keydown', { key: 'Process', code: 'Enter', isComposing: true })
    if (isPassedOn) await field(page).dispatchEvent('keydown', { key: 'Enter', code: 'Enter' })
    await field(page).dispatchEvent('keyup', { key: 'Enter', code: 'Enter' })
  }

  // Enter only takes the Chinese word, so nothing is sent and the next fill replaces it. The final
  // list proves this, and also that a Korean Enter that is passed on doesn't send twice.
  await field(page).fill('你好')
  await endWord(false)
  for (const isPassedOn of [false, true]) {
    await field(page).fill('안녕')
    await endWord(isPassedOn)
    await expect(field(page)).toHaveValue('')
    await expect(button(page, 'Записать голосом')).toBeVisible()
  }
  expect(questions()).toEqual(['안녕', '안녕'])
})

test('files dropped anywhere on the window are attached', async ({ page }) => {
  await page.goto('/')
  // The field works before the rest has loaded, so this waits for a later part of the box; a drag
  // that came too early might go unheard.
  await page.locator('[data-composer] [aria-haspopup]').waitFor()
  // A page script can't start a real file drag, so it goes through the DevTools protocol. The file
  // dragged is this test itself, hence the name on the chip.
  const devtools = await page.context().newCDPSession(page)
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop', x: number) =>
    devtools.send('Input.dispatchDragEvent', { type, x, y: 60, data: { items: [], files: [import.meta.filename], dragOperationsMask: 1 } })
  await drag('dragEnter', 20)
  await drag('dragOver', 20)
  await drag('dragOver', 640)
  await expect(page.getByText('Отпускай — прикреплю ✨')).toBeVisible()
  await drag('drop', 640)
  await expect(page.getByText('Отпускай — прикреплю ✨')).toHaveCount(0)
  await expect(chips(page)).toContainText('composer.test.ts')
})

test.describe('on the narrowest phone', () => {
  test.use({ viewport: { width: 320, height: 640 }, hasTouch: true, isMobile: true })

  test('all of the box stays over the keyboard, and Enter begins a line', async ({ page, service }) => {
    const chat = await openChat(page, service)
    await field(page).tap()
    // The lower height stands for the on-screen keyboard, which takes 310 of the 640 pixels.
    await page.setViewportSize({ width: 320, height: 330 })
    for (let line = 1; line <= 12; line++) {
      await page.keyboard.type(`${line}`)
      await page.keyboard.press('Enter')
    }
    await expect(page.locator('[data-composer]')).toBeInViewport({ ratio: 1 })
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)
    await button(page, 'Отправить').tap()
    await expect(field(page)).not.toBeFocused()
    // Twelve Enters would make thirteen pieces, the last one empty. Twelve means the trailing
    // break is trimmed, and a single entry means no Enter sent anything.
    await expect.poll(() => chatOf(service, chat).turns.map(({ input }) => textOf(input).split('\n').length)).toEqual([12])
  })
})

/**
 * Goes through the real clipboard and leaves the focus in the field, which the undo keys pressed
 * afterwards depend on.
 */
async function paste(page: Page, text: string) {
  await page.evaluate((content) => navigator.clipboard.writeText(content), text)
  await field(page).press('Control+v')
}

async function attach(page: Page, name: string) {
  // Listening starts before the clicks, as the chooser may open before a later wait would begin.
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Добавить').click()
  await page.getByText('Закинуть файл').click()
  await (await choosing).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from('План') })
}
