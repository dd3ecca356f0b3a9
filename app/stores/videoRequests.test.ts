// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { useChatsStore } from '~/stores/chats'
import { useVideoRequestsStore } from '~/stores/videoRequests'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const film = (status: string, id = 'v') => ({ id, chat_id: 'a', status })

beforeEach(() => {
  resetNuxt({ apiUrl: 'https://api.example' })
})

test('a finished film reloads the chats once, when it was seen in the making', () => {
  // Stubbed so that the real refresh doesn't run and its calls can be counted.
  const refresh = vi.spyOn(useChatsStore(), 'refreshAfterTurn').mockResolvedValue()
  const store = useVideoRequestsStore()
  // Its first known status is already `completed`, so it doesn't count as just finished.
  store.apply(film('completed', 'old'))
  store.apply(film('processing'))
  expect(store.generatingIn('a')?.id).toBe('v')
  store.apply(film('completed'))
  // The stored status is `completed` by now, so the repeat triggers no second refresh.
  store.apply(film('completed'))
  expect(refresh).toHaveBeenCalledOnce()
})

test('who asks for the same film shares the request; a failed one is asked again', async () => {
  const asked = answerRequests({ 'GET /video-requests/v': { data: film('queued') } })
  const store = useVideoRequestsStore()
  await Promise.all([store.fetchOne('v'), store.fetchOne('v')])
  expect(asked).toHaveLength(1)
  // These run one after the other and `lost` has no answer: each failure is forgotten, so two more
  // requests make three.
  for (let time = 0; time < 2; time++) await expect(store.fetchOne('lost')).rejects.toThrow()
  expect(asked).toHaveLength(3)
})
