// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { mountComposable } from '~~/tests/nuxt/mount'
import { useReplacedText } from './useReplacedText'

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

function write(typed: string) {
  const text = ref(typed)
  return { text, ...mountComposable(() => useReplacedText(text, () => {})) }
}

test('a suggestion is typed letter by letter, the rest at once for who can’t wait', async () => {
  const { text, type, finishTyping } = write('')
  const isTyped = type('Привет')
  // Three ticks of 22 ms write three letters.
  vi.advanceTimersByTime(22 * 3)
  expect(text.value).toBe('При')
  finishTyping()
  await isTyped
  // A letter timer still running would now write «Прив» over the finished text.
  vi.advanceTimersByTime(1000)
  expect(text.value).toBe('Привет')
})

test('what was replaced can be had back until the user types on', () => {
  const { text, type, replace, restore, forget, canRestore } = write('моё')
  // `type` starts with `replace('')`, so «моё» is kept before the first letter appears, and
  // `restore` finishes the typing before it puts «моё» back.
  void type('Привет')
  expect([canRestore.value, restore(), text.value]).toEqual([true, true, 'моё'])

  replace('')
  // After 5000 ms only the offer ends: `restore` still works, until `forget` drops the old text.
  vi.advanceTimersByTime(5000)
  expect([canRestore.value, restore(), text.value]).toEqual([false, true, 'моё'])

  replace('')
  forget()
  expect([canRestore.value, restore(), text.value]).toEqual([false, false, ''])
})
