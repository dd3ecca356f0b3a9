import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readComposerDraft, readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import { messageText } from '~/utils/chat/reply'
import { isAsked, unsentQuestions } from '~/utils/chat/session'

/** A reload takes no words away: what waited in the queue waits there again, and a question that never arrived is in the composer. */
export function useUnsentTexts({ chat, stream, messages, sessionState }: SessionScene, { returnToInput, takeFromInput }: ReturnType<typeof useComposerReturn>) {
  const kept = readUnsentTexts(chat.id)
  stream.restoreQueue(chat.id, kept.queue)
  const returned = shallowRef(kept.questions.filter((text) => !unsentQuestions(messages.value).includes(text)))
  const typed = () => messageText(sessionState.input.message)

  onMounted(() => {
    // The composer may get its own draft back only later, and takes none if there is a text already.
    if (returned.value.length && !typed()) returnToInput(readComposerDraft(location.pathname))
    const missing = returned.value.filter((text) => !isAsked(text, messages.value) && !typed().includes(text))
    if (missing.length) returnToInput(missing.join('\n\n'))

    // A question that was on its way all the time isn't to be sent once more.
    watch(() => returned.value.find((text) => isAsked(text, messages.value)), (arrived) => {
      if (arrived === undefined) return
      takeFromInput(arrived)
      returned.value = returned.value.filter((text) => text !== arrived)
    }, { immediate: true })

    watch(() => ({
      questions: [...unsentQuestions(messages.value), ...returned.value.filter((text) => typed().includes(text))],
      queue: stream.queuedInputs.value[chat.id] ?? [],
    }), (texts) => saveUnsentTexts(chat.id, texts), { immediate: true })
  })
}
