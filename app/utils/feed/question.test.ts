/*
 * Builds messages from plain parts and checks what the message box gets back from them: joined
 * text, a recording with a made-up wave, and attachments as placeholders. `describe` sends each
 * set of parts through `makeUserMessage` and then `describeUserMessage`.
 */
import { expect, test } from 'vitest'
import type { MessagePart } from '~/utils/chat/records'
import { isRemoteFilePlaceholder } from '~/utils/files/remote-file'
import { describeUserMessage, makeUserMessage } from './question'

const voice = (transcript: string, transcribing = false): MessagePart => ({ type: 'voice', voice: { id: 7, url: '/v', name: '', mime_type: '', duration: 3, transcript, transcribing } })
const describe = (...parts: MessagePart[]) => describeUserMessage(makeUserMessage(parts))

test('what was said is the text, unless something was written before it', () => {
  const written: MessagePart = { type: 'text', text: 'Письмо' }
  // A transcript counts only while the text is still empty, so `Речь` leads in the first case and
  // is dropped in the second.
  expect([describe(voice('Речь'), written).text, describe(written, voice('Речь'), written).text]).toEqual(['Речь\n\nПисьмо', 'Письмо\n\nПисьмо'])
  expect(describe(voice('', true))).toMatchObject({ text: '', transcribing: true, voice: { url: '/v', duration: 3 } })
})

test('a recording always has the same wave', () => {
  const { levels } = describe(voice('')).voice!
  // Id 7 seeds the wave: 7 * 9301 + 49297 = 114404, which gives a first level of about 0.544.
  expect([levels.length, levels[0], levels]).toEqual([48, 0.25 + 0.6 * ((7 * 9301 + 49_297) % 233_280) / 233_280, describe(voice('')).voice!.levels])
})

test('attachments are files of the service', () => {
  const { files } = describe(
    { type: 'image', image: { id: 1, name: 'a', type: '', url: '/a', preview_url: '/small' } },
    { type: 'document', document: { id: 2, name: 'b.pdf', size: 5, mime_type: 'application/pdf', url: '/b' } },
    { type: 'document', document: { id: 3, name: 'lost', size: 5, mime_type: '', url: '' } },
  )
  // The image has no type and becomes `image/png`; the document with an empty `url` yields no
  // file, so two rows remain.
  expect(files.filter(isRemoteFilePlaceholder).map(({ type, size, fileId, previewUrl }) => [type, size, fileId, previewUrl])).toEqual([['image/png', 0, 1, '/small'], ['application/pdf', 5, 2, undefined]])
})
