// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { newQuestion } from '~/utils/chat/reply'
import { mountComposable, unmount } from '~~/tests/nuxt/mount'
import { readComposerDraft, readDraftModel, saveDraftModel, savePendingMessage, takePendingMessage, useComposerDraft } from './drafts'

beforeEach(() => {
  vi.useFakeTimers()
  sessionStorage.clear()
  // The composer takes its path from the address when it mounts, so this has to be set first.
  history.replaceState(null, '', '/chat/a')
})
afterEach(() => { vi.useRealTimers() })

function openComposer() {
  const text = ref('')
  mountComposable(() => useComposerDraft(text))
  return text
}

/**
 * Even a wait of 0 lets the watcher on the text run, since the async advance also flushes promise
 * callbacks.
 */
const type = async (text: { value: string }, next: string, wait = 0) => {
  text.value = next
  await vi.advanceTimersByTimeAsync(wait)
}

test('a text comes back with its screen, also when that is left in the middle of a word', async () => {
  const first = openComposer()
  // One millisecond short of the save delay of 300, so nothing is stored yet.
  await type(first, 'Прив', 299)
  expect(readComposerDraft('/chat/a')).toBe('')
  // The address changes before the unmount, and the text must still go to the path remembered at
  // mounting.
  history.replaceState(null, '', '/chat/b')
  unmount()
  expect([readComposerDraft('/chat/a'), openComposer().value]).toEqual(['Прив', ''])

  history.replaceState(null, '', '/chat/a')
  const again = openComposer()
  expect(again.value).toBe('Прив')
  // A blank text removes the draft at once, without the delay, and the unmount doesn't bring it
  // back.
  await type(again, ' ')
  expect(readComposerDraft('/chat/a')).toBe('')
  unmount()
  expect(readComposerDraft('/chat/a')).toBe('')
})

test('a message waits for its author to sign in, on its own screen and not for long', () => {
  const request = { message: newQuestion([{ type: 'text', text: 'Привет' }], '') }
  savePendingMessage('/a', request)
  // Asking from another path leaves the message in place; the right path takes it out, so a second
  // try finds nothing.
  expect(takePendingMessage('/b')).toBeNull()
  expect(takePendingMessage('/a')).toEqual(request)
  expect(takePendingMessage('/a')).toBeNull()

  savePendingMessage('/a', request)
  // Exactly at the lifetime it is too old, and taking it clears the storage all the same.
  vi.advanceTimersByTime(900_000)
  expect(takePendingMessage('/a')).toBeNull()
  expect(sessionStorage.length).toBe(0)
})

test('the chosen model\'s name bridges the making of a chat', () => {
  saveDraftModel('Умная', 'c')
  // The name lasts for 14,999 ms and is gone at 15,000.
  vi.advanceTimersByTime(14_999)
  expect(readDraftModel('c')).toBe('Умная')
  vi.advanceTimersByTime(1)
  expect(readDraftModel('c')).toBe('')
})
