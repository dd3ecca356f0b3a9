// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { useChatAssistant } from '~/composables/assistants/useChatAssistant'
import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { useUserState } from '~/composables/service/useUserState'
import type { Assistant } from '~/utils/assistants/records'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

const assistant = (slug: string) => ({ slug }) as Assistant

beforeEach(() => {
  resetNuxt({ apiUrl: 'https://api.example' })
  // In view mode `load` asks for nothing, which would leave the request counts below at zero.
  useUserState().value.view_mode = false
})

test('the main assistant is asked once, and not when the open screen has it', async () => {
  const asked = answerRequests({ 'GET /assistants/chat': { data: assistant('chat') } })
  const { data: current } = useCurrentAssistant()
  // An open assistant with the slug `chat` is taken as it is, so `load` finds nothing to fetch.
  current.value = assistant('chat')
  await useChatAssistant().load()
  expect(asked).toHaveLength(0)

  current.value = assistant('editor')
  // With `editor` open the stored value counts, and it is still null. The two simultaneous calls
  // share one running request, and the later call finds its stored result: one request for three
  // calls.
  await Promise.all([useChatAssistant().load(), useChatAssistant().load()])
  await useChatAssistant().load()
  expect(asked).toHaveLength(1)
  expect(useChatAssistant().assistant.value?.slug).toBe('chat')
})

// A 404 sets `missing`, which holds the second `load` back. A 500 leaves both `missing` and the
// assistant unset, so the second call asks again.
test.each([[404, 1, true], [500, 2, false]])('after status %i it is asked %i times', async (statusCode, times, isMissing) => {
  const asked = answerRequests({ 'GET /assistants/chat': () => { throw Object.assign(new Error(), { statusCode }) } })
  const { load, missing } = useChatAssistant()
  await load()
  await load()
  expect([asked.length, missing.value]).toEqual([times, isMissing])
})
