import { expect, test } from 'vitest'
import { redactDeep, redactText } from './redaction.ts'

const run = (length: number) => 'aB3dE6gH9'.repeat(20).slice(0, length)
const upper = (length: number) => run(length).toUpperCase()
// Put together here, so that no scanner takes this file for a leak.
const pem = (kind: string) => `-----BEGIN ${kind} KEY-----\nMIIE${run(60)}\n${run(60)}\n-----END ${kind} KEY-----`
const jwt = `eyJ${run(20)}.${run(30)}.${run(43)}`

test.each([
  ['private-key', pem('PRIVATE')],
  ['private-key', pem('RSA PRIVATE')],
  ['anthropic-key', `sk-${'ant'}-${run(40)}`],
  ['api-key', `sk-${run(40)}`],
  ['stripe-key', `sk_${'live'}_${run(24)}`],
  ['aws-key', `AKIA${upper(16)}`],
  ['github-token', `ghp_${run(36)}`],
  ['github-token', `github_pat_${run(22)}_${run(40)}`],
  ['gitlab-token', `glpat-${run(20)}`],
  ['google-key', `AIza${run(35)}`],
  ['telegram-token', `123456789:AA${run(33)}`],
  ['slack-token', `xoxb-${'1234567890'}-${run(24)}`],
  ['jwt', jwt],
])('a %s is replaced whole', (kind, secret) => {
  expect(redactText(`до ${secret}, после`)).toEqual({ value: `до [REDACTED:${kind}], после`, redacted: true })
})

test.each([
  ['Authorization: Bearer abcdef0123456789', 'Authorization: Bearer [REDACTED:bearer]'],
  [`Authorization: Bearer ${jwt}`, 'Authorization: Bearer [REDACTED:jwt]'],
  ['password: abcdefghijk1', 'password: [REDACTED:secret]'],
  ['{"api_key": "abcdefghijk1", "a": 1}', '{"api_key": "[REDACTED:secret]", "a": 1}'],
  ["MY.ACCESS-KEY.v2 = 'abcdefghijk1'", "MY.ACCESS-KEY.v2 = '[REDACTED:secret]'"],
  ['token=\n  password=abcdefghijk1', 'token=\n  [REDACTED:secret]'],
  [`AIza${run(40)}`, `[REDACTED:google-key]${run(40).slice(35)}`],
])('%j becomes %j', (text, value) => {
  expect(redactText(text)).toEqual({ value, redacted: true })
})

test.each([
  'обычный текст',
  'password: abcdefghijkl',
  'token=abcdefghij1',
  'Bearer abcdefghijklmnop',
  `AKIA${upper(17)}`,
  `risk-${run(30)}`,
  pem('PUBLIC'),
  'password: [REDACTED:secret]',
])('%j stays', (text) => {
  expect(redactText(text)).toEqual({ value: text, redacted: false })
})

test('texts at any depth are redacted, keys and other values are not', () => {
  const key = `ghp_${run(36)}`
  expect(redactDeep({ [key]: ['a', 1, null, { b: key }] })).toEqual({ value: { [key]: ['a', 1, null, { b: '[REDACTED:github-token]' }] }, redacted: true })
  expect(redactDeep({ list: ['a', 1, null] })).toEqual({ value: { list: ['a', 1, null] }, redacted: false })
})

// A pattern that looks at a stretch again from each of its letters takes minutes for these.
test.each(['a', 'eyJ-', 'eyJaaaaaaaaaaa.', 'token', 'token ', 'secret.', 'bearer ', '-----BEGIN PRIVATE KEY-----', '-----BEGIN PRIVATE KEY', 'sk-', '1234567890:AA', 'ghp_', 'password:\n'])(
  'a long text of %j is no trouble',
  (piece) => {
    expect(redactText(piece.repeat(300_000 / piece.length)).redacted).toBeTypeOf('boolean')
  },
)
