import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { readUnsentTexts, saveUnsentTexts } from '~/composables/composer/drafts'
import type { ChatTurn } from '~/utils/chat/records'
import { messageText } from '~/utils/chat/reply'
import { holdsText } from '~/utils/chat/stored-reply'

/** What the service doesn't have yet, or never took, goes with the page: after a reload it is in the composer again. */
export function useUnsentTexts({ chat, stream, messages, sessionState }: SessionScene, { returnToInput }: ReturnType<typeof useComposerReturn>) {
  const unsent = computed(() => {
    // Once the service has taken something newer, its author has moved on.
    const newest = messages.value.slice(messages.value.findLastIndex(({ turnId }) => turnId !== undefined) + 1)
    const questions = newest.filter(({ role }) => role === 'user').map((question) => messageText(question))
    const queued = stream.queuedInputs.value[chat.id]?.filter(({ isTaken }) => !isTaken).map(({ text }) => text) ?? []
    return [...questions, ...queued].filter((text) => text.trim())
  })

  onMounted(async () => {
    const kept = readUnsentTexts(chat.id).filter((text) => !unsent.value.includes(text))
    watch(unsent, (texts) => saveUnsentTexts(chat.id, texts))
    if (!kept.length) return
    // One that was on its way may have arrived after all.
    const turns = await stream.dependencies.service.turns(chat.id).catch((): ChatTurn[] => [])
    const isHere = (text: string) => messageText(sessionState.input.message).includes(text) || turns.some((turn) => holdsText(turn, text))
    const missing = kept.filter((text) => !isHere(text))
    if (missing.length) returnToInput(missing.join('\n\n'))
    saveUnsentTexts(chat.id, unsent.value)
  })
}
