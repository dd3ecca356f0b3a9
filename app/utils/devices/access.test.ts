/*
 * Checks which folder modes are offered under a cap, and how unknown policies are treated.
 */
import { expect, test } from 'vitest'
import { folderAccessMode, folderAccessModes, folderPolicyRank } from './access'

test.each([
  ['code', null, 'read edit auto bypass'],
  ['code', 'full', 'read edit auto bypass'],
  ['documents', 'edit', 'read edit'],
  [undefined, 'read', 'read'],
  [undefined, undefined, 'read edit full bypass'],
])('an assistant for %s with at most %s offers %s', (mode, most, offered) => {
  expect(folderAccessModes(mode, most).map(({ value }) => value).join(' ')).toBe(offered)
})

test('a policy that this version does not know may only read', () => {
  expect(['admin', undefined, 'auto'].map((value) => folderAccessMode(value).value)).toEqual(['read', 'read', 'auto'])
  // 'bypass' ranks no higher than 'full', and 'act' is a browser policy, so it has no rank here.
  expect(['bypass', 'act'].map(folderPolicyRank)).toEqual([2, undefined])
})
