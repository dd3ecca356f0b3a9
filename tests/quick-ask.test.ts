import { chats, makeChat } from '../dev/service/areas/chats.ts'
import { followTo } from './support/interface.ts'
import { expect, test } from './support/journey.ts'
import type { AppWindow } from './support/app-window.ts'

const SHORTCUT = 'Alt+Space'

// Only a Mac has the panel.
test.use({ shell: { platform: 'darwin', hasBridgeInSubFrames: true } })

async function findPanel(window: AppWindow) {
  await window.gotoEmptyPage()
  const panel = await window.pageAt('https://ask.quick.invalid/')
  const state = async () => (await window.desktop.windows())[1]!
  return { panel, state, field: panel.getByRole('textbox') }
}

test('a question asked over other programs opens a new chat', async ({ window }) => {
  const { panel, state, field } = await findPanel(window)
  const questions = await window.heard('app://quick-ask')
  expect((await state()).isVisible).toBe(false)

  await window.desktop.pressShortcut(SHORTCUT)
  expect(await state()).toMatchObject({ isVisible: true, isFocused: true, bounds: { x: 620, y: 238, width: 680, height: 84 } })
  await expect(field).toBeFocused()

  // Only the panel itself may ask.
  await panel.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    const { veskQuick } = frame.contentWindow as unknown as { veskQuick: { submit(text: string): void } }
    veskQuick.submit('Из чужой рамки')
    frame.remove()
  })
  await field.fill('   ')
  await field.press('Enter')
  expect((await state()).isVisible).toBe(true)

  await field.fill('Сколько')
  await field.press('Shift+Enter')
  await panel.keyboard.type('ехать до Суздаля?')
  await expect.poll(async () => (await state()).bounds.height).toBeGreaterThan(84)
  await field.press('Enter')
  await expect.poll(questions).toEqual(['Сколько\nехать до Суздаля?'])
  await expect.poll(async () => (await window.desktop.windows()).map(({ isVisible }) => isVisible)).toEqual([true, false])
})

test('a selected text is quoted above the question', async ({ window }) => {
  const { panel, field } = await findPanel(window)
  const questions = await window.heard('app://quick-ask')
  await window.desktop.requestService({ text: ' первая строка\nвторая ' })
  await expect(panel.getByPlaceholder('Что спросить про выделенное?')).toBeFocused()

  // Hidden by a click elsewhere and shown again without a new selection, it is all still there.
  await field.fill('Что это?')
  await window.invoke('app_focus')
  await window.desktop.pressShortcut(SHORTCUT)
  await field.press('Enter')
  await expect.poll(questions).toEqual(['> первая строка\n> вторая\n\nЧто это?'])
  await expect(panel.getByRole('button', { name: 'Убрать цитату' })).toBeHidden()

  // A panel that the user closed is made anew, and its page misses nothing.
  await window.desktop.pressShortcut(SHORTCUT)
  await window.desktop.clickMenu('Окно', 'Закрыть окно')
  await expect.poll(() => panel.isClosed()).toBe(true)
  await window.desktop.requestService({ text: 'третья' })
  await expect((await window.pageAt('https://ask.quick.invalid/')).getByText('третья')).toBeVisible()
})

test('the question waits in the message box of a new chat, and the open chat keeps its draft', async ({ window, service }) => {
  const { page } = window
  const chat = makeChat(service)
  chats(service).push(chat)
  await window.goto(`/chat/${chat.id}`)
  const field = page.getByRole('textbox', { name: 'Сообщение' })
  await field.fill('Черновик')

  const panel = await window.pageAt('https://ask.quick.invalid/')
  await window.desktop.pressShortcut(SHORTCUT)
  await panel.getByRole('textbox').fill('Сколько ехать до Суздаля?')
  await panel.getByRole('textbox').press('Enter')
  await expect(field).toHaveValue('Сколько ехать до Суздаля?')
  await followTo(page, `/chat/${chat.id}`)
  await expect(field).toHaveValue('Черновик')
})
