// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { useAnswerFeedback } from '~/composables/feed/useAnswerFeedback'
import { feedbackText } from '~/utils/cards/feedback'
import { newReply } from '~/utils/chat/reply'
import { buildFeedItems } from '~/utils/feed/build-feed-items'
import type { FeedAnswer } from '~/utils/feed/records'
import { mountComposable } from '~~/tests/nuxt/mount'
import { type AskedRequest, answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

const URL = '/chats/c/turns/7/feedback'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})

/**
 * The default stands in for undefined only, so an empty chat id gets through. The answer is built
 * anew from the reactive reply at each call, so it follows changes to the reply.
 */
function open(chatId: string | undefined = 'c') {
  const reply = reactive(newReply({ streaming: false, rateable: true, turnId: 7 }))
  const answer = () => buildFeedItems([reply], { keyOf: () => 1, cloud: false })[0] as FeedAnswer
  return mountComposable(() => useAnswerFeedback(answer, () => chatId))
}

test('a thumb down asks what was wrong; the words go out once, and then the rating stands', async () => {
  const bodies: unknown[] = []
  // The service echoes the rating and calls it final.
  answerRequests({ [`PUT ${URL}`]: ({ body }: AskedRequest) => {
    bodies.push(body)
    return { data: { ...body as object, is_final: true } }
  } })
  const { vote, send, rating, isFormShown, canRefine, isFormOpen } = open()
  // Nothing has been awaited yet: the thumb and the form show at once, ahead of the service's
  // answer.
  expect([vote('down'), rating.value.voted, isFormShown.value]).toEqual(['down', 'down', true])
  isFormOpen.value = false
  expect(canRefine.value).toBe(true)
  isFormOpen.value = true
  // The chosen reasons are joined by a comma, and the user's own words follow trimmed after a
  // blank line.
  await send(feedbackText(['tooLong', 'facts'], ' И скучно '))
  // The bare rating went out with the thumb; the second request repeats it along with the comment.
  expect(bodies).toEqual([{ rating: 'dislike' }, { rating: 'dislike', comment: 'Слишком длинно, Ошибся в фактах\n\nИ скучно' }])
  // Once locked, a vote for "up" changes nothing and gives back the "down" that stands.
  expect([rating.value.locked, isFormShown.value, canRefine.value, vote('up')]).toEqual([true, false, false, 'down'])
})

test('a refused rating goes back with a word of why', async () => {
  // The message inside the error's `data` is what the toast shows as its description.
  answerRequests({ [`PUT ${URL}`]: () => { throw Object.assign(new Error(), { data: { message: 'Поздно' } }) }, [`DELETE ${URL}`]: null })
  const { vote, rating } = open()
  vote('up')
  // Shown before the service has answered; the refusal then takes it back to null.
  expect(rating.value.voted).toBe('up')
  await vi.waitFor(() => expect(rating.value.voted).toBeNull())
  expect(shownToasts()).toMatchObject([{ title: 'cards.feedback.saveFailed', description: 'Поздно' }])
})

test('of two quick ratings the later holds, also where the first is refused', async () => {
  // Only the first request fails, so the refusal belongs to "up" while "down" is accepted.
  let isFirst = true
  answerRequests({ [`PUT ${URL}`]: () => {
    if (isFirst) {
      isFirst = false
      throw new Error('offline')
    }
    return { data: {} }
  } })
  const { vote, rating } = open()
  vote('up')
  vote('down')
  // The toast tells that the first failure has been dealt with. Only then does the check below
  // prove that it didn't undo the newer vote.
  await vi.waitFor(() => expect(shownToasts()).toHaveLength(1))
  expect(rating.value.voted).toBe('down')
})

test('elsewhere nothing can be rated', () => {
  // Without a chat id the same reply, though marked rateable, can't be rated.
  expect(open('').rating.value.rateable).toBe(false)
})
