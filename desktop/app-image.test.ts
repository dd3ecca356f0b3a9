/*
 * Checks that the AppImage's path is reported only for a program that runs from inside the folder
 * named by APPDIR.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ownAppImage } from './app-image.ts'
import { testFolder } from './bridge/folder.fixture.ts'

test('an AppImage is told from a program that another AppImage started', async () => {
  const APPDIR = await testFolder()
  const APPIMAGE = '/home/u/Some.AppImage'
  // APPDIR is resolved to its real path before the comparison, so the test folder's path must hold
  // no symbolic links.
  expect(ownAppImage({ APPIMAGE, APPDIR }, join(APPDIR, 'vesk'))).toBe(APPIMAGE)
  expect(ownAppImage({ APPIMAGE, APPDIR }, '/opt/vesk/vesk')).toBe(undefined)
  // Resolving a folder that doesn't exist throws, which counts as no AppImage.
  expect(ownAppImage({ APPIMAGE, APPDIR: join(APPDIR, 'gone') }, '/opt/vesk/vesk')).toBe(undefined)
  expect(ownAppImage({}, '/opt/vesk/vesk')).toBe(undefined)
})
