/*
 * Runs `DeviceStore` against a new temporary folder for each test, with hex text in place of a
 * system key store. The tests share `home` and `store`, which are set anew before each one; the
 * folder is deleted after it. A failing key store is made by overriding one half of `seal` in a
 * second store over the same directory, and damaged files are written straight to the store's
 * paths.
 */
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DeviceStore, writePrivate, type Seal } from './store.ts'

/**
 * Hex can be turned back, so the token's round trip shows, while its clear text does not occur in
 * the file.
 */
const seal: Seal = {
  encrypt: async (text) => Buffer.from(text).toString('hex'),
  decrypt: async (sealed) => Buffer.from(sealed, 'hex').toString(),
}
const credentials = { deviceId: '7', deviceToken: 'secret token', deviceName: 'Ноутбук', bridgeUrl: 'wss://b', backUrl: 'https://b', createdAt: '2026-12-31T00:00:00.000Z' }

let home: string
let store: DeviceStore
beforeEach(async () => {
  // The temporary directory may itself be reached through a link; without its real path the roots
  // that `addRoot` resolves would not equal the ones built here.
  home = await realpath(await mkdtemp(join(tmpdir(), 'vesk-store-')))
  store = new DeviceStore(join(home, 'data'), seal)
})
afterEach(() => rm(home, { recursive: true }))

test('credentials come back, and their file is private and has no readable token', async () => {
  await store.saveCredentials(credentials)
  expect(await store.loadCredentials()).toEqual(credentials)
  const text = await readFile(store.deviceFile, 'utf8')
  expect(text).not.toContain('secret token')
  expect(Object.keys(JSON.parse(text))).toEqual(['deviceId', 'deviceName', 'bridgeUrl', 'backUrl', 'createdAt', 'sealedToken'])
  expect((await stat(store.deviceFile)).mode & 0o777).toBe(0o600)
  expect((await stat(join(home, 'data'))).mode & 0o777).toBe(0o700)
  expect(await readdir(join(home, 'data'))).toEqual(['device.json'])
})

test('without a key store nothing is written', async () => {
  const locked = new DeviceStore(join(home, 'data'), { ...seal, encrypt: async () => { throw new Error('Связка ключей недоступна') } })
  await store.saveCredentials(credentials)
  // Sealing comes before the write, so its failure leaves the file of device 7 untouched.
  await expect(locked.saveCredentials({ ...credentials, deviceId: '8' })).rejects.toThrow('Связка ключей недоступна')
  expect(await store.loadCredentials()).toMatchObject({ deviceId: '7' })
})

test('a device whose file or token can not be read is not linked', async () => {
  expect(await store.loadCredentials()).toBeNull()
  // An empty `bridgeUrl` counts as a missing one.
  await writePrivate(store.deviceFile, { deviceId: '7', sealedToken: 'ab', bridgeUrl: '' })
  expect(await store.loadCredentials()).toBeNull()
  // `ab` is valid hex and unseals; the fields that are absent come back as empty strings.
  await writePrivate(store.deviceFile, { deviceId: '7', sealedToken: 'ab', bridgeUrl: 'wss://b' })
  expect(await store.loadCredentials()).toMatchObject({ deviceName: '', backUrl: '', createdAt: '' })
  const locked = new DeviceStore(join(home, 'data'), { ...seal, decrypt: async () => { throw new Error('locked') } })
  expect(await locked.loadCredentials()).toBeNull()
})

test('a folder and a link to it are one entry, and folders that are added at once all stay', async () => {
  const [one, two, link] = [join(home, 'one'), join(home, 'two'), join(home, 'link')] as const
  await Promise.all([mkdir(one), mkdir(two)])
  await symlink(one, link)
  expect(await Promise.all([store.addRoot(one), store.addRoot(link), store.addRoot(two)])).toEqual([one, one, two])
  // Each `addRoot` looks up the real path before it joins the queue, so the order in the file is
  // not fixed.
  expect((await store.loadRoots()).toSorted()).toEqual([one, two])
  // Removal compares text and resolves nothing: with a trailing slash no entry matches.
  expect(await store.removeRoot(`${one}/`)).toBe(false)
  expect(await store.removeRoot(one)).toBe(true)
  expect(await store.loadRoots()).toEqual([two])
  await store.clearCredentials()
  expect(await store.loadRoots()).toEqual([two])
})

test('a path that is no folder is refused, and a damaged list is read as far as it goes', async () => {
  const file = join(home, 'file')
  await writeFile(file, '')
  await expect(store.addRoot(file)).rejects.toThrow(`Папка не найдена: ${file}`)
  await writePrivate(store.workspacesFile, { roots: ['/a', 1, '', '   ', '/b'] })
  expect(await store.loadRoots()).toEqual(['/a', '/b'])
  // Broken JSON reads as no list at all.
  await writeFile(store.workspacesFile, '{')
  expect(await store.loadRoots()).toEqual([])
})
