import { expect, test } from 'vitest'
import { fileSize } from './file-size'

test.each([
  [1023, '1023 Б'], [1024, '1.00 КБ'], [1536, '1.50 КБ'], [1_048_576, '1.00 МБ'],
])('%i bytes are %s', (bytes, text) => {
  expect(fileSize(bytes)).toBe(text)
})
