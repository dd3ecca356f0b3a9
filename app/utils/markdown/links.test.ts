/*
 * Checks which addresses may be followed and which lead to a chat of the app itself.
 */
import { expect, test } from 'vitest'
import { chatPathOf, isSafeLink } from './links'

test.each([
  ['https://a.example/b', true], ['mailto:a@b.example', true], ['tel:+7900', true], ['/assistants', true],
  ['javascript:alert(1)', false], ['JaVaScRiPt:alert(1)', false], ['data:text/html,x', false], ['file:///etc/passwd', false],
  ['vesk://open', false], ['//a.example', false], ['/\\a.example', false], ['notes.md', false], ['', false],
])('%j may be followed: %j', (url, isSafe) => {
  expect(isSafeLink(url)).toBe(isSafe)
})

const id = '0f8fad5b-d9cb-469f-a165-70867728950e'
test.each([
  [`/chat/${id}?turn=4`, `/chat/${id}`],
  [`app://vesk/chat/${id}/`, `/chat/${id}/`],
  [`https://a.example/chat/${id}`, undefined],
  ['/chat/new', undefined],
  ['https://[', undefined],
])('%j leads to the chat %j', (url, path) => {
  // Paths are resolved against this origin, so a bare `/chat/…` counts as the app's own, while the
  // same path on another host doesn't. The query is dropped.
  expect(chatPathOf(url, 'app://vesk/')).toBe(path)
})
