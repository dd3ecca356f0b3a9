import { useMessageFeedback } from '~/composables/cards/useMessageFeedback'
import type { FeedAnswer } from '~/utils/feed/records'
import type { AnswerRating, Vote } from '~/utils/feed/message-actions'

const RATINGS = { up: 'like', down: 'dislike' } as const

/** The thumbs under an answer, and the form that asks what was wrong. `chatId`: of a chat whose answers can be rated. */
export function useAnswerFeedback(answer: () => FeedAnswer, chatId: () => string | undefined) {
  const origin = () => answer().origin
  const rating = computed<AnswerRating>(() => {
    const { rateable, turnId, retryable, feedback } = origin()
    return {
      rateable: Boolean(chatId() && rateable && turnId && !retryable),
      voted: feedback?.rating === 'like' ? 'up' : feedback?.rating === 'dislike' ? 'down' : null,
      locked: Boolean(feedback?.is_final),
    }
  })
  const { sending, set, sendComment } = useMessageFeedback({
    path: () => rating.value.rateable ? `/chats/${chatId()}/turns/${origin().turnId}/feedback` : undefined,
    current: () => origin().feedback,
    update: (feedback) => { origin().feedback = feedback },
  })

  const isFormOpen = ref(false)
  const isFormShown = computed(() => isFormOpen.value && answer().status === 'done' && rating.value.rateable && !rating.value.locked)
  /** The form was closed without a word: it can be opened again. */
  const canRefine = computed(() => rating.value.rateable && rating.value.voted === 'down' && !rating.value.locked && !isFormOpen.value)

  /** A second press on the same thumb takes the rating back. Gives the new one. */
  function vote(thumb: 'up' | 'down'): Vote {
    const { locked, voted } = rating.value
    if (locked) return voted
    const next = voted === thumb ? null : thumb
    isFormOpen.value = next === 'down'
    void set(next && RATINGS[next])
    return next
  }

  async function send(text: string): Promise<void> {
    if (await sendComment(text)) isFormOpen.value = false
  }

  return { rating, sending, vote, isFormOpen, isFormShown, canRefine, send }
}
