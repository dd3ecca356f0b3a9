/*
 * Checks how a file's name and MIME type decide its preview, how loose file records become
 * documents, and how a running app's address is recognised.
 */
import { expect, test } from 'vitest'
import { detectPreviewKind, detectTextFormat, findLiveAppUrl, isLiveAppUrl, liveAppDocument, TEXT_FORMATS, TEXT_MIME_FORMATS, toDocumentRef, toPreviewDocument } from './preview-document'

// A MIME type with a preview of its own beats the extension, so `notes.txt` sent as PDF is a PDF.
// A generic `text/plain` yields to `.pdf`. MIME types are looked up whole: with a charset
// `application/json` isn't found, and `a.json` is text by its extension.
test.each([
  ['notes.txt', 'application/pdf', 'pdf'], ['report.pdf', 'text/plain', 'pdf'], ['TABLE.XLSM', '', 'sheet'], ['data.bin', 'text/plain; charset=utf-8', 'text'],
  ['deck.ppt', '', null], ['letter.doc', '', null], ['a.json', 'application/json; charset=utf-8', 'text'], ['Makefile', '', null], ['', 'image/svg+xml', 'text'],
])('%s sent as %j previews as %s', (name, mime_type, kind) => {
  expect(detectPreviewKind({ name, mime_type })).toBe(kind)
})

test('the extension says more about a text than its type', () => {
  expect(detectTextFormat({ name: 'page.md', mime_type: 'text/html' })).toEqual({ language: 'markdown', render: 'markdown' })
  expect(detectTextFormat({ name: 'x', mime_type: 'application/json' })).toEqual({ language: 'json', render: null })
  // A key listed twice would collapse in the map and lower its size.
  expect([TEXT_FORMATS.size, TEXT_MIME_FORMATS.size]).toEqual([81, 21])
})

test('an empty id is no id, and a file without a preview can still be fetched', () => {
  expect(toPreviewDocument({ id: '', url: '/a', name: 'a.txt' })).toEqual({ url: '/a', name: 'a.txt', mime_type: '' })
  expect(toPreviewDocument({ url: '/a', name: 'a.bin' })).toBeNull()
  expect(toDocumentRef({ id: 5, url: '/a', name: 'a.bin' })).toEqual({ id: '5', url: '/a', name: 'a.bin', mime_type: '' })
})

test('a running app is known by its host', () => {
  const host = `${'0a'.repeat(16)}.preview.example.com`
  expect(findLiveAppUrl(`open [it](https://${host}/a?b=1) now`)).toBe(`https://${host}/a?b=1`)
  expect(findLiveAppUrl('nothing')).toBeNull()
  // Refused in turn: no HTTPS, 33 hex digits, a label before `preview`, and text that doesn't
  // parse.
  expect([`http://${host}`, `https://0${host}`, `https://${'0a'.repeat(16)}.x.preview.example.com`, 'x'].map(isLiveAppUrl)).toEqual([false, false, false, false])
  expect(liveAppDocument('https://x', 5173).name).toBe('Приложение · порт 5173')
  expect(liveAppDocument('https://x', 0)).not.toHaveProperty('port')
})
