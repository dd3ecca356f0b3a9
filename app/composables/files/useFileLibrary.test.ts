// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFileLibrary } from '~/composables/files/useFileLibrary'
import { mountComposable } from '~~/tests/nuxt/mount'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

/**
 * Ids count down: `page(100, 30)` runs from 100 to 71.
 */
const page = (from: number, count: number) => Array.from({ length: count }, (_, index) => ({ id: from - index, name: '', mime_type: '', size: 1, url: '' }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})
afterEach(() => { vi.useRealTimers() })

test('pages follow each other to the end, and a new search begins anew', async () => {
  const asked: unknown[] = []
  const answers = new Map<unknown, (data: unknown) => void>()
  answerRequests({ 'GET /files': ({ query }: AskedRequest) => {
    // The round trip through JSON drops undefined parameters, so only what was really set is
    // compared.
    asked.push(JSON.parse(JSON.stringify(query)))
    // Searches stay open until the test answers them, in an order of its choosing.
    if (query!.search) return new Promise((resolve) => { answers.set(query!.search, resolve) })
    return { data: query!.before_id ? [] : page(100, 30) }
  } })
  const mimes = ref<string[]>([])
  const library = mountComposable(() => useFileLibrary(() => mimes.value))
  // Nothing has been loaded yet, so a change of types must not start a request.
  mimes.value = ['image/png']
  await vi.advanceTimersByTimeAsync(0)
  expect(asked).toEqual([])

  await library.refresh()
  expect([library.files.value.length, library.hasMore.value]).toEqual([30, true])
  await library.loadMore()
  // The empty second page has cleared `hasMore`, so this call asks nothing.
  await library.loadMore()
  expect([library.files.value.length, library.hasMore.value, asked]).toEqual([30, false, [{ 'mime[]': ['image/png'] }, { 'mime[]': ['image/png'], 'before_id': 71 }]])

  // `a` stands for only 200 ms, less than the pause of 250, and is never searched for. `ab ` goes
  // out trimmed during the 100 ms that follow.
  for (const query of ['a', 'ab ']) {
    library.query.value = query
    await vi.advanceTimersByTimeAsync(200)
  }
  await vi.advanceTimersByTimeAsync(100)
  library.query.value = 'abc'
  await vi.advanceTimersByTimeAsync(300)
  // The newer search is answered first; the late answer to `ab` must not replace its single file.
  answers.get('abc')!({ data: page(3, 1) })
  answers.get('ab')!({ data: page(9, 2) })
  await vi.advanceTimersByTimeAsync(0)
  expect([[...answers.keys()], library.files.value.map(({ id }) => id), library.loading.value]).toEqual([['ab', 'abc'], [3], false])
})

test('a page that did not come leaves what is there, and waits for another try', async () => {
  answerRequests({ 'GET /files': { data: page(100, 30) } })
  const library = mountComposable(() => useFileLibrary(() => []))
  await library.refresh()
  const asked = answerRequests({})
  await library.loadMore()
  // The failure before it holds this call back, hence one request in all.
  await library.loadMore()
  expect([asked.length, library.files.value.length, library.failed.value, library.loading.value]).toEqual([1, 30, true, false])
  answerRequests({ 'GET /files': { data: page(100, 2) } })
  // A refresh ignores the earlier failure and starts from an empty list, so two files remain, not
  // 32.
  await library.refresh()
  expect([library.files.value.length, library.failed.value]).toEqual([2, false])
})
