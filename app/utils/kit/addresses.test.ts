/*
 * Checks which addresses leave the app and what name a download gets.
 */
import { expect, test } from 'vitest'
import { fileNameOf, isOutsideAddress } from './addresses'

test.each([
  ['https://example.com/', true],
  ['mailto:someone@example.com', true],
  ['tel:+70000000000', true],
  ['/chat/5', false],
  ['app://vesk/chat/5', false],
  ['javascript:alert(1)', false],
  ['file:///etc/passwd', false],
  ['https://', false],
])('%s is outside: %s', (address, outside) => {
  expect(isOutsideAddress(address, 'app://vesk/')).toBe(outside)
})

// A lone `%` makes decoding throw, so the raw name stays; a path ending in a slash has no name and
// gives `file`.
test.each([
  ['https://files.example/a/%D0%BE%D1%82%D1%87%D1%91%D1%82.pdf?x=1', 'отчёт.pdf'],
  ['https://files.example/100%.pdf', '100%.pdf'],
  ['https://files.example/', 'file'],
])('%s is saved as %s', (address, name) => {
  expect(fileNameOf(address)).toBe(name)
})
