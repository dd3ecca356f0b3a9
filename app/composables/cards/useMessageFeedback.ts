import { buildApiOptions } from '~/composables/service/requestOptions'
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import type { MessageFeedback } from '~/utils/chat/records'

export interface FeedbackSource {
  /** Where the service keeps the rating; none where it takes none. */
  path: () => string | undefined
  current: () => MessageFeedback | null | undefined
  update: (feedback: MessageFeedback | null) => void
}

/** Rates a reply. A rating shows at once, and goes again when the service refuses it. */
export function useMessageFeedback({ path, current, update }: FeedbackSource) {
  const { t } = useI18n()
  const toast = useToast()
  const refuse = useRefusalToast()
  const busy = ref(false)
  const sending = ref(false)
  /** Ratings reach the service in the order in which they were given. */
  let saved = Promise.resolve()

  async function set(rating: MessageFeedback['rating']): Promise<void> {
    const url = path()
    const before = current() ?? null
    if (!url || before?.is_final) return
    const given = rating && { rating, comment: null, is_final: false }
    update(given)
    busy.value = true
    const saving = saved = saved.then(async () => {
      try {
        await $fetch(url, buildApiOptions(rating ? { method: 'PUT', body: { rating } } : { method: 'DELETE' }))
      } catch (failure) {
        if ((current()?.rating ?? null) === rating) update(before)
        tellRefusal(failure)
      }
    })
    await saving
    if (saving === saved) busy.value = false
  }

  /** The last word on a reply. Says whether it arrived. */
  async function sendComment(text: string): Promise<boolean> {
    const url = path()
    const comment = text.trim()
    if (!url || !comment || sending.value) return false
    sending.value = true
    try {
      await saved
      const { data } = await $fetch<{ data: MessageFeedback }>(url, buildApiOptions({ method: 'PUT', body: { rating: 'dislike', comment } }))
      update(data)
      toast.add({ title: t('cards.feedback.thanks'), description: t('cards.feedback.thanksHint'), color: 'success' })
      return true
    } catch (failure) {
      tellRefusal(failure)
      return false
    } finally {
      sending.value = false
    }
  }

  function tellRefusal(failure: unknown) {
    const reason = (failure as { data?: { message?: string } }).data?.message
    refuse(t('cards.feedback.saveFailed'), '[feedback] save:', failure, reason || t('cards.common.tryAgain'))
  }

  return { busy, sending, set, sendComment }
}
