// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { localDocument, localFileKey } from '~/composables/panel/localDocument'
import { filePreviewUrl, remoteFilePlaceholder } from '~/utils/files/remote-file'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

// The state is made anew for each test, with an address for the service's requests.
beforeEach(() => { resetNuxt({ apiUrl: 'https://api.example' }) })

test('a file of the service stands beside local ones, and its text is fetched once it opens', async () => {
  const record = { name: 'план.md', size: 2048, url: 'https://files.example/plan', fileId: 7 }
  const file = remoteFilePlaceholder(record)
  // Size and address come from the record alone; there is no key until the file has been opened.
  expect([file.size, filePreviewUrl(file), localFileKey(file)]).toEqual([2048, record.url, undefined])
  // Another name for the same file still gives the same object, so what is remembered for it is
  // found again.
  expect(remoteFilePlaceholder({ ...record, name: 'другое имя.md' })).toBe(file)

  answerRequests({ 'GET /file/7': new TextEncoder().encode('# План').buffer })
  const document = await localDocument(file)
  // The size stays the record's 2048, although the answer holds only ten bytes.
  expect(document).toMatchObject({ name: 'план.md', doc: 'md', size: 2048, content: '# План' })
  // Opening it again keeps the key.
  expect((await localDocument(file)).key).toBe(localFileKey(file))
})

test('a local PDF shows from one address of its own', async () => {
  const file = new File(['%PDF'], 'a.pdf')
  const { url, content } = await localDocument(file)
  // Asking for the preview address again gives the same one, and a PDF brings no text.
  expect([url, content]).toEqual([filePreviewUrl(file), undefined])
})
