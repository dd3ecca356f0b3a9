/*
 * Checks that names are dropped by pattern in either case, undefined values are skipped and fixed
 * values replace given ones.
 */
import { expect, test } from 'vitest'
import { sanitizeEnv } from './env.ts'

test('secrets and the host\'s own switches stay out of a child\'s environment', () => {
  // `GIT_AUTHOR_NAME` goes too, since `AUTH` matches anywhere in a name.
  const source = {
    HOME: '/home/a', PATH: '/bin', TERM: 'xterm',
    GIT_AUTHOR_NAME: 'a', SSH_AUTH_SOCK: 'a', 'my-api-key': 'a', vesk_dev: 'a', ELECTRON_RUN_AS_NODE: '1', NODE_OPTIONS: 'a', none: undefined,
  }
  expect(sanitizeEnv(source)).toEqual({ HOME: '/home/a', PATH: '/bin', CI: '1', GIT_TERMINAL_PROMPT: '0', TERM: 'dumb' })
})
