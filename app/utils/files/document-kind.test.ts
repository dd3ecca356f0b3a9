/*
 * Checks kind and badge together: a PDF type outranks the name, `odt` shares the badge of `docx`,
 * and `backup` is too long to be a badge.
 */
import { expect, test } from 'vitest'
import { documentBadge, documentKind } from './document-kind'

test.each([
  ['report.bin', 'application/pdf', 'pdf', 'PDF'],
  ['Letter.ODT', '', 'docx', 'DOC'],
  ['table.csv', 'text/csv', 'csv', 'CSV'],
  ['main.py', 'text/x-python', 'code', 'PY'],
  ['notes', 'text/plain', 'txt', 'TXT'],
  ['archive.tar.gz', '', 'other', 'GZ'],
  ['data.backup', '', 'other', 'FILE'],
])('%s sent as %j is %s with the badge %s', (name, mime, kind, badge) => {
  expect([documentKind(name, mime), documentBadge(name, documentKind(name, mime))]).toEqual([kind, badge])
})
