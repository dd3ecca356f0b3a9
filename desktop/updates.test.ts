/*
 * Drives a real Updates object through a fake host and fake packages, on a fake clock that lets
 * hours pass at once. start() hands out the object with its spies and the device flags; a test
 * flips a flag, and the object reads it at its next tick or call. States are checked through the
 * list that onChange fills, or on the object itself. The data folder is a real one, new for each
 * test, since the settings and the relaunch mark are written to disk.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { takeRelaunchMark, writeRelaunchMark } from './relaunch-mark.ts'
import { describeUpdateError, relaunchFile, Updates } from './updates.ts'
import type { PackageKind } from './updates.ts'

const MINUTE = 60_000
let dataFolder: string

beforeEach(() => {
  // Has to come before start(): the constructor reads the clock and sets the 30-second interval,
  // and both must be the fake ones.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  dataFolder = mkdtempSync(join(tmpdir(), 'vesk-updates-'))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(dataFolder, { recursive: true })
})

function start(packageKind: PackageKind = 'appimage', isSupported = true) {
  const device = { isVisible: true, isBusy: false }
  const stayOpen = vi.fn()
  const quit = vi.fn()
  const packages = {
    check: vi.fn(async (): Promise<string | null> => '2026.1121.0'),
    download: vi.fn(async (onProgress: (fraction: number) => void) => onProgress(1.2)),
    install: vi.fn(async () => {}),
    finish: vi.fn(),
  }
  const seen: string[] = []
  const updates = new Updates({
    isSupported, packageKind, version: '2026.1120.0', dataFolder, packages,
    isWindowVisible: () => device.isVisible,
    isDeviceBusy: () => device.isBusy,
    quit,
    stayOpen,
    onChange: ({ status, progress }) => seen.push(progress === null ? status : `${status} ${progress}`),
  })
  return { updates, device, packages, seen, quit, stayOpen }
}

const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)

test('a newer version is found, fetched and installed once nobody looks', async () => {
  const { updates, device, packages, seen } = start()
  await pass(0.5)
  expect(packages.check).not.toHaveBeenCalled()
  await pass(1)
  // The tick at 30 s comes too early, and the one at 60 s checks. The fake download reports 1.2,
  // which is clamped to 1.
  expect(seen).toEqual(['checking', 'downloading 0', 'downloading 1', 'ready'])
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', progress: null, error: null })

  device.isVisible = false
  device.isBusy = true
  await pass(5)
  expect(packages.install).not.toHaveBeenCalled()
  device.isBusy = false
  // One tick is enough, because the time hidden was counted while the device was busy.
  await pass(0.5)
  expect([packages.install.mock.calls.length, updates.state.status]).toEqual([1, 'installing'])
  await pass(5)
  expect(packages.install).toHaveBeenCalledTimes(1)
  updates.finish()
  expect(takeRelaunchMark(relaunchFile(dataFolder))).toBe('tray')
})

test('a failure is told, tried again in half an hour, and leaves a fetched version ready', async () => {
  const { updates, packages } = start()
  packages.check.mockRejectedValueOnce(new Error('getaddrinfo ENOTFOUND x'))
  await pass(1)
  expect(updates.state).toMatchObject({ status: 'error', error: 'Нет связи с сервером обновлений' })
  // The check failed at minute 1, so the next is due at minute 31; this stops at minute 30.
  await pass(29)
  expect(packages.check).toHaveBeenCalledTimes(1)
  await pass(1)
  expect(updates.state).toMatchObject({ status: 'ready', error: null })

  // With a version already fetched, a failed check adds its error but keeps the status at ready.
  packages.check.mockRejectedValueOnce(new Error('500'))
  await updates.check()
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', error: '500' })
})

test('a newer version takes the room of the one that was ready, also when it does not arrive', async () => {
  const { updates, packages } = start()
  await updates.check()
  packages.check.mockResolvedValueOnce('2026.1122.0')
  packages.download.mockRejectedValueOnce(new Error('socket hang up'))
  await updates.check()
  expect(updates.state).toMatchObject({ status: 'error', version: null, error: 'socket hang up' })
  await updates.check()
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', error: null })
  // The third check is offered 1121 again, but that package was given up for 1122, so it is
  // downloaded anew.
  expect(packages.download).toHaveBeenCalledTimes(3)
})

test('who comes back while a version is fetched keeps the window, and who installs before a check has ended is not held up', async () => {
  const { updates, device, packages } = start()
  const download = Promise.withResolvers<void>()
  packages.download.mockReturnValueOnce(download.promise)
  device.isVisible = false
  await pass(10)
  device.isVisible = true
  download.resolve()
  // Six seconds bring no new tick. The tick that started the check resumes here, and it asks
  // whether the window shows only after the download, so it finds the user back and installs
  // nothing.
  await pass(0.1)
  expect([packages.install.mock.calls.length, updates.state.status]).toEqual([0, 'ready'])

  // install() runs while check() still waits for the feed. Neither a newer offer nor a failure may
  // then touch the state, or the package being installed would be dropped or its status
  // overwritten.
  for (const answer of [Promise.resolve('2026.1122.0'), Promise.reject(new Error('500'))]) {
    packages.check.mockReturnValueOnce(answer)
    const checking = updates.check()
    updates.install('window')
    await checking
    expect(updates.state).toMatchObject({ status: 'installing', version: '2026.1121.0', error: null })
    // Ends this install; otherwise check() and install() would both return at once in the next
    // round.
    updates.stay()
  }
})

test('switched off, nothing happens by itself; switched on, it looks soon', async () => {
  // Written before start(), because the constructor reads the setting once.
  writeFileSync(join(dataFolder, 'updates.json'), '{"auto":false}')
  const { updates, device, packages } = start()
  device.isVisible = false
  await pass(400)
  expect(packages.check).not.toHaveBeenCalled()
  await updates.check()
  await pass(10)
  expect(packages.install).not.toHaveBeenCalled()

  updates.setAuto(true)
  // The next regular tick is 30 seconds away, so this check comes from the timer that setAuto()
  // starts. It is the second, after the one made by hand.
  await vi.advanceTimersByTimeAsync(5000)
  expect(packages.check).toHaveBeenCalledTimes(2)
  expect(JSON.parse(readFileSync(join(dataFolder, 'updates.json'), 'utf8'))).toEqual({ auto: true })
})

test('a deb asks for its password only while the window shows, and pauses after a refusal', async () => {
  const { updates, device, packages } = start('deb')
  const asksLater = 'Обновление ставится с паролем администратора — спросим, когда окно будет на экране'
  expect(() => updates.install('window')).toThrow('Обновление ещё не скачано')
  await updates.check()
  device.isVisible = false
  await pass(10)
  expect(packages.install).not.toHaveBeenCalled()
  expect(() => updates.installIdle()).toThrow(asksLater)

  device.isVisible = true
  packages.install.mockRejectedValueOnce(new Error('Нет пароля'))
  updates.installIdle()
  // Lets the rejected install settle without moving the clock.
  await pass(0)
  expect(updates.state).toMatchObject({ status: 'ready', error: 'Нет пароля' })
  expect(() => updates.installIdle()).toThrow(asksLater)
  // The rest ends at exactly 30 minutes, since the limit itself no longer counts as resting.
  await pass(30)
  updates.installIdle()
  expect(packages.install).toHaveBeenCalledTimes(2)
  // Nobody asked for this install, but a deb needs a password, so the quit is not a quiet one.
  expect(updates.isQuiet).toBe(false)
})

// The last column is the number of minutes for which the app installs nothing by itself: 2 after
// stay(), 30 after a failed install.
test.each<[string, (updates: Updates, refuse: (failure: Error) => void) => void, string, number]>([
  ['the user stays', (updates) => updates.stay(), 'Обновление не установлено: в окне ещё идёт работа', 2],
  ['the system refuses it later', (_, refuse) => refuse(new Error('EACCES: permission denied')), 'AppImage', 30],
])('an install that does not happen, as %s, can be done again, but not at once by itself', async (_, hinder, reason, rest) => {
  const { updates, device, packages, stayOpen } = start()
  const refusal = Promise.withResolvers<void>()
  packages.install.mockReturnValueOnce(refusal.promise)
  await updates.check()
  updates.install('window')
  // Ignored, as an install is already under way.
  updates.install('window')
  expect(packages.install).toHaveBeenCalledTimes(1)
  hinder(updates, refusal.reject)
  await pass(0)
  expect(stayOpen.mock.calls).toEqual([['window']])
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', error: expect.stringContaining(reason) })
  // The install was put off, so this is a plain quit: no mark is written, and the packages are
  // told not to start anew.
  updates.finish()
  expect(takeRelaunchMark(relaunchFile(dataFolder))).toBe(undefined)

  device.isVisible = false
  expect(() => updates.installIdle()).toThrow('попробуем позже')
  await pass(rest - 0.1)
  expect(packages.install).toHaveBeenCalledTimes(1)
  // With 2 minutes of rest, the tick at 30 s first sees the window hidden, so the one at 150 s
  // installs. With 30 minutes, the tick at 1800 s does, just as the rest ends.
  await pass(1)
  expect(packages.install).toHaveBeenCalledTimes(2)
  updates.stay()
  // An install that the user asks for goes ahead in spite of the rest that stay() has just begun.
  updates.install('window')
  updates.finish()
  expect(packages.finish.mock.calls).toEqual([[false], [true]])
})

test('the app quits once the new version is in place, unless its user has stayed meanwhile', async () => {
  const { updates, packages, quit } = start('deb')
  await updates.check()
  const password = Promise.withResolvers<void>()
  packages.install.mockReturnValueOnce(password.promise)
  updates.install('window')
  updates.stay()
  // The package work succeeds, but stay() has already cleared the pending install, and without one
  // nothing quits.
  password.resolve()
  await pass(0)
  expect(quit).not.toHaveBeenCalled()
  updates.install('window')
  await pass(0)
  expect(quit).toHaveBeenCalledTimes(1)
})

test('a build without a feed says so', async () => {
  const { updates, packages } = start(null, false)
  await expect(updates.check()).rejects.toThrow('У этой сборки нет канала обновлений')
  // Saves the setting but starts no timer, and the constructor set no interval either.
  updates.setAuto(true)
  await pass(10)
  expect(packages.check).not.toHaveBeenCalled()
})

test('a mark to come back counts once, and for a quarter of an hour', async () => {
  const file = relaunchFile(dataFolder)
  writeRelaunchMark(file, 'window')
  expect([takeRelaunchMark(file), takeRelaunchMark(file)]).toEqual(['window', undefined])
  writeRelaunchMark(file, 'window')
  await pass(15.1)
  expect(takeRelaunchMark(file)).toBe(undefined)
})

// A permission error is reworded only for an AppImage, so the deb row keeps its text. The last
// message is cut to its first line, then from 400 letters to 300.
test.each([
  ['Cannot update while running on a read-only volume', null, 'Перенесите Vesk Ai в «Программы» — оттуда приложение сможет обновляться само'],
  ['EPERM: x', 'deb', 'EPERM: x'],
  ['net::ERR_FAILED', 'deb', 'Нет связи с сервером обновлений'],
  [`${'a'.repeat(400)}\nsecond line`, null, 'a'.repeat(300)],
] as const)('"%.20s" of %s is worded for the user', (message, kind, text) => {
  expect(describeUpdateError(new Error(message), kind)).toBe(text)
})
