/*
 * Checks both size texts on either side of the unit limits, where 1048575 bytes still count as
 * kilobytes.
 */
import { expect, test } from 'vitest'
import { fileSize, fileSizeText } from './file-size'

test.each([
  [1023, '1023 Б', '1023 Б'], [1024, '1 КБ', '1.00 КБ'], [1536, '2 КБ', '1.50 КБ'],
  [1_048_575, '1024 КБ', '1024.00 КБ'], [1_048_576, '1,0 МБ', '1.00 МБ'],
])('%i bytes are %s, with decimals %s', (bytes, text, precise) => {
  expect([fileSizeText(bytes), fileSize(bytes)]).toEqual([text, precise])
})
