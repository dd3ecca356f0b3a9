/*
 * Checks that search patterns, from plain alternatives to broken ones, come out as the words that
 * a title shows.
 */
import { expect, test } from 'vitest'
import { readableQuery } from './readable-query'

test.each([
  ['договор|контракт', 'договор» или «контракт'],
  ['(счёт|акт)\\s+№\\d+', '… №…'],
  ['аренд[аы]', 'аренда'],
  ['ИНН\\s+\\d{10,12}', 'ИНН …'],
  ['(?i)договор(?:ы)?|', 'договоры'],
  ['((а|б)в|г)+ руб\\.', '… руб.'],
  ['\\(да\\|нет\\)|[|]', '(да|нет)» или «|'],
  ['незакрыт(ая|[а', 'незакрыт…'],
  ['*.pdf', '*…pdf'],
  ['^\\b.*$', '…'],
])('the pattern %s reads as «%s»', (pattern, words) => {
  expect(readableQuery(pattern)).toBe(words)
})

// Nothing here closes: each `[` stays as a character and each `(` opens one more group.
test('a pattern of any length and depth is read in one pass', () => {
  expect(readableQuery('[('.repeat(100_000))).toBe('['.repeat(100_000))
})
