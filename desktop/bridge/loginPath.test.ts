/*
 * Runs `loadLoginPath` against a script that stands in for the user's shell.
 */
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { putScript, testFolder } from './folder.fixture.ts'
import { loadLoginPath } from './loginPath.ts'

afterEach(() => vi.unstubAllEnvs())

test('the login shell adds its directories in front, whatever its profile prints', async () => {
  const root = await testFolder()
  const shell = join(root, 'shell')
  // `$2` is the command that follows `-ilc`. The relative `bin` and `.` must be dropped, and
  // `/usr/bin` kept once.
  await putScript(shell, '#!/bin/sh\necho hello\nPATH=/opt/own:bin:.:/usr/bin\nshift 0\neval "$2"\necho bye\n')
  vi.stubEnv('SHELL', shell)
  vi.stubEnv('PATH', '/usr/bin:/bin')
  await loadLoginPath()
  expect(process.env.PATH).toBe('/opt/own:/usr/bin:/bin')
})
