import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import type { ChatTurn } from '~/utils/chat/records'
import { messageText } from '~/utils/chat/reply'
import { unsentQuestions } from '~/utils/chat/session'
import { holdsText } from '~/utils/chat/stored-reply'

/** A reload takes no words away: what waited in the queue waits there again, and a question that never arrived is in the composer. */
export function useUnsentTexts({ chat, stream, messages, sessionState }: SessionScene, { returnToInput }: ReturnType<typeof useComposerReturn>) {
  const unsent = computed(() => ({ questions: unsentQuestions(messages.value), queue: stream.queuedInputs.value[chat.id] ?? [] }))

  const kept = readUnsentTexts(chat.id)
  stream.restoreQueue(chat.id, kept.queue)

  onMounted(async () => {
    const questions = kept.questions.filter((text) => !unsent.value.questions.includes(text))
    // One that was on its way may have arrived after all.
    const turns = questions.length ? await stream.dependencies.service.turns(chat.id).catch((): ChatTurn[] => []) : []
    const isHere = (text: string) => messageText(sessionState.input.message).includes(text) || turns.some((turn) => holdsText(turn, text))
    const missing = questions.filter((text) => !isHere(text))
    if (missing.length) returnToInput(missing.join('\n\n'))
    watch(unsent, (texts) => saveUnsentTexts(chat.id, texts), { immediate: true })
  })
}
