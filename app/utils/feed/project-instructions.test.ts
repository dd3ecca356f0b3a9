/*
 * Runs one event text through the parser and then builds the hint from its results. The text mixes
 * a truncated file with missing imports, a file of another scope and an empty file.
 */
import { expect, test } from 'vitest'
import { instructionsHint, parseProjectInstructions } from './project-instructions'

/**
 * The doubled backslash in this template yields a single one: an escaped closing tag that must not
 * end the file.
 */
const text = `<chat_event>
<project_instructions scope="root" path="AGENTS.md" imported_from="README.md">
Rule <\\/project_instructions> one

[imports not loaded: @docs/a.md (no such file), @b.md (for another reason). Do not look for them yourself.]
[truncated: the file is 90000 bytes long]
</project_instructions>
<project_instructions scope="folder" path="skipped.md">
no
</project_instructions>
<project_instructions scope="root" path="empty.md">
</project_instructions>
</chat_event>`

test('rules files come with what was left out of them', () => {
  // The folder-scoped file is missing here because only root scope is read.
  expect(parseProjectInstructions(text)).toEqual([
    {
      path: 'AGENTS.md', importedFrom: 'README.md', truncated: true, content: 'Rule </project_instructions> one',
      unresolved: [{ path: 'docs/a.md', reason: 'not_found' }, { path: 'b.md', reason: null }],
    },
    { path: 'empty.md', content: '', truncated: false, unresolved: [] },
  ])
})

test('the hint names the importer, the part that was read and the missing imports', () => {
  const [rules, whole] = parseProjectInstructions(text)
  // The unescaped content is 32 ASCII characters, hence 32 bytes. An import with an unknown reason
  // shows its path alone.
  expect(instructionsHint(rules!)).toBe('Подтянут импортом из README.md. Прочитан не целиком: модель видит только начало (32 Б, 1 строк). Не подтянулись импорты: @docs/a.md — файла нет; @b.md')
  expect(instructionsHint(whole!)).toBeUndefined()
})
