import { expect, test } from './support/journey.ts'
import type { AppWindow } from './support/app-window.ts'

const isShown = async (window: AppWindow) => {
  const [main] = await window.desktop.windows()
  return main!.isVisible && !main!.isMinimized
}

test('the page commands the host, a frame inside it does not', async ({ window }) => {
  await expect(window.invoke('nope')).rejects.toThrow('Команда nope не поддерживается этой версией приложения')

  await window.restart({ hasBridgeInSubFrames: true })
  const inFrame = await window.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.src = '/frame'
    document.body.append(frame)
    await new Promise((resolve) => { frame.onload = resolve })
    return frame.contentWindow!.veskDesktop!.invoke('app_info').catch((error: unknown) => error)
  })
  expect(inFrame).toBe('Команда не от приложения')
})

test('closing hides the window; a second start, the tray and a notification bring it back', async ({ window }) => {
  await expect.poll(() => isShown(window)).toBe(true)
  await window.desktop.closeWindow()
  expect(await isShown(window)).toBe(false)

  expect(await window.launchAgain().ended).toBe(0)
  expect(await isShown(window)).toBe(true)

  await window.desktop.minimizeWindow()
  await window.desktop.clickTray('Открыть Vesk Ai')
  expect(await isShown(window)).toBe(true)

  await window.desktop.setFullScreen(true)
  await window.desktop.closeWindow()
  await expect.poll(() => isShown(window)).toBe(false)
  const places = await window.heard('app://navigate')
  await window.invoke('notify_chat', { chatId: 'c1', title: 'Поход', kind: 'waiting' })
  await window.desktop.clickNotification()
  expect(await isShown(window)).toBe(true)
  expect(await places()).toEqual(['/chat/c1'])
})
