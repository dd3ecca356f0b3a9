import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { lastReply, type useSending } from '~/composables/chat/session/useSending'
import type { useStickToBottom } from '~/composables/feed/useStickToBottom'
import type { QueuedInput } from '~/utils/chat/records'

/** Texts that the user adds while a reply runs, until each has found its place. */
export function useInputQueue({ chat, stream, messages, toast, t }: SessionScene, { mode, sending, sendHint }: ReturnType<typeof useSending>, { returnToInput }: ReturnType<typeof useComposerReturn>, list: ReturnType<typeof useStickToBottom>) {
  const hasQueue = () => Boolean(stream.queuedInputs.value[chat.id]?.length)
  const injectAvailable = computed(() => mode.value === 'stop' && !sending.value && Boolean(lastReply(messages.value)?.streaming))

  async function injectMessage(text: string): Promise<void> {
    list.stickToBottom.value = true
    await stream.inject(chat.id, text)
  }

  async function withdrawQueue(): Promise<void> {
    const withdrawn = await stream.withdrawQueued(chat.id)
    if (!withdrawn) toast.add({ title: t('composer.toasts.queueStays'), color: 'error' })
    else if (withdrawn.length) returnToInput(joined(withdrawn))
  }

  /** The reply has ended without these texts: they become the next question, or go back where they can be changed. */
  function settleQueue() {
    const reply = lastReply(messages.value)
    const isWaiting = reply?.interrupted && !reply.retryable && stream.pendingPermissions.value[chat.id]
    if (!hasQueue() || isWaiting) return
    const text = joined(stream.takeQueuedInputs(chat.id))
    if (reply?.retryable || reply?.interrupted) returnToInput(text)
    else void sendHint(text)
  }

  watch(mode, (next) => {
    if (next === 'send') settleQueue()
    else if (hasQueue()) void stream.reinjectQueued(chat.id)
  })

  return { injectAvailable, injectMessage, withdrawQueue, settleQueue }
}

function joined(inputs: QueuedInput[]): string {
  return inputs.map(({ text }) => text).join('\n\n')
}
