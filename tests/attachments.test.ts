/*
 * Tries out `/dev/attachments` in the browser: recording a voice, saving files as an archive,
 * choosing among them, and attaching them by keyboard or finger. Files that a test needs are
 * stored in the service before the page is opened. Where timing matters, the test holds back the
 * microphone or the downloads itself and lets them go when it is ready, so the state in between
 * can be looked at.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { unzipSync } from 'fflate'
import { storeFile } from '../dev/service/areas/files.ts'
import type { Service } from '../dev/service/index.ts'
import { paintLandscape } from '../dev/service/pictures.ts'
import { expect, test } from './support/journey.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

function upload(service: Service, ...names: string[]) {
  for (const name of names) storeFile(service, name, 'image/png', paintLandscape(name, 40, 40), { isUpload: true })
}

/** The browser gives the microphone when the test lets it, and all that it gave can be looked at. */
async function holdMicrophone(page: Page) {
  // An init script runs before the page's own scripts, but only on later navigations, so this has
  // to be set up before `goto`.
  await page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = []
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      // Each request for the microphone puts its own `allow` on the window in place of the last
      // one. `allow()` therefore releases the latest request, and fails if there has been none.
      await new Promise<void>((allow) => { Object.assign(window, { allow }) })
      const stream = await ask(wanted)
      tracks.push(...stream.getTracks())
      return stream
    }
    // States are read from the tracks at the moment of asking, oldest recording first, so a track
    // that was stopped later shows as `ended`.
    Object.assign(window, { trackStates: () => tracks.map(({ readyState }) => readyState) })
  })
  return {
    allow: () => page.evaluate(() => (window as unknown as { allow: () => void }).allow()),
    states: () => page.evaluate(() => (window as unknown as { trackStates: () => string[] }).trackStates()),
  }
}

test('a voice is recorded and can be played, and whatever is called off sets the microphone free', async ({ page }) => {
  const microphone = await holdMicrophone(page)
  await page.goto('/dev/attachments')
  const voice = page.getByTestId('voice')

  // Called off before the microphone is given: the stream arrives when nobody wants it any more,
  // and its track must be ended all the same.
  await button(page, 'Записать').click()
  await button(page, 'Отменить').click()
  await microphone.allow()
  await expect.poll(microphone.states).toEqual(['ended'])

  await button(page, 'Записать').click()
  await microphone.allow()
  await expect(voice).toContainText('идёт')
  // The first track is from the recording called off above, the second from the one that runs now.
  expect(await microphone.states()).toEqual(['ended', 'live'])
  await button(page, 'Отменить').click()
  // Read once, without polling: the track has to be free as soon as the click is done.
  expect(await microphone.states()).toEqual(['ended', 'ended'])

  await button(page, 'Записать').click()
  await microphone.allow()
  await expect(voice).toContainText('слышно')
  await button(page, 'Готово').click()
  // `play()` resolves only once playback has begun, so an empty or broken recording does not pass.
  await expect.poll(() => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.play().then(() => 'plays'))).toBe('plays')
  expect(await microphone.states()).toEqual(['ended', 'ended', 'ended'])
})

test('five pictures come three at a time into one archive, and the page asks before it is left', async ({ page, service }) => {
  upload(service, '1.png', '2.png', '3.png', '4.png', '5.png')
  const held: (() => void)[] = []
  let asked = 0
  await page.goto('/dev/attachments')
  await button(page, 'Скачать файлы').click()
  await expect(page.getByRole('checkbox', { checked: true })).toHaveCount(5)
  // Set only after the list is shown, so that `asked` counts what is requested from here on. Each
  // request waits in `held` until its release is called.
  await page.route('**/storage/files/**', async (route) => {
    asked++
    await new Promise<void>((release) => { held.push(release) })
    await route.continue()
  })
  await button(page, 'Скачать архивом · 5').click()
  await expect(page.locator('[data-download-pill]')).toContainText('Скачиваю · 0 из 5')
  // Nothing has been released yet, so three requests out of five files is the limit on what runs
  // at once.
  await expect.poll(() => asked).toBe(3)

  // The wait for the dialog starts before the closing, or the event could be missed. Dismissing it
  // keeps the page open, and the download with it.
  const question = page.waitForEvent('dialog')
  const leaving = page.close({ runBeforeUnload: true })
  expect((await question).type()).toBe('beforeunload')
  await (await question).dismiss()
  await leaving
  expect(asked).toBe(3)

  const saved = page.waitForEvent('download')
  // One release every 20 ms instead of a single pass: the fourth and fifth requests join `held`
  // only after earlier ones are done.
  const releasing = setInterval(() => held.shift()?.(), 20)
  const file = await saved
  clearInterval(releasing)
  expect(file.suggestedFilename()).toMatch(/^vesk-.*\.zip$/)
  // Sorted, so the order in which the files entered the archive does not matter.
  expect(Object.keys(unzipSync(await readFile(await file.path()))).sort()).toEqual(['1.png', '2.png', '3.png', '4.png', '5.png'])
  await expect(page.locator('[data-download-pill]')).toContainText('Сохранено')
})

test('which files to save is chosen by kind, one by one, or with Shift', async ({ page, service }) => {
  storeFile(service, 'план.pdf', 'application/pdf', 'PDF', { isUpload: true })
  upload(service, '1.png', '2.png', '3.png', '4.png', '5.png')
  await page.goto('/dev/attachments')
  await button(page, 'Скачать файлы').click()
  const picked = page.getByRole('checkbox', { checked: true })
  // All six files start out picked. The click drops the one at index 1, and Shift carries that on
  // to index 4, so four are dropped and two remain.
  await page.getByRole('checkbox').nth(1).click()
  await page.getByRole('checkbox').nth(4).click({ modifiers: ['Shift'] })
  await expect(picked).toHaveCount(2)
  await button(page, 'Файлы 1').click()
  // This expectation takes exactly one element, so it also proves that nothing but the PDF is
  // still picked.
  await expect(picked).toHaveAccessibleName('план.pdf')
  await button(page, 'Выбрать все').click()
  await button(page, 'Снять все').click()
  await expect(button(page, 'Ничего не выбрано')).toBeDisabled()
  await page.keyboard.press('Escape')
  // Opened again, the choice starts from all six files; the emptied one is not remembered.
  await button(page, 'Скачать файлы').click()
  await expect(picked).toHaveCount(6)
})

test('the keyboard alone takes a file out of the library and puts it back', async ({ page, service }) => {
  upload(service, 'Закат.png', 'Лес.png')
  await page.goto('/dev/attachments')
  await button(page, 'Добавить').press('Enter')
  // Focus has to move into the menu by itself, since the arrow keys below start from this entry.
  await expect(button(page, /^Закинуть файл/)).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  const search = page.getByRole('searchbox', { name: 'Найти файл' })
  await expect(search).toBeFocused()
  await page.keyboard.type('закат')
  // Only the beginning of the name is matched, so the button may say more about the file. The
  // locator is looked up anew at each use, also after the library has closed.
  const row = button(page, /^Закат\.png/)
  await expect(button(page, /^Лес\.png/)).toHaveCount(0)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(row).toHaveAttribute('aria-pressed', 'true')
  await expect(page.getByRole('img', { name: 'Закат.png' })).toBeVisible()
  // Focus has stayed on the row, so the same key takes the file out and puts it back.
  await page.keyboard.press('Enter')
  await expect(row).toHaveAttribute('aria-pressed', 'false')

  await page.keyboard.press('Escape')
  await expect(row).toHaveCount(0)
  // Closing gives focus back to the button that opened the menu, so the keyboard user does not
  // lose their place.
  await expect(button(page, 'Добавить')).toBeFocused()
})

test.describe('on the narrowest phone', () => {
  test.use({ viewport: { width: 320, height: 640 }, hasTouch: true, isMobile: true })

  test('files are attached, read and taken away by finger', async ({ page }) => {
    await page.goto('/dev/attachments')
    const chooser = page.waitForEvent('filechooser')
    await button(page, 'Добавить').tap()
    await page.getByText('Закинуть файл').tap()
    // Without a MIME type the file's name is all that tells its kind.
    await (await chooser).setFiles([{ name: 'смета.xlsx', mimeType: '', buffer: Buffer.from('1') }])
    await expect(page.getByText('смета.xlsx')).toBeVisible()

    await button(page, 'Открыть вставленный текст').tap()
    const dialog = page.getByRole('dialog', { name: 'Вставленный текст' })
    // A text of nothing but a space counts as empty, so confirming it removes the attachment.
    await dialog.getByRole('textbox').fill(' ')
    await dialog.getByRole('button', { name: 'Готово' }).tap()
    await expect(button(page, 'Открыть вставленный текст')).toHaveCount(0)
    await expect(dialog).toHaveCount(0)
    await button(page, 'Убрать файл').first().tap()
    await expect(page.getByRole('img', { name: /Закат/ })).toHaveCount(0)
    // A document no wider than the 320 px viewport means that nothing sticks out sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)
  })
})
