import { expect, test } from 'vitest'
import { redactDeep, redactText } from './redaction.ts'
import { SECRETS } from './secrets.fixture.ts'

test.each(SECRETS)('$kind: $text', ({ kind, secret, text }) => {
  expect(redactText(`до ${text}, после`)).toEqual({ value: `до ${text.replace(secret, `[REDACTED:${kind}]`)}, после`, redacted: true })
})

const letters = (length: number) => 'aB3dE6gH9'.repeat(10).slice(0, length)
const keyLine = (end: 'BEGIN' | 'END') => `-----${end} RSA PRIVATE KEY-----`

test.each([
  ['a token as a bearer', `Bearer eyJ${letters(10)}.${letters(10)}.${letters(10)}`, 'Bearer [REDACTED:jwt]'],
  ['a value that holds a name', 'token=\n  password=abcdefghijk1', 'token=\n  [REDACTED:secret]'],
  ['a token behind an escaped line end', `{"log":"a\\nghp_${letters(36)}"}`, '{"log":"a\\n[REDACTED:github-token]"}'],
  ['a token in colour', `\x1B[01;31m\x1B[Ksk-${letters(36)}\x1B[m`, '\x1B[01;31m\x1B[K[REDACTED:api-key]\x1B[m'],
  ['a token in an address', `?to=%3Fkey%3DAIza${letters(35)}`, '?to=%3Fkey%3D[REDACTED:google-key]'],
  ["a bot's address", `/bot12345678:AA${letters(33)}/getMe`, '/bot[REDACTED:telegram-token]/getMe'],
  ['the start of a private key', `a\n${keyLine('BEGIN')}\n${letters(64)}\n${letters(64)}\n`, 'a\n[REDACTED:private-key]\n'],
  ['the end of a private key', `a: ${letters(40)}\\n${letters(64)}\\n${letters(9)}==\\n${keyLine('END')}`, 'a: [REDACTED:private-key]'],
  ['a value without an end', `token=${'a1'.repeat(3_000_000)}`, 'token=[REDACTED:secret]'],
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
  `A key begins with ${keyLine('BEGIN')} and a line end`,
  `and ends with ${keyLine('END')}`,
  `/home/me/projects/program/source/of/keys.ts:1:${keyLine('BEGIN')}\n`.repeat(3),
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
  '-----BEGIN PRIVATE KEY', '-----END PRIVATE KEY-----', 'aB3dE6gH9aB3dE6gH9aB3dE6gH9\n-----END PRIVATE KEY-----', '\\nsk-', 'sk-', '1234567890:AA', 'ghp_',
])('a long text of %j is no trouble', (piece) => {
  expect(redactText(piece.repeat(300_000 / piece.length)).redacted).toBeTypeOf('boolean')
})
