/*
 * Checks how pasted and typed texts join into one message, and that splitQuote undoes
 * quoteMessage.
 */
import { expect, test } from 'vitest'
import { joinMessageTexts, quoteMessage, splitQuote } from './message-text'

test('pasted and typed texts join with blank lines, and blank ones leave nothing', () => {
  expect(joinMessageTexts([' first ', '', 'second'], ' typed\n')).toBe('first\n\nsecond\n\ntyped')
  expect(joinMessageTexts(['  ', '\n'], ' ')).toBe('')
})

test('a quote comes back out of the message it was written into', () => {
  const message = quoteMessage('one\n\ntwo\n', '> typed by hand\nanswer')
  // The empty line inside the quote keeps its "> " mark. That sets it apart from the bare empty
  // line that ends the quote, so the typed "> " line stays in the body.
  expect(message).toBe('> one\n> \n> two\n\n> typed by hand\nanswer')
  expect(splitQuote(message)).toEqual({ quote: 'one\n\ntwo', body: '> typed by hand\nanswer' })
})

test.each([
  ['no quote\n> later', null, 'no quote\n> later'],
  ['\n> after an empty line', null, '\n> after an empty line'],
  ['> quote\nbody at once', 'quote', 'body at once'],
  ['> only\n> quote', 'only\nquote', ''],
])('%j', (text, quote, body) => {
  expect(splitQuote(text)).toEqual({ quote, body })
})
