/*
 * Checks the order in which a new composer input chooses its models: the last used, the user's
 * own, the assistant's default, and for videos the first in the list.
 */
import { expect, test } from 'vitest'
import type { AssistantModel } from '~/utils/assistants/records'
import { defaultComposerInput } from './input'

const models = (...ids: number[]): AssistantModel[] => ids.map((id) => ({ id, label: String(id) }))
const [first, second] = models(1, 2)
/**
 * The same last and own ids go to both the chat model and the video generator, so each row shows
 * where the two differ.
 */
const chosen = (chat: AssistantModel[], videos: AssistantModel[] | undefined, last: number | null, own: number | null) => {
  const { options } = defaultComposerInput({ chat_models: chat, image_generators: [], video_generators: videos }, last, null, { llm_model_id: own, image_generator_id: null, video_generator_id: own }, last)
  return [options.model_id, options.video_generator_id]
}

test.each([
  ['the last used', 2, 1, [2, 2]],
  ['one that is gone gives way to the user\'s own', 9, 2, [2, 2]],
  ['without a default there is no model, but the first film maker', 9, 9, [0, 1]],
])('%s', (_, last, own, ids) => {
  expect(chosen(models(1, 2), models(1, 2), last, own)).toEqual(ids)
})

test('else the assistant\'s default', () => {
  // Without any video generators the id is 0.
  expect(chosen([first!, { ...second!, is_default: true }], undefined, null, null)).toEqual([2, 0])
})
