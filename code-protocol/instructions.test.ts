import { expect, test } from 'vitest'
import { instructionImports, isExplicitInstructionImport } from './instructions.ts'

test.each([
  ['Смотри @docs/style.md.', ['docs/style.md']],
  ['(@a.md), «@b.md» и снова @a.md', ['a.md', 'b.md']],
  ['почта me@example.com, @@scope, @/, @https://example.com', []],
  ['`@a.md` ``@b`c.md`` но @d.md', ['d.md']],
  ['`a`` @a.md` @b.md', ['b.md']],
  ['```ts\n@a.md\n```\n@b.md', ['b.md']],
  ['````\n```\n@a.md\n````\r\n@b.md', ['b.md']],
  ['~~~\n```\n~~~ не конец\n@a.md', []],
])('%j imports %j', (text, imports) => {
  expect(instructionImports(text)).toEqual(imports)
})

test.each([
  ['./notes', true], ['~/notes', true], ['/notes', true], ['docs/notes.md', true], ['docs.d/notes', false],
  ['vue/core', false], ['Injectable', false],
])('%s is clearly a file: %s', (path, explicit) => {
  expect(isExplicitInstructionImport(path)).toBe(explicit)
})
