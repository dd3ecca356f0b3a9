// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useAttachmentUpload } from '~/composables/composer/useAttachmentUpload'
import { defaultComposerInput } from '~/utils/composer/input'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

/**
 * The id is also the file's name and address, which keeps the files apart.
 */
const stored = (id: number) => ({ id, name: `${id}.pdf`, mime_type: 'application/pdf', size: 1, url: `/${id}` })

test('files on their way hold their places, and one of the library goes in and out', async () => {
  resetNuxt({ apiUrl: 'https://api.example' })
  answerRequests({ 'POST /files': { data: stored(1) } })
  const input = reactive(defaultComposerInput(null))
  const { handleFiles, toggleUploaded, attachedIds } = mountComposable(() => useAttachmentUpload(() => input, () => ({ uploadAnyFiles: true, uploadImageFiles: false, uploadDocumentFiles: false }), () => 2))

  // Not awaited yet: the upload holds one of the two places while the library files are toggled.
  const uploaded = handleFiles([new File(['1'], '1.pdf')])
  toggleUploaded(stored(2))
  // One attached and one on its way make 2, which is the limit, so this file is turned away with
  // the first toast.
  toggleUploaded(stored(3))
  await uploaded
  // File 2 stands first, because file 1 joined only when its upload was done.
  expect([attachedIds.value, shownToasts().map(({ description }) => description)]).toEqual([[2, 1], ['panel.upload.limitReached', 'panel.upload.uploaded']])
  toggleUploaded(stored(2))
  expect(attachedIds.value).toEqual([1])
})
