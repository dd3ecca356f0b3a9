// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { newQuestion } from '~/utils/chat/reply'
import { readComposerDraft, readDraftModel, saveDraftModel, savePendingMessage, takePendingMessage, useComposerDraft } from './drafts'

beforeEach(() => {
  vi.useFakeTimers()
  sessionStorage.clear()
  history.replaceState(null, '', '/chat/a')
})
afterEach(() => { vi.useRealTimers() })

function openComposer() {
  const text = ref('')
  const app = createApp({ setup: () => { useComposerDraft(text) }, render: () => null })
  app.mount(document.createElement('div'))
  return { text, close: () => app.unmount() }
}

const type = async (text: { value: string }, next: string, wait = 0) => {
  text.value = next
  await vi.advanceTimersByTimeAsync(wait)
}

test('a text comes back with its screen, also when that is left in the middle of a word', async () => {
  const first = openComposer()
  await type(first.text, 'Прив', 299)
  expect(readComposerDraft('/chat/a')).toBe('')
  history.replaceState(null, '', '/chat/b')
  first.close()
  expect([readComposerDraft('/chat/a'), openComposer().text.value]).toEqual(['Прив', ''])

  history.replaceState(null, '', '/chat/a')
  const again = openComposer()
  expect(again.text.value).toBe('Прив')
  await type(again.text, ' ')
  expect(readComposerDraft('/chat/a')).toBe('')
  again.close()
  expect(readComposerDraft('/chat/a')).toBe('')
})

test('a message waits for its author to sign in, on its own screen and not for long', () => {
  const request = { message: newQuestion([{ type: 'text', text: 'Привет' }], '') }
  savePendingMessage('/a', request)
  expect(takePendingMessage('/b')).toBeNull()
  expect(takePendingMessage('/a')).toEqual(request)
  expect(takePendingMessage('/a')).toBeNull()

  savePendingMessage('/a', request)
  vi.advanceTimersByTime(900_000)
  expect(takePendingMessage('/a')).toBeNull()
  expect(sessionStorage.length).toBe(0)
})

test('the chosen model\'s name bridges the making of a chat', () => {
  saveDraftModel('Умная', 'c')
  vi.advanceTimersByTime(14_999)
  expect(readDraftModel('c')).toBe('Умная')
  vi.advanceTimersByTime(1)
  expect(readDraftModel('c')).toBe('')
})
