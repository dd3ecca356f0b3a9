/*
 * Checks the message box: the state of its main button, the text it sends, and how returned
 * content merges with what was written since. The random pick of starters is tested here too.
 */
import { expect, test } from 'vitest'
import { type BoxContent, type ComposerMode, filesOf, joinContents, messageOf, newChip, pastesOf, sendButtonState } from './box'
import { pickRandomInOrder } from './starters'

const content = (given: Partial<BoxContent> = {}): BoxContent => ({ text: '', chips: [], quote: null, ...given })
const voice = { blob: new Blob(['ля']), url: 'blob:1', duration: 2, levels: [] }

// Columns: mode, has content, busy, may join, state. Joining wins over busy, and busy wins over
// the mode.
test.each<[ComposerMode, boolean, boolean, boolean, string]>([
  ['text', false, false, false, 'empty'],
  ['text', true, false, false, 'ready'],
  ['recording', false, false, false, 'recording'],
  ['voice', false, false, false, 'ready'],
  ['text', true, true, true, 'ready'],
  ['text', true, true, false, 'busy'],
  ['voice', false, true, false, 'busy'],
])('in mode %s with content %s, busy %s, joining %s the main button is %s', (mode, hasContent, isBusy, mayJoin, state) => {
  expect(sendButtonState(mode, hasContent, isBusy, mayJoin)).toBe(state)
})

test('pastes stand before the typed text, under the quote, which alone says nothing', () => {
  const chips = [newChip(' раз '), newChip(new File([], 'а.txt')), newChip('два')]
  expect(messageOf(content({ text: 'три\n', chips, quote: 'цитата' }))).toBe('> цитата\n\nраз\n\nдва\n\nтри')
  // A file chip adds no text, so only the quote is left and the message is empty.
  expect(messageOf(content({ chips: [chips[1]!], quote: 'цитата' }))).toBe('')
})

test('what comes back replaces nothing that was made since', () => {
  const returned = content({ text: 'старое', chips: [newChip('а')], quote: 'первая', voice })
  const current = content({ text: 'новое ', chips: [newChip('б')], quote: 'вторая', voice: { ...voice, url: 'blob:2' } })
  const joined = joinContents(returned, current)
  expect([joined.text, joined.quote, joined.voice?.url]).toEqual(['> первая\n\nстарое\n\nновое ', 'вторая', 'blob:2'])
  // The box holds one recording, so the returned one becomes a file chip; its size shows that it
  // is the same sound.
  expect([pastesOf(joined.chips), filesOf(joined.chips).map(({ size }) => size)]).toEqual([['а', 'б'], [voice.blob.size]])
  // In an empty box nothing competes, so the quote stays a quote and the voice a voice.
  expect(joinContents(returned, content())).toEqual({ ...returned, text: 'старое' })
})

test('starters are picked by chance, but keep their order', () => {
  // Times 4 and rounded down, these give 3, 0, 3 and 2. The repeated 3 adds nothing, so a fourth
  // draw is needed.
  const draws = [0.9, 0.1, 0.9, 0.5]
  expect(pickRandomInOrder(['а', 'б', 'в', 'г'], 3, () => draws.shift()!)).toEqual(['а', 'в', 'г'])
  expect(pickRandomInOrder(['а', 'б', 'в'], 4)).toEqual(['а', 'б', 'в'])
})
