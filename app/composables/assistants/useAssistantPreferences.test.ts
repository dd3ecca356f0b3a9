// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { useAssistantPreferences } from '~/composables/assistants/useAssistantPreferences'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

const none = { llm_model_id: null, image_generator_id: null, video_generator_id: null }
/**
 * The assistant brings a model of its own, 11, which tells what was merged from what the service
 * answered.
 */
const assistant = { id: 3, preferences: { ...none, llm_model_id: 11 } }

beforeEach(() => resetNuxt({ apiUrl: 'https://api.example' }))

test('a default shows at once, then as the service has it', async () => {
  const bodies: unknown[] = []
  answerRequests({ 'PUT /assistants/3/preferences': ({ body }: AskedRequest) => {
    bodies.push(body)
    return { data: { ...none, llm_model_id: 12, image_generator_id: 21 } }
  } })
  const { of, set } = useAssistantPreferences()
  // Not awaited yet, so the next line sees the state before the answer has come.
  const saved = set(assistant, 'image_generator_id', 21)
  // A second call of the composable sees the change as well, since the state is shared.
  expect(useAssistantPreferences().of(assistant)).toEqual({ ...none, llm_model_id: 11, image_generator_id: 21 })
  await saved
  // The answer says 12 where 11 was shown: the service's record replaces the local one whole.
  expect(of(assistant).llm_model_id).toBe(12)
  // Only the changed field is sent.
  expect(bodies).toEqual([{ image_generator_id: 21 }])
})

test('a refused one is taken back, with a word to the user', async () => {
  // No request has an answer here, so the saving fails.
  answerRequests({})
  const { of, set } = useAssistantPreferences()
  await set(assistant, 'llm_model_id', 12)
  expect(of(assistant)).toEqual(assistant.preferences)
  expect(shownToasts()).toMatchObject([{ title: 'composer.toasts.defaultNotSaved', color: 'error' }])
})
