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
  const device = { isVisible: true, isBusy: false, isQuitting: false }
  const packages = {
    check: vi.fn(async (): Promise<string | null> => '2026.1121.0'),
    download: vi.fn(async (onProgress: (fraction: number) => void) => onProgress(1.2)),
    install: vi.fn((_onFailure: (failure: Error) => void) => {}),
    finish: vi.fn(),
  }
  const seen: string[] = []
  const updates = new Updates({
    isSupported, packageKind, version: '2026.1120.0', dataFolder, packages,
    isWindowVisible: () => device.isVisible,
    isDeviceBusy: () => device.isBusy,
    markQuitting: () => { device.isQuitting = true },
    stayOpen: () => { device.isQuitting = false },
    onChange: ({ status, progress }) => seen.push(progress === null ? status : `${status} ${progress}`),
  })
  return { updates, device, packages, seen }
}

const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)

test('a newer version is found, fetched and installed once nobody looks', async () => {
  const { updates, device, packages, seen } = start()
  await pass(0.5)
  expect(packages.check).not.toHaveBeenCalled()
  await pass(1)
  expect(seen).toEqual(['checking', 'downloading 0', 'downloading 1', 'ready'])
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', progress: null, error: null })

  device.isVisible = false
  device.isBusy = true
  await pass(5)
  expect(packages.install).not.toHaveBeenCalled()
  device.isBusy = false
  await pass(0.5)
  expect([packages.install.mock.calls.length, device.isQuitting, updates.state.status]).toEqual([1, true, 'installing'])
  expect(takeRelaunchMark(relaunchFile(dataFolder))).toBe('tray')
  await pass(5)
  expect(packages.install).toHaveBeenCalledTimes(1)
})

test('a failure is told, tried again in half an hour, and leaves a fetched version ready', async () => {
  const { updates, packages } = start()
  packages.check.mockRejectedValueOnce(new Error('getaddrinfo ENOTFOUND x'))
  await pass(1)
  expect(updates.state).toMatchObject({ status: 'error', error: 'Нет связи с сервером обновлений' })
  await pass(29)
  expect(packages.check).toHaveBeenCalledTimes(1)
  await pass(1)
  expect(updates.state).toMatchObject({ status: 'ready', error: null })

  packages.check.mockRejectedValueOnce(new Error('500'))
  await updates.check()
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', error: '500' })
})

test('switched off, nothing happens by itself; switched on, it looks soon', async () => {
  writeFileSync(join(dataFolder, 'updates.json'), '{"auto":false}')
  const { updates, device, packages } = start()
  device.isVisible = false
  await pass(400)
  expect(packages.check).not.toHaveBeenCalled()
  await updates.check()
  await pass(10)
  expect(packages.install).not.toHaveBeenCalled()

  updates.setAuto(true)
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
  packages.install.mockImplementationOnce((onFailure) => onFailure(new Error('Request dismissed')))
  updates.installIdle()
  expect(updates.state).toMatchObject({ status: 'ready', error: 'Обновление не установлено: не введён пароль администратора' })
  expect([device.isQuitting, takeRelaunchMark(relaunchFile(dataFolder))]).toEqual([false, undefined])
  expect(() => updates.installIdle()).toThrow(asksLater)
  await pass(30)
  updates.installIdle()
  expect(packages.install).toHaveBeenCalledTimes(2)
})

test.each<[string, (bench: ReturnType<typeof start>) => void, string]>([
  ['the user stays', ({ updates }) => updates.stay(), 'Обновление не установлено: в окне ещё идёт работа'],
  ['the system refuses it later', ({ packages }) => packages.install.mock.lastCall![0](new Error('EACCES: permission denied')), 'AppImage'],
])('an install that does not happen, as %s, can be done again', async (_, hinder, reason) => {
  const bench = start()
  const { updates, device, packages } = bench
  await updates.check()
  updates.install('window')
  updates.install('window')
  expect(packages.install).toHaveBeenCalledTimes(1)
  hinder(bench)
  expect(device.isQuitting).toBe(false)
  expect(updates.state).toMatchObject({ status: 'ready', version: '2026.1121.0', error: expect.stringContaining(reason) })
  expect(takeRelaunchMark(relaunchFile(dataFolder))).toBe(undefined)
  updates.finish()
  updates.install('window')
  updates.finish()
  expect(packages.finish.mock.calls).toEqual([[false], [true]])
})

test('a quiet install that the page refuses waits before it tries again', async () => {
  const { updates, device, packages } = start()
  device.isVisible = false
  packages.install.mockImplementation(() => {
    expect(updates.isQuiet).toBe(true)
    updates.stay()
  })
  await pass(10)
  expect(packages.install.mock.calls.length).toBeGreaterThan(1)
  expect(packages.install.mock.calls.length).toBeLessThan(5)
})

test('a build without a feed says so', async () => {
  const { updates, packages } = start(null, false)
  await expect(updates.check()).rejects.toThrow('У этой сборки нет канала обновлений')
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

test.each([
  ['Cannot update while running on a read-only volume', null, 'Перенесите Vesk Ai в «Программы» — оттуда приложение сможет обновляться само'],
  ['EPERM: x', 'deb', 'EPERM: x'],
  ['net::ERR_FAILED', 'deb', 'Нет связи с сервером обновлений'],
  [`${'a'.repeat(400)}\nsecond line`, null, 'a'.repeat(300)],
] as const)('"%.20s" of %s is worded for the user', (message, kind, text) => {
  expect(describeUpdateError(new Error(message), kind)).toBe(text)
})
