/*
 * Checks the lists of accepted upload types and what is derived from them: texts for refusals,
 * chooser filters, the verdict on a file and its badge.
 */
import { expect, test } from 'vitest'
import { acceptedMimeList, acceptedTypes, describeAcceptedTypes, fileAccept, fileTypeLabel, isAcceptedFile, type UploadKind } from './accepted-types'

// M4A, MKV and WEBM each stand for two types, yet are named once; the types of texts collapse into
// the closing phrase.
test('a refusal names what is accepted, each once', () => {
  const documents = 'JS, XML, YAML, SVG, XLS, PDF, DOC, PPT, DOCX, XLSX, PPTX, MP3, WAV, OGG, M4A, MP4, MKV, WEBM, текст и исходный код'
  expect(describeAcceptedTypes(acceptedTypes('image'))).toBe('PNG, JPG, WEBP, GIF')
  expect(describeAcceptedTypes(acceptedTypes('document'))).toBe(documents)
  expect(describeAcceptedTypes(acceptedTypes())).toBe(`любые, PNG, JPG, WEBP, GIF, ${documents}`)
  expect(describeAcceptedTypes(acceptedTypes(), (key) => key)).toMatch(/^panel.upload.anyType, PNG.*WEBM, panel.upload.textAndCode$/)
})

test('a chooser filters by types and extensions, for any file not at all', () => {
  expect(fileAccept(acceptedTypes('image'))).toBe('image/png,image/jpeg,image/webp,image/gif')
  const filter = fileAccept(acceptedTypes('document')).split(',')
  // 80 MIME types come first, then 80 extensions: index 79 is the last type and 80 the first
  // extension.
  expect([filter.length, filter[0], filter[79], filter[80], filter.at(-1)]).toEqual([160, 'text/plain', 'audio/webm', '.txt', '.mk'])
  expect([fileAccept(acceptedTypes()), acceptedMimeList(acceptedTypes())]).toEqual(['', []])
})

// An empty type leaves the extension to decide, and neither `Dockerfile` nor `.py` has one.
test.each<[string, string, UploadKind, boolean]>([
  ['notes.MD', '', 'document', true], ['notes.MD', '', 'image', false], ['Dockerfile', '', 'document', false],
  ['build.dockerfile', '', 'document', true], ['.py', '', 'document', false], ['a.exe', '', 'document', false], ['a.exe', '', 'any', true], ['photo', 'image/png', 'image', true],
])('%s of type %j among %s: %s', (name, type, kind, isAccepted) => {
  expect(isAcceptedFile({ name, type }, acceptedTypes(kind))).toBe(isAccepted)
})

test.each([
  ['a.txt', 'text/x-python', 'PY'], ['x.conf', 'text/x-ini', 'INI'], ['a.tar.gz', 'application/gzip', 'GZ'], ['data.backup', '', 'FILE'], ['', '*/*', 'FILE'],
])('%s of type %s has the badge %s', (name, mime_type, label) => {
  expect(fileTypeLabel({ name, mime_type }, acceptedTypes())).toBe(label)
})
