/*
 * Checks which paths count as landing pages; a bare folder such as /templates/ does not.
 */
import { expect, test } from 'vitest'
import { isLandingPath } from './route-sets'

test.each([
  ['/', true], ['/how/', true], ['/assistants/', true], ['/templates/', false], ['/templates/cat', true],
  ['/assistant/lawyer', true], ['/assistant/external/5', false], ['/tasks', false],
])('%s is a landing path: %s', (path, expected) => {
  expect(isLandingPath(path)).toBe(expected)
})
