// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { useSidebarList } from '~/composables/sidebar/useSidebarList'
import { useChatsStore } from '~/stores/chats'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

/**
 * Each chat is made at the current moment, so its age passes `takeFresh`; only an already known id
 * makes that refuse it.
 */
const chat = (id: string) => ({ id, name: id, is_pinned: false, activity: null, created_at: new Date().toISOString() })

test('one letter sifts the list, more ask the service; a chat made meanwhile is fresh once', async () => {
  vi.useFakeTimers()
  resetNuxt({ apiUrl: 'https://api.example', chatSearchEnabled: true })
  answerRequests({ 'GET /chats/search': { data: [{ chat: chat('Письмо'), match: { turn_id: 5, snippet: 'о <казани>' } }], highlight: ['<', '>'] } })
  const chats = useChatsStore()
  // The list is filled before mounting, because the first non-empty list sets which chats count as
  // known.
  chats.chats = [chat('Казань'), chat('Отпуск')]
  const { items, note, search, takeFresh } = mountComposable(useSidebarList)
  const keys = () => items.value.map(({ key }) => key).join()

  // Both names hold this letter, Казань as a capital, so both stay under the heading.
  search.query.value = 'к'
  expect(keys()).toBe('h-today,Казань,Отпуск')
  search.query.value = 'ъ'
  expect([keys(), note.value]).toEqual(['', 'sidebar.search.nothing'])
  search.query.value = 'каз'
  // Fake time moves on by 250 ms so that the request is sent and answered before the list is read.
  await vi.advanceTimersByTimeAsync(250)
  expect(items.value).toMatchObject([{ key: 's-Письмо', hit: { turnId: 5, snippet: [{ text: 'о ', hit: false }, { text: 'казани', hit: true }] } }])

  chats.chats = [chat('Новый'), ...chats.chats]
  await nextTick()
  // Казань stood in the first list; Новый came later and is told of once.
  expect([takeFresh(chat('Казань')), takeFresh(chat('Новый')), takeFresh(chat('Новый'))]).toEqual([false, true, false])
  vi.useRealTimers()
})
