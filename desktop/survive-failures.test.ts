/*
 * Runs surviveFailures() in a Node process of its own, to show that it outlives writes to an error
 * output without a reader.
 */
import { spawn } from 'node:child_process'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'

test('an app whose log nobody can read any more goes on', async () => {
  const app = spawn(process.execPath, ['--input-type=module', '--eval', `
    import { surviveFailures } from '${new URL('survive-failures.ts', import.meta.url).href}'
    surviveFailures()
    for (let line = 1; line <= 5; line++) setTimeout(() => console.error('line'), 20 * line)
    setTimeout(() => console.log('still there'), 200)
  `])
  onTestFinished(() => { app.kill('SIGKILL') })
  // Makes the child's five later writes fail; only a live process prints at 200 ms.
  app.stderr.destroy()
  expect(await text(app.stdout)).toBe('still there\n')
}, 10_000)
