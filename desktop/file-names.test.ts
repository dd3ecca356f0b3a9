/*
 * Checks that odd names become one plain file name and that only short extensions give a filter.
 */
import { expect, test } from 'vitest'
import { cleanFileName, extensionFilter } from './file-names.ts'

// Separators go before leading dots: ../../etc turns into .._.._etc, then _.._etc.
test.each([
  ['../../etc/passwd', '_.._etc_passwd'],
  ['...', 'file'],
  [' отчёт.pdf ', 'отчёт.pdf'],
  ['a\\b:c\nd\u007f', 'a_b_c_d_'],
  ['я'.repeat(300), 'я'.repeat(200)],
  [undefined, 'file'],
])('%j is saved as %j', (name, clean) => {
  expect(cleanFileName(name)).toBe(clean)
})

// With eight letters markdown just fits; downloads has nine.
test.each([
  ['notes.markdown', 'markdown'],
  ['a.tar.gz', 'gz'],
  ['setup.downloads', undefined],
  ['README', undefined],
  ['dot.', undefined],
])('%s offers the filter %s', (name, extension) => {
  expect(extensionFilter(name)).toEqual(extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : [])
})
