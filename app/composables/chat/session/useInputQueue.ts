import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { lastReply, type useSending } from '~/composables/chat/session/useSending'
import type { useStickToBottom } from '~/composables/feed/useStickToBottom'
import type { QueuedInput } from '~/utils/chat/records'

/** Texts that the user adds while a reply runs, until each has found its place. */
export function useInputQueue({ chat, stream, messages, toast, t }: SessionScene, { mode, sending, sendHint }: ReturnType<typeof useSending>, { returnToInput }: ReturnType<typeof useComposerReturn>, list: ReturnType<typeof useStickToBottom>) {
  const hasQueue = () => Boolean(stream.queuedInputs.value[chat.id]?.length)
  let hasLeft = false
  onScopeDispose(() => { hasLeft = true })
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
  async function settleQueue(): Promise<void> {
    const reply = lastReply(messages.value)
    const isWaiting = reply?.interrupted && !reply.retryable && stream.pendingPermissions.value[chat.id]
    if (!hasQueue() || isWaiting) return
    const inputs = await stream.unusedInputs(chat.id)
    if (hasLeft || !inputs.length) return
    stream.forget(chat.id, inputs.map(({ id }) => id))
    // By now another reply may run.
    if (mode.value === 'stop') void injectMessage(joined(inputs))
    else if (reply?.retryable || reply?.interrupted) returnToInput(joined(inputs))
    else void sendHint(joined(inputs))
  }

  watch(mode, (next) => {
    if (next === 'send') void settleQueue()
    else if (hasQueue()) void stream.reinjectQueued(chat.id)
  })

  return { injectAvailable, injectMessage, withdrawQueue, settleQueue }
}

function joined(inputs: QueuedInput[]): string {
  return inputs.map(({ text }) => text).join('\n\n')
}
