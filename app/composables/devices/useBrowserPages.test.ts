// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { browserActionKey, deviceStatusLabel } from '~/utils/devices/labels'
import type { BrowserPageEvent } from '~~/code-protocol/browser-pages'
import { useBrowserPages } from './useBrowserPages'

// The fake clock covers `Date` as well as `setTimeout`, so an action's time stamp and the timer
// that ends its activity move together.
beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

test("the assistant's pages follow the host, and an action shows for four seconds", async () => {
  // Without a desktop host `init` returns before it marks itself done, so the call further down
  // can still do the work.
  const { init, page, active, setOpen } = useBrowserPages()
  await init()
  expect(page('a')).toBeNull()

  let tell: (event: BrowserPageEvent) => void = () => {}
  window.veskDesktop = {
    platform: 'linux',
    listen: (_, listener) => { tell = listener as never; return () => {} },
    // An event comes while the list is on its way.
    invoke: async () => {
      tell({ kind: 'opened', chatId: 'a', url: 'https://new' })
      return [{ chatId: 'a', url: 'https://old', viewport: null }, { chatId: 'b', url: 'https://b', viewport: [800, 600] }]
    },
  }
  // The second call returns at once, since the mark is set before the first await.
  await Promise.all([init(), init()])
  expect([page('a'), page('b')]).toMatchObject([{ url: 'https://new', open: true, action: 'browser_open' }, { url: 'https://b', open: false, viewport: [800, 600] }])

  // `now` still stands at the action's time here. The next 200 ms pass the timer at 4050 ms, which
  // moves it, and 4050 is no longer below 4000.
  vi.advanceTimersByTime(3900)
  tell({ kind: 'viewport', chatId: 'a', viewport: [320, 240] })
  expect([active('a'), active('b')]).toEqual([true, false])
  vi.advanceTimersByTime(200)
  expect(active('a')).toBe(false)

  tell({ kind: 'closed', chatId: 'a' })
  setOpen('a', true)
  expect(page('a')).toBeNull()
  // After closing, nothing of the old page is left: an action alone starts from the blank page,
  // with no address and not open.
  tell({ kind: 'action', chatId: 'a', tool: 'browser_click' })
  expect(page('a')).toMatchObject({ url: '', open: false, action: 'browser_click' })
})

test('states and actions have words', () => {
  const translate = (key: string) => key
  expect(['browser_click', 'browser_close', 'tab_click', undefined].map(browserActionKey).map((key) => key.split('.').at(-1))).toEqual(['click', 'other', 'other', 'other'])
  expect(deviceStatusLabel({ status: 'connecting', statusText: 'Нет связи' }, translate)).toBe('desktop.computer.status.connecting')
  expect(deviceStatusLabel({ status: 'error', statusText: 'Отозван' }, translate)).toBe('Отозван')
})
