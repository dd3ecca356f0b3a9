import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ProgressStream } from './progress.ts'

let sent: [stream: string, text: string][]
let progress: ProgressStream
beforeEach(() => {
  vi.useFakeTimers()
  sent = []
  progress = new ProgressStream((stream, text) => sent.push([stream, text]))
})
afterEach(() => { vi.useRealTimers() })
const print = (text: string | Buffer) => progress.push('stdout', Buffer.from(text))

test('output goes out 300 ms after its first piece, one text for each stream', () => {
  progress.push('stderr', Buffer.from('!\n'))
  print('a')
  vi.advanceTimersByTime(299)
  print('b\n')
  expect(sent).toEqual([])
  vi.advanceTimersByTime(1)
  expect(sent).toEqual([['stdout', 'ab\n'], ['stderr', '!\n']])
  vi.advanceTimersByTime(1000)
  expect(sent).toHaveLength(2)
})

test('of much output the end is sent, from the start of a line', () => {
  print(`${'x'.repeat(40_000)}\n${'строка\n'.repeat(1000)}`)
  progress.flush()
  expect(sent).toEqual([['stdout', 'строка\n'.repeat(1000)]])
  print('y'.repeat(40_000))
  progress.close()
  expect(sent[1]![1]).toHaveLength(16_384)
})

test('a letter between two batches stays whole', () => {
  const bytes = Buffer.from('да')
  print(bytes.subarray(0, 3))
  vi.advanceTimersByTime(6000)
  print(bytes.subarray(3))
  vi.advanceTimersByTime(600)
  expect(sent.map(([, text]) => text)).toEqual(['д', 'а'])
})

test('an unfinished line waits once, so that a secret in it is seen whole', () => {
  const secret = `ghp_${'aB3'.repeat(12)}`
  print(secret.slice(0, 20))
  vi.advanceTimersByTime(300)
  print(`${secret.slice(20)}\n${secret.slice(0, 20)}`)
  vi.advanceTimersByTime(300)
  print(`${secret.slice(20)}\nName: `)
  vi.advanceTimersByTime(600)
  expect(sent.map(([, text]) => text)).toEqual(['[REDACTED:github-token]\n', '[REDACTED:github-token]\n', 'Name: '])
})

test.each(['', '-', 'web-1  | 12:00:00 '])('a secret that is printed bit by bit is known for one, each line behind "%s"', (before) => {
  const line = 'aB3dE6gH'.repeat(8)
  const key = ['-----BEGIN RSA PRIVATE KEY-----', line, line, line, 'aB3=', '-----END RSA PRIVATE KEY-----', ''].join(`\n${before}`)
  const token = `Token: ghp_${line}\n`
  for (const piece of [...key.match(/[^]{1,50}/g)!, ...token.match(/[^]{1,9}/g)!]) {
    print(piece)
    vi.advanceTimersByTime(3000)
  }
  const text = sent.map(([, piece]) => piece).join('')
  expect(text).toContain('Token: [REDACTED:github-token]\n')
  expect(text).not.toMatch(/aB|gH/)
})

test('no half of a secret is left where much output is cut', () => {
  print(`ghp_${'aB3'.repeat(12)}${' '.repeat(16_360)}`)
  progress.close()
  expect(sent[0]![1]).not.toContain('aB3')
})

test('closing sends the rest, and nothing after it', () => {
  print('a')
  progress.close()
  print('b')
  vi.advanceTimersByTime(1000)
  expect(sent).toEqual([['stdout', 'a']])
})
