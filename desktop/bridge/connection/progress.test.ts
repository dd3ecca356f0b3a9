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
  progress.push('stderr', Buffer.from('!'))
  print('a')
  vi.advanceTimersByTime(299)
  print('b')
  expect(sent).toEqual([])
  vi.advanceTimersByTime(1)
  expect(sent).toEqual([['stdout', 'ab'], ['stderr', '!']])
  vi.advanceTimersByTime(1000)
  expect(sent).toHaveLength(2)
})

test('of much output the end is sent, from the start of a line', () => {
  print(`${'x'.repeat(40_000)}\n${'строка\n'.repeat(1000)}`)
  progress.flush()
  expect(sent).toEqual([['stdout', 'строка\n'.repeat(1000)]])
  print('y'.repeat(40_000))
  progress.flush()
  expect(sent[1]![1]).toHaveLength(16_384)
})

test('a letter between two batches stays whole', () => {
  const bytes = Buffer.from('да')
  print(bytes.subarray(0, 3))
  progress.flush()
  print(bytes.subarray(3))
  progress.flush()
  expect(sent.map(([, text]) => text)).toEqual(['д', 'а'])
})

test('an unfinished line waits once, so that a secret in it is seen whole', () => {
  const secret = `ghp_${'aB3'.repeat(12)}`
  print(`one\n${secret.slice(0, 20)}`)
  vi.advanceTimersByTime(300)
  print(`${secret.slice(20)}\nName: `)
  vi.advanceTimersByTime(300)
  vi.advanceTimersByTime(300)
  expect(sent.map(([, text]) => text)).toEqual(['one\n', '[REDACTED:github-token]\n', 'Name: '])
})

test('closing sends the rest, and nothing after it', () => {
  print('a')
  progress.close()
  print('b')
  vi.advanceTimersByTime(1000)
  expect(sent).toEqual([['stdout', 'a']])
})
