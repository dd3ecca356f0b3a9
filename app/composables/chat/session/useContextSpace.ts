/*
 * Watches how full an open chat's context is and offers the ways out: automatic compaction,
 * compaction on demand, and taking back questions that found no room. The state is derived from
 * the chat's messages and the token counts in the chats store. Taking a question back deletes its
 * turn on the service first and only then removes the exchange locally, so a failed deletion
 * leaves the exchange on screen. The question then returns to the composer.
 */
import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import type { useSending } from '~/composables/chat/session/useSending'
import type { useStickToBottom } from '~/composables/feed/useStickToBottom'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { ChatMessage, ChatTurn } from '~/utils/chat/records'
import { newReply } from '~/utils/chat/reply'
import { isEmptyLimited, mergeQuestions } from '~/utils/chat/session'
import { MODEL_SWITCH_WARN_TOKENS } from '~/utils/composer/input'

/** How full a chat's context is, and making room in it. */
export function useContextSpace(scene: SessionScene, { mode }: ReturnType<typeof useSending>, { startEdit }: ReturnType<typeof useComposerReturn>, list: ReturnType<typeof useStickToBottom>) {
  const { chat, chats, stream, messages, sessionState, toast, t } = scene
  const autoCompaction = ref(chat.auto_compaction ?? true)
  const contextThresholds = chat.context_thresholds ?? null
  const chatContext = computed(() => chats.contexts[chat.id] ?? null)

  const canCompact = computed(() => mode.value === 'send' && messages.value.some(({ role }) => role === 'assistant'))
  const lastContextLimited = computed(() => {
    const last = messages.value.at(-1)
    return last?.role === 'assistant' && !last.streaming && Boolean(last.contextLimited)
  })
  /** The very first question was too long already. */
  const nothingToCompact = computed(() => {
    // While the first turn isn't among the loaded messages, older replies may exist that are worth
    // compacting. A chat without a known first turn counts as whole.
    const isWhole = !chat.first_turn_id || messages.value.some(({ turnId }) => turnId === chat.first_turn_id)
    return lastContextLimited.value && isWhole && messages.value.filter(({ role }) => role === 'assistant').every(isEmptyLimited)
  })
  const contextFull = computed(() => {
    const { tokens = 0, capacity = 0 } = chatContext.value ?? {}
    // With automatic compaction on, the token count alone never makes the context full. With it
    // off, 900 tokens of 900 do; a capacity of 0 means that none is known.
    return lastContextLimited.value || (!autoCompaction.value && capacity > 0 && tokens >= capacity)
  })
  // Whoever has scrolled up to read is left where they are.
  watch(contextFull, (isFull) => { if (isFull && list.stickToBottom.value) list.scrollToBottomSoon() })

  // Holds the model whose warning was dismissed, so choosing a different one can warn again.
  const switchWarnDismissed = ref<number | null>(null)
  const modelSwitchWarn = computed(() => {
    const chosen = sessionState.input.options.model_id
    const last = chat.last_used_llm_model_id
    if (scene.isEmbedded || mode.value !== 'send' || !chosen || !last || chosen === last || chosen === switchWarnDismissed.value) return false
    return (chatContext.value?.tokens ?? 0) >= MODEL_SWITCH_WARN_TOKENS
  })

  async function setAutoCompaction(isOn: boolean): Promise<void> {
    const before = autoCompaction.value
    // The switch shows at once. The record changes along with it, because the next setup for this
    // chat reads its first value from there, and a refusal puts both back.
    autoCompaction.value = chat.auto_compaction = isOn
    try {
      await $fetch(`/chats/${chat.id}/compaction`, buildApiOptions({ method: 'PATCH', body: { auto_compaction: isOn } }))
    } catch {
      autoCompaction.value = chat.auto_compaction = before
      toast.add({ title: t('composer.toasts.compactionNotSaved'), color: 'error' })
    }
  }

  async function compactContext(): Promise<void> {
    if (!canCompact.value) return
    list.stickToBottom.value = true
    chats.clearRetryable(chat.id)
    chats.touchChat(chat.id)
    chats.push(chat.id, newReply())
    list.scrollToBottomSoon()
    await stream.compact(chat.id)
  }

  /** Takes the questions back that found no room, then compacts what is left. */
  async function compactFullChat(restore: (question: ChatMessage) => void = startEdit): Promise<void> {
    // Read before the loop: removing the limited replies changes the messages that this value is
    // computed from.
    const wasNothingToCompact = nothingToCompact.value
    const questions: ChatMessage[] = []
    let isLatest = true
    try {
      // Goes backwards from the newest message and stops at the first that isn't an empty, limited
      // reply. Each round relies on `removeExchange` having taken the last one away.
      for (let last = messages.value.at(-1); last && isEmptyLimited(last); last = messages.value.at(-1), isLatest = false) {
        // The service's latest turn can stand in for an unknown id only in the first round. After
        // that, an older reply without an id ends the loop, lest a wrong turn be deleted.
        const turn = last.turnId ?? (isLatest ? await lastTurnId() : undefined)
        if (turn === undefined) break
        await deleteTurn(turn)
        const question = chats.removeExchange(chat.id, last)
        // Newest comes first here, so putting each at the front restores the order asked: Q2, then
        // Q1, gives [Q1, Q2].
        if (question) questions.unshift(question)
      }
    } catch (failure) {
      // Questions taken back before the failure are still restored below, as their turns are
      // already gone.
      console.error('[ChatScreen] delete limited turn:', failure)
    }
    const merged = mergeQuestions(questions)
    if (merged) restore(merged)
    if (!wasNothingToCompact) await compactContext()
  }

  async function deleteRefusedTurn(reply: ChatMessage): Promise<void> {
    try {
      const turn = reply.turnId ?? await lastTurnId()
      // Thrown to reach the same toast as a failed request; nothing has been removed by then.
      if (turn === undefined) throw new Error('unknown turn')
      await deleteTurn(turn)
    } catch (failure) {
      console.error('[ChatScreen] delete turn:', failure)
      toast.add({ title: t('composer.toasts.turnNotDeleted'), color: 'error' })
      return
    }
    const question = chats.removeExchange(chat.id, reply)
    if (question) startEdit(question)
  }

  async function lastTurnId(): Promise<number | undefined> {
    const { data } = await $fetch<{ data: ChatTurn[] }>(`/chats/${chat.id}/turns`, buildApiOptions())
    return data.at(-1)?.id
  }

  async function deleteTurn(turn: number): Promise<void> {
    await $fetch(`/chats/${chat.id}/turns/${turn}`, buildApiOptions({ method: 'DELETE' }))
  }

  return {
    autoCompaction, contextThresholds, chatContext, canCompact, lastContextLimited, nothingToCompact, contextFull,
    switchWarnDismissed, modelSwitchWarn, setAutoCompaction, compactContext, compactFullChat, deleteRefusedTurn,
  }
}
