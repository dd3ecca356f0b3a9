import type { DesktopBridge } from '../app/composables/shell/desktop.ts'
import { expect, test } from './support/journey.ts'

declare global {
  interface Window { veskDesktop?: DesktopBridge }
}

test('the page commands the host, a frame inside it does not', async ({ window }) => {
  const refusal = () => window.page.evaluate(() => globalThis.window.veskDesktop!.invoke('nope').catch((error: unknown) => error))
  expect(await refusal()).toBe('Команда nope не поддерживается этой версией приложения')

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

test('a second start ends and shows the window of the first', async ({ window }) => {
  const shown = async () => (await window.desktop.windows()).map(({ isVisible, isMinimized }) => isVisible && !isMinimized)
  await window.page.evaluate(() => globalThis.window.veskDesktop!.invoke('app_ready'))
  expect(await shown()).toEqual([true])
  await window.desktop.closeWindow()
  expect(await shown()).toEqual([false])

  expect(await window.launchAgain().ended).toBe(0)
  expect(await shown()).toEqual([true])
})
