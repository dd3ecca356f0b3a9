import type { SessionScene } from '~/composables/chat/session/scene'
import { readComposerDraft, readUnsentTexts, saveComposerDraft, saveUnsentTexts } from '~/composables/composer/drafts'
import { messageText } from '~/utils/chat/reply'
import { awaitQuestion, unsentQuestions } from '~/utils/chat/session'

/**
 * A reload takes no words away: what waited in the queue waits there again, a question on its way is awaited again, and
 * one that failed is in the composer.
 */
export function useUnsentTexts({ chat, chats, stream, messages }: SessionScene) {
  const unsent = computed(() => {
    const isDoubted = stream.dependencies.shared.doubted.get(chat.id) !== undefined
    return { ...unsentQuestions(messages.value, isDoubted), queue: stream.queuedInputs.value[chat.id] ?? [] }
  })
  const isFreshPage = !unsent.value.underway && !unsent.value.failed.length
  const kept = isFreshPage ? readUnsentTexts(chat.id) : undefined

  if (kept) stream.restoreQueue(chat.id, kept.queue)
  if (kept) for (const message of awaitQuestion(kept, messages.value)) chats.push(chat.id, message)

  // The composer, which opens later, finds them in its draft. One that an update of the service turned away is there already.
  const draft = readComposerDraft(location.pathname)
  const missing = (kept?.failed ?? []).map((content) => messageText({ content })).filter((text) => !`\n\n${draft}`.includes(`\n\n${text}`))
  if (missing.length) saveComposerDraft([...missing, draft].filter(Boolean).join('\n\n'))

  onMounted(() => watch(unsent, (texts) => saveUnsentTexts(chat.id, texts), { immediate: true }))
}
