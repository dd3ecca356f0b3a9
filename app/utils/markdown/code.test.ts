/*
 * Checks the names for fences and the removal of indents.
 */
import { expect, test } from 'vitest'
import { codeFileName, dedent, grammarOf } from './code'

test.each([
  ['vue', 'html', 'code.txt'],
  ['ts', 'js', 'code.ts'],
  ['typescript', 'typescript', 'code.ts'],
  [' py ', 'python', 'code.py'],
  ['constructor', 'constructor', 'code.txt'],
  [undefined, '', 'code.txt'],
])('%j is coloured as %j and saved as %j', (lang, grammar, file) => {
  // The `constructor` row guards the own-property lookup: a name inherited from `Object.prototype`
  // must not count as a known language.
  expect([grammarOf(lang), codeFileName(lang)]).toEqual([grammar, file])
})

test.each([
  ['    a\n      b\n  c', 'a\n  b\n  c'],
  ['a\n    b', 'a\n    b'],
])('dedents %j', (code, dedented) => {
  expect(dedent(code)).toBe(dedented)
})
