/*
 * Checks that word order, case and ё don't matter, and that a blank query matches everything.
 */
import { expect, test } from 'vitest'
import { matchesAllTokens, searchTokens } from './search'

test.each([
  ['Ёлка', ['новогодняя елка'], true],
  ['  годн   ЁЛ ', ['Новогодняя', null, 'ёлка'], true],
  ['ель', ['ёлка'], false],
  ['   ', ['anything'], true],
])('%j in %j: %s', (query, fields, isFound) => {
  expect(matchesAllTokens(searchTokens(query), ...fields)).toBe(isFound)
})
