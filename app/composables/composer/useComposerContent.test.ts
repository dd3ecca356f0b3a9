// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { useComposerContent } from '~/composables/composer/useComposerContent'
import type { Assistant } from '~/utils/assistants/records'
import { remoteFilePlaceholder } from '~/utils/files/remote-file'
import { mountComposable } from '~~/tests/nuxt/mount'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

const abilities = { image_recognition: true, read_documents: true }
const voice = { blob: new Blob(['голос'], { type: 'audio/webm' }), url: 'blob:1', duration: 2.5, levels: [] }
const photo = (name: string) => new File([name], name, { type: 'image/png' })

/** Stores what comes in, but for the names in `lost`. */
function answerUploads(lost: string[] = []) {
  // Filled by reference as files come in, so a caller can read the order of arrival after the
  // message is done.
  const arrived: string[] = []
  answerRequests({ 'POST /files': ({ body }: AskedRequest) => {
    const file = (body as FormData).get('file') as File
    // Matched by the beginning of the name, because a recording is named after the time: `voice`
    // also catches `voice-1700.webm`.
    if (lost.some((name) => file.name.startsWith(name))) throw Object.assign(new Error('413'), { statusCode: 413 })
    arrived.push(file.name)
    // Ids count the arrivals from 1, separately for each call of `answerUploads`.
    return { data: { id: String(arrived.length), name: file.name, mime_type: file.type, size: file.size, url: `/${file.name}` } }
  } })
  return arrived
}

function openBox() {
  // `max_files: null` makes the composable fall back to `DEFAULT_MAX_FILES`.
  useCurrentAssistant().data.value = { max_files: null, options: abilities, chat_models: [{ id: 1, label: '', features: abilities }] } as unknown as Assistant
  return mountComposable(() => useComposerContent(() => null))
}

beforeEach(() => {
  // `attempt` logs each failed upload, and some of these tests fail on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})

test('text, stored files, new files and voice become one message', async () => {
  const arrived = answerUploads()
  const stored = remoteFilePlaceholder({ name: 'План.pdf', mime: 'application/pdf', size: 9, url: '/plan', previewUrl: '/plan.png', fileId: 7 })
  // The stored file has a `fileId`, so it keeps its id 7 and isn't sent; the photo and the voice
  // become 1 and 2. It also comes before the photo, though it was handed over after it: text,
  // stored, uploaded, voice is the fixed order.
  const parts = await openBox().contentOf({ text: ' Сравни ', files: [photo('a.png'), stored], voice })
  expect(parts).toEqual([
    { type: 'text', text: ' Сравни ' },
    { type: 'document', document: { id: 7, name: 'План.pdf', size: 9, mime_type: 'application/pdf', url: '/plan' } },
    { type: 'image', image: { id: 1, name: 'a.png', type: 'png', url: '/a.png' } },
    { type: 'voice', voice: { id: 2, name: arrived[1], mime_type: 'audio/webm', url: `/${arrived[1]}`, duration: 2.5 } },
  ])
})

test('of five files the four that fit go, and the user hears of it', async () => {
  const arrived = answerUploads()
  const parts = await openBox().contentOf({ text: '', files: ['1', '2', '3', '4', '5'].map(photo) })
  expect([arrived, parts?.length, shownToasts().map(({ description }) => description)]).toEqual([['1', '2', '3', '4'], 4, ['panel.upload.trimmed']])
})

test('what did not arrive holds the whole message back, and another try sends only what is missing', async () => {
  const { contentOf, uploading } = openBox()
  const payload = { text: 'Сравни', files: [photo('a.png'), photo('b.png')], voice }
  answerUploads(['b.png'])
  const failing = contentOf(payload)
  // Read before anything is awaited: `contentOf` runs up to the requests at once, so the count has
  // risen already.
  expect(uploading.value).toBe(true)
  expect([await failing, uploading.value]).toEqual([null, false])

  // The same `File` objects have to be handed over again, as uploads are remembered by object and
  // not by name. `a.png` is taken from the first try, `b.png` is sent, and now the voice alone
  // holds the message back.
  const arrived = answerUploads(['voice'])
  expect([await contentOf(payload), arrived]).toEqual([null, ['b.png']])
  expect(shownToasts().map(({ title, description }) => [title, description])).toEqual([
    ['panel.upload.error', 'panel.upload.failed'], ['composer.voice.uploadFailed', expect.stringContaining('слишком большое')],
  ])
  answerUploads()
  // One text, two images and one voice.
  expect(await contentOf(payload)).toHaveLength(4)
})

test('a message of which nothing is left is not sent', async () => {
  answerUploads()
  const { contentOf } = openBox()
  // Set after `openBox`, which puts an assistant in place itself. Without one the photo isn't
  // admitted, which makes the one toast, and the blank text adds no part.
  useCurrentAssistant().data.value = null
  expect([await contentOf({ text: ' ', files: [photo('a.png')] }), shownToasts().length]).toEqual([null, 1])
})
