import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readComposerDraft, readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import { messageText, newQuestion } from '~/utils/chat/reply'
import { awaitQuestion, unsentQuestions } from '~/utils/chat/session'

/**
 * A reload takes no words away: what waited in the queue waits there again, a question on its way is awaited again, and
 * one that failed is in the composer.
 */
export function useUnsentTexts({ chat, chats, stream, messages, sessionState }: SessionScene, { returnToInput }: ReturnType<typeof useComposerReturn>) {
  const unsent = computed(() => {
    const isDoubted = stream.dependencies.shared.doubted.get(chat.id) !== undefined
    return { ...unsentQuestions(messages.value, isDoubted), queue: stream.queuedInputs.value[chat.id] ?? [] }
  })
  const isFreshPage = !unsent.value.underway && !unsent.value.failed.length
  const kept = isFreshPage ? readUnsentTexts(chat.id) : undefined

  if (kept) stream.restoreQueue(chat.id, kept.queue)
  if (kept?.underway) for (const message of awaitQuestion(kept.underway, messages.value)) chats.push(chat.id, message)

  onMounted(() => {
    const text = kept?.failed.map((content) => messageText(newQuestion(content, ''))).join('\n\n')
    const typed = () => messageText(sessionState.input.message)
    // The composer may get its own draft back only later, and takes none if there is a text already.
    if (text && !typed()) returnToInput(readComposerDraft(location.pathname))
    if (text && !typed().includes(text)) returnToInput(text)
    watch(unsent, (texts) => saveUnsentTexts(chat.id, texts), { immediate: true })
  })
}
