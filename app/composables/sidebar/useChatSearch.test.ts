// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useChatSearch } from '~/composables/sidebar/useChatSearch'
import { mountComposable } from '~~/tests/nuxt/mount'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

// The debounce runs on fake time, so the tests decide to the millisecond when a search starts.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})
afterEach(() => { vi.useRealTimers() })

test('only the last words that were typed show their chats', async () => {
  // Each request waits here under its words until the test answers it.
  const answers = new Map<unknown, (hits: unknown) => void>()
  answerRequests({ 'GET /chats/search': ({ query }: AskedRequest) => new Promise((resolve) => { answers.set(query?.q, resolve) }) })
  const search = mountComposable(useChatSearch)
  const type = async (text: string, pause = 250) => {
    search.query.value = text
    await vi.advanceTimersByTimeAsync(pause)
  }
  // One letter is below the shortest search: no request and no loading sign.
  await type('к')
  expect([answers.size, search.loading.value]).toEqual([0, false])
  // One millisecond short of the pause, so these words are never asked for.
  await type('ка', 249)
  await type('каз')
  await type('казань ')
  expect([[...answers.keys()], search.loading.value]).toEqual([['каз', 'казань'], true])

  answers.get('казань')!({ data: [{ chat: { id: 'a' }, match: { turn_id: 1 } }], highlight: ['<', '>'] })
  await vi.advanceTimersByTimeAsync(0)
  // The older request is answered last, and its empty list must not replace the hit.
  answers.get('каз')!({ data: [] })
  await vi.advanceTimersByTimeAsync(0)
  expect([search.results.value.length, search.highlight.value, search.loading.value]).toEqual([1, ['<', '>'], false])

  // With no answer prepared the request fails: the old hits go and the failure shows.
  answerRequests({})
  await type('отказ')
  expect([search.results.value.length, search.failed.value]).toEqual([0, true])
  search.clear()
  // Clearing only empties the words; the failure goes with the search that runs after the pause.
  await vi.advanceTimersByTimeAsync(250)
  expect([search.failed.value, search.active.value]).toEqual([false, false])
})
