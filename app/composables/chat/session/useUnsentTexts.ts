import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readComposerDraft, readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import { messageText } from '~/utils/chat/reply'
import { haveArrived, unsentQuestions } from '~/utils/chat/session'

/** A reload takes no words away: what waited in the queue waits there again, and a question that never arrived is in the composer. */
export function useUnsentTexts({ chat, stream, messages, sessionState }: SessionScene, { returnToInput, takeFromInput }: ReturnType<typeof useComposerReturn>) {
  const kept = readUnsentTexts(chat.id)
  stream.restoreQueue(chat.id, kept.queue)

  const returned = kept.questions.filter((text) => !unsentQuestions(messages.value).includes(text) && !haveArrived([text], messages.value))
  const returnedText = returned.join('\n\n')
  const isInInput = () => returned.length > 0 && messageText(sessionState.input.message).startsWith(returnedText)

  onMounted(() => {
    if (returned.length) {
      // The composer may get its own draft back only later, and then takes none if there is a text.
      if (!messageText(sessionState.input.message)) returnToInput(readComposerDraft(location.pathname))
      if (!isInInput()) returnToInput(returnedText)
    }
    // A question that was on its way all the time isn't to be sent once more.
    watch(() => isInInput() && haveArrived(returned, messages.value), (isHere) => { if (isHere) takeFromInput(returnedText) })
    watch(() => ({
      questions: [...unsentQuestions(messages.value), ...(isInInput() ? returned : [])],
      queue: stream.queuedInputs.value[chat.id] ?? [],
    }), (texts) => saveUnsentTexts(chat.id, texts), { immediate: true })
  })
}
