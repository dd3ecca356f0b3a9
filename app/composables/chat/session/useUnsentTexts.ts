import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readComposerDraft, readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import { messageText } from '~/utils/chat/reply'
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
  if (kept) for (const message of awaitQuestion(kept, messages.value)) chats.push(chat.id, message)

  onMounted(() => {
    const failed = kept?.failed.map((content) => messageText({ content })) ?? []
    const typed = () => messageText(sessionState.input.message)
    // The composer may get its own draft back only later, and takes none if there is a text already.
    if (failed.length && !typed()) returnToInput(readComposerDraft(location.pathname))
    // One that an update of the service turned away is in the draft as well.
    const missing = failed.filter((text) => !`\n\n${typed()}`.includes(`\n\n${text}`))
    if (missing.length) returnToInput(missing.join('\n\n'))
    watch(unsent, (texts) => saveUnsentTexts(chat.id, texts), { immediate: true })
  })
}
