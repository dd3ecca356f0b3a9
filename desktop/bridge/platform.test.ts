/*
 * Checks that an empty `PRETTY_NAME` gives way to `NAME`, and that an absent version or file gives
 * null, not an error.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from './folder.fixture.ts'
import { linuxRelease } from './platform.ts'

test('the name and version of a Linux system', async () => {
  const root = await testFolder({ release: 'PRETTY_NAME=""\nNAME="Fedora Linux"\nID=fedora\n' })
  expect(await linuxRelease(join(root, 'release'))).toEqual({ name: 'Fedora Linux', version: null })
  expect(await linuxRelease(join(root, 'missing'))).toEqual({ name: null, version: null })
})
