// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { downloadOrOpenDocument, fetchDocumentBytes } from '~/composables/files/documentBytes'
import { setDownloadHandler } from '~/utils/files/download-blob'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

/**
 * It has no id, so there is no second address to try, and its empty name makes the saved file fall
 * back to `document`.
 */
const document = { url: 'https://files.example/a', name: '', mime_type: 'text/plain' }

beforeEach(() => { resetNuxt({ apiUrl: 'https://api.example' }) })

test('a stored file has a second address, unless the wait was given up or the chat service has it', async () => {
  const asked = answerRequests({ 'GET /file/5': 'bytes' })
  expect(await fetchDocumentBytes({ ...document, id: '5' })).toBe('bytes')
  // The signal is already aborted, so the failure is passed on before `/file/5` is tried, although
  // the id is there.
  await expect(fetchDocumentBytes({ ...document, id: '5' }, AbortSignal.abort())).rejects.toThrow()
  await expect(fetchDocumentBytes({ ...document, id: '5', auth: 'chat' })).rejects.toThrow()
  await expect(fetchDocumentBytes(document)).rejects.toThrow()
  // Of the four calls only the first got as far as the stored copy.
  expect(asked.filter((request) => request === 'GET /file/5')).toHaveLength(1)
})

test('what can be fetched is saved, the rest opens in a window of its own', async () => {
  const saved: string[] = []
  setDownloadHandler((blob, name) => { saved.push(`${name} ${blob.type} ${blob.size}`) })
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  answerRequests({ 'GET https://files.example/a': 'abc' })
  await downloadOrOpenDocument(document)
  // `abc` is three bytes long, hence the 3, and no window was opened.
  expect([saved, open.mock.calls]).toEqual([['document text/plain 3'], []])
  // Now the address fails too, and without an id the window is the last resort.
  answerRequests({})
  await downloadOrOpenDocument(document)
  expect(open).toHaveBeenCalledWith(document.url, '_blank', 'noopener')
})
