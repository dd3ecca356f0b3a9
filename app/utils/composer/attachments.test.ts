/*
 * Checks which files of a batch are admitted and which notices come with them, then how the
 * abilities of assistant and model combine into an upload kind.
 */
import { expect, test } from 'vitest'
import { acceptedUploadTypes, admitFiles, attachmentFlags, uploadKind } from '~/utils/composer/attachments'

/**
 * Gives the last part of the key and then the values in the order they were passed, so "trimmed 4
 * 2 3" reads as max 4, slots 2, total 3.
 */
const translate = (key: string, named: Record<string, unknown> = {}) => [key.split('.').at(-1), ...Object.values(named)].join(' ')
/**
 * The size of a File is read-only and follows its content; an own property shadows it, so a file
 * can claim over 1 GB without holding it.
 */
const file = (name: string, type = 'image/png', size = 1) => Object.defineProperty(new File([], name, { type }), 'size', { value: size })
const photos = (count: number) => Array.from({ length: count }, (_, index) => file(`${index}.png`))
const huge = file('film.png', 'image/png', 2 ** 30 + 1)
const reads = (kind: 'any' | 'image' | 'none') => acceptedUploadTypes({ uploadAnyFiles: kind === 'any', uploadImageFiles: kind === 'image', uploadDocumentFiles: false })

// Columns: name, files, what the model reads, places taken, number admitted, notices. One
// unsupported file refuses the whole batch, while a huge one is only left out.
test.each([
  ['five of five, four fit', photos(5), 'any', 0, 4, ['warning trimmed 4 4 5']],
  ['some places are taken', photos(3), 'any', 2, 2, ['warning trimmed 4 2 3']],
  ['all places are taken', photos(1), 'any', 4, 0, ['warning limitReached 4']],
  ['more than all places are taken', photos(1), 'any', 6, 0, ['warning limitReached 4']],
  ['the model reads nothing', photos(1), 'none', 0, 0, ['warning notAllowed']],
  ['one of a kind that it does not read', [...photos(1), file('a.zip', 'application/zip')], 'image', 0, 0, ['warning unsupported a.zip PNG, JPG, WEBP, GIF']],
  ['a huge one stays out', [huge, ...photos(1)], 'any', 0, 1, ['warning oversizedSkipped film.png']],
  ['nothing but huge ones', [huge], 'any', 0, 0, ['warning oversizedSkipped film.png', 'error allOversized']],
  ['no files', [], 'none', 0, 0, []],
] as const)('%s', (_, files, kind, taken, admitted, told) => {
  const result = admitFiles([...files], { accepted: reads(kind), limit: 4, taken }, translate)
  expect([result.admitted.length, result.notices.map((notice) => `${notice.kind} ${notice.text}`)]).toEqual([admitted, told])
})

test('both the assistant and its model have to read a file', () => {
  const model = (id: number, features: Record<string, boolean>) => ({ id, label: '', features })
  const assistant = {
    options: { image_recognition: true, read_documents: true },
    chat_models: [model(1, { image_recognition: true, read_documents: true }), model(2, { image_recognition: true }), model(3, { read_documents: true }), model(4, {})],
  }
  const kindOf = (modelId: number, options = assistant.options) => uploadKind(attachmentFlags({ ...assistant, options }, modelId))
  // Model 99 is not in the list, so the first model decides and gives 'any'.
  expect([1, 2, 3, 4, 99].map((id) => kindOf(id))).toEqual(['any', 'image', 'document', null, 'any'])
  expect([kindOf(1, { image_recognition: false, read_documents: true }), uploadKind(attachmentFlags(null, 1))]).toEqual(['document', null])
})
