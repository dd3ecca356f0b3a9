/*
 * Takes the desktop program through updates against a small local feed: fetching, refusing while
 * work is unfinished, replacing the program, failing on a Mac, and handing over from an old
 * process to a new one. The feed's address has to be set on the service before `AppWindow.open`,
 * which builds the host with the endpoints of that moment. After that the tests drive the program
 * by commands from its page and read its windows and dialogs from outside.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { writeRelaunchMark } from '../desktop/relaunch-mark.ts'
import { relaunchFile } from '../desktop/updates.ts'
import { AppWindow } from './support/app-window.ts'
import { expect, test } from './support/journey.ts'

/** A release feed with one version; its package only leaves a mark beside itself when it is started. */
async function startFeed(version: string, program: string) {
  const sha512 = createHash('sha512').update(program).digest('base64')
  // `size` counts characters, which equals bytes only while the package text is plain ASCII.
  const files = ['vesk.AppImage', 'vesk.zip'].map((url) => ({ url, sha512, size: program.length }))
  const feed = { version, path: 'vesk.AppImage', sha512, files, releaseDate: '2026-12-01' }
  // Addresses that start with `/latest-` get the feed, all others the package, so both file names
  // lead to the same bytes and the one hash fits.
  const server = createServer(({ url }, response) => { response.end(url?.startsWith('/latest-') ? JSON.stringify(feed) : program) })
  // Port 0 lets the system choose a free port, which `address()` knows only once the server
  // listens.
  await new Promise<void>((resolve) => { server.listen(0, '127.0.0.1', resolve) })
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, close: () => server.close() }
}

/**
 * A refused install leaves the fetched version ready, so that it can be tried again.
 */
const NOT_INSTALLED = { status: 'ready', version: '2027.101.0', error: 'Обновление не установлено: в окне ещё идёт работа' }

test('a newer version is fetched, waits for unfinished work, takes the place of this one and starts', async ({ service }) => {
  // The package writes its mark next to `$0`, so started as `Vesk.AppImage` it leaves
  // `Vesk.AppImage.started`.
  const feed = await startFeed('2027.101.0', '#!/bin/sh\ntouch "$0.started"\n')
  service.endpoints.host.updatesUrl = feed.url
  const window = await AppWindow.open(service)
  const program = join(window.home, 'Vesk.AppImage')
  await writeFile(program, 'the old version')
  // The program's path lies in the home folder, which exists only after `open`, hence the restart.
  // The cache lies there too and goes with it on `close`.
  await window.restart({ isPackaged: true, env: { APPIMAGE: program, APPDIR: dirname(process.execPath), XDG_CACHE_HOME: join(window.home, 'cache') } })
  const isShown = async () => (await window.desktop.windows())[0]!.isVisible
  const state = () => window.invoke('updates_state')
  expect(await window.invoke('updates_check')).toMatchObject({ status: 'ready', version: '2027.101.0', error: null })

  await window.startUnfinishedWork()
  await window.desktop.closeWindow()
  // An idle install must disturb nobody: it is refused with the window still hidden and no dialog
  // shown.
  await window.invoke('updates_install_idle')
  await expect.poll(state).toMatchObject(NOT_INSTALLED)
  expect([await isShown(), await window.desktop.dialogs()]).toEqual([false, []])

  // An install the user asks for meets the same unfinished work, but brings up a dialog. While
  // that is unanswered, nothing is installed.
  await window.invoke('updates_install')
  await expect.poll(async () => (await window.desktop.dialogs()).length).toBe(1)
  await expect.poll(state).toMatchObject(NOT_INSTALLED)
  await window.desktop.closeWindow()
  expect(await isShown()).toBe(false)
  expect(existsSync(`${program}.started`)).toBe(false)

  await window.desktop.answerDialog(0)
  // Two requests in one go still have to end in a single orderly quit. The page vanishes under the
  // call, so its failure is swallowed.
  await window.page.evaluate(() => {
    for (const _ of [1, 2]) void globalThis.window.veskDesktop!.invoke('updates_install')
  }).catch(() => {})
  expect(await window.ended).toBe(0)
  // The new version starts as a process of its own, so its mark may come after the old one has
  // ended.
  await expect.poll(() => existsSync(`${program}.started`)).toBe(true)
  expect(existsSync(program)).toBe(true)

  // The old version asked for its window to come back, although this start looks like one at login.
  await window.restart({ isPackaged: true, args: ['--hidden'] })
  await expect.poll(isShown).toBe(true)
  await window.close()
  feed.close()
})

test('a Mac that refuses an update keeps its app and says why', async ({ service }) => {
  const feed = await startFeed('2027.101.0', 'package')
  service.endpoints.host.updatesUrl = feed.url
  const mac = { platform: 'darwin', isPackaged: true } as const
  const window = await AppWindow.open(service, { ...mac, updateFailsAt: 'download' })
  const error = 'Code signature did not pass validation'
  expect(await window.invoke('updates_check')).toMatchObject({ status: 'error', version: null, error })

  await window.restart({ ...mac, updateFailsAt: 'install' })
  expect(await window.invoke('updates_check')).toMatchObject({ status: 'ready', error: null })
  // Listens before the install begins, since the page may close before the command returns.
  const closed = window.page.waitForEvent('close')
  await window.invoke('updates_install').catch(() => {})
  // It had closed its windows by then, and needs a new one.
  await closed
  // `invoke` goes through `window.page`, which still points at the closed page until it is
  // replaced here.
  window.page = await window.pageAt('https://vesk.app.invalid/')
  await window.page.waitForLoadState()
  expect(await window.invoke('updates_state')).toMatchObject({ status: 'ready', version: '2027.101.0', error })
  await window.desktop.closeWindow()
  // Closing has to hide the window again, so the failed install must not leave the program in the
  // middle of quitting.
  expect((await window.desktop.windows())[0]).toMatchObject({ isVisible: false })
  await window.close()
  feed.close()
})

test('a new version waits until the old one has closed', async ({ window }) => {
  const isShown = async () => (await window.desktop.windows())[0]!.isVisible
  const { userData } = await window.invoke('app_info') as { userData: string }
  await expect.poll(isShown).toBe(true)
  await window.desktop.closeWindow()
  // The mark has to be there before the next process starts and looks for it.
  writeRelaunchMark(relaunchFile(userData), 'window')

  const next = window.launchAgain()
  // It has asked for its place, and this one still holds it.
  await expect.poll(isShown).toBe(true)
  await window.quit()
  // The waiting process opens its window only after the old one has quit.
  await expect.poll(() => next.desktop.windows()).toHaveLength(1)
  await next.desktop.quit().catch(() => {})
  // Both processes share one home folder, which the fixture deletes after the test, so this one
  // has to be gone by then.
  await next.ended
})
