import { expect, test } from 'vitest'
import { redactDeep, redactText } from './redaction.ts'
import { SECRETS } from './secrets.fixture.ts'

test.each(SECRETS)('$kind: $text', ({ kind, secret, text }) => {
  expect(redactText(`до ${text}, после`)).toEqual({ value: `до ${text.replace(secret, `[REDACTED:${kind}]`)}, после`, redacted: true })
})

const letters = (length: number) => 'aB3dE6gH9'.repeat(10).slice(0, length)

test.each([
  ['a token as a bearer', `Bearer eyJ${letters(10)}.${letters(10)}.${letters(10)}`, 'Bearer [REDACTED:jwt]'],
  ['a value that holds a name', 'token=\n  password=abcdefghijk1', 'token=\n  [REDACTED:secret]'],
  ['a key with letters after it', `AIza${letters(40)}`, `[REDACTED:google-key]${letters(40).slice(35)}`],
])('%s', (_, text, value) => {
  expect(redactText(text)).toEqual({ value, redacted: true })
})

test.each([
  'обычный текст',
  'password: abcdefghijkl',
  'token=abcdefghij1',
  'Bearer abcdefghijklmnop',
  `AKIA${letters(17).toUpperCase()}`,
  `risk-${letters(30)}`,
  `-----BEGIN PUBLIC KEY-----\n${letters(60)}\n-----END PUBLIC KEY-----`,
  'password: [REDACTED:secret]',
])('%j stays', (text) => {
  expect(redactText(text)).toEqual({ value: text, redacted: false })
})

test('texts at any depth are redacted, keys and other values are not', () => {
  const key = `ghp_${letters(36)}`
  expect(redactDeep({ [key]: ['a', 1, null, { b: key }] })).toEqual({ value: { [key]: ['a', 1, null, { b: '[REDACTED:github-token]' }] }, redacted: true })
  expect(redactDeep({ list: ['a', 1, null] })).toEqual({ value: { list: ['a', 1, null] }, redacted: false })
})

// A pattern that looks at a stretch again from each of its letters takes minutes for these.
test.each([
  'a', 'eyJ-', 'eyJaaaaaaaaaaa.', 'token', 'token ', 'secret.', 'bearer ', 'password:\n', '-----BEGIN PRIVATE KEY-----',
  '-----BEGIN PRIVATE KEY', 'sk-', '1234567890:AA', 'ghp_',
])('a long text of %j is no trouble', (piece) => {
  expect(redactText(piece.repeat(300_000 / piece.length)).redacted).toBeTypeOf('boolean')
})
