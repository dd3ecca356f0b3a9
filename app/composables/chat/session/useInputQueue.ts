/*
 * Feeds texts typed during a running reply to the stream, and finds a place for those left over
 * once the chat comes to rest. A text enters through injectMessage; whenever the mode turns to
 * stop with texts still queued, reinjectQueued is called for them. When isAtRest becomes true,
 * settleQueue asks the stream which texts went unused and joins them into one new question, or
 * hands them to the composer if the reply failed or was interrupted.
 */
import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import type { useSending } from '~/composables/chat/session/useSending'
import type { useStickToBottom } from '~/composables/feed/useStickToBottom'
import type { QueuedInput } from '~/utils/chat/records'
import { lastReply } from '~/utils/chat/session'

/** Texts that the user adds while a reply runs, until each has found its place. */
export function useInputQueue({ chat, stream, messages, toast, t }: SessionScene, { mode, sending, sendHint }: ReturnType<typeof useSending>, { returnToInput }: ReturnType<typeof useComposerReturn>, list: ReturnType<typeof useStickToBottom>) {
  const hasQueue = () => Boolean(stream.queuedInputs.value[chat.id]?.length)
  let hasLeft = false
  // settleQueue may still be awaiting the stream when the scope ends; this flag then keeps it from
  // forgetting or sending anything.
  onScopeDispose(() => { hasLeft = true })
  const injectAvailable = computed(() => mode.value === 'stop' && !sending.value && Boolean(lastReply(messages.value)?.streaming))

  async function injectMessage(text: string): Promise<void> {
    list.stickToBottom.value = true
    await stream.inject(chat.id, text)
  }

  async function withdrawQueue(): Promise<void> {
    const withdrawn = await stream.withdrawQueued(chat.id)
    // Only a falsy result counts as a failure. An empty list gives neither a toast nor a text.
    if (!withdrawn) toast.add({ title: t('composer.toasts.queueStays'), color: 'error' })
    else if (withdrawn.length) returnToInput(joined(withdrawn))
  }

  /** Nothing runs, and nothing waits for a permission. */
  const isAtRest = computed(() => {
    const reply = lastReply(messages.value)
    return mode.value === 'send' && !(reply?.interrupted && !reply.retryable && stream.pendingPermissions.value[chat.id])
  })

  /** The reply has ended without these texts: they become the next question, or go back where they can be changed. */
  async function settleQueue(): Promise<void> {
    if (!hasQueue() || !isAtRest.value) return
    const isWanted = () => !hasLeft && isAtRest.value
    const unused = await stream.findUnused(chat.id, isWanted)
    const inputs = stream.queuedInputs.value[chat.id]?.filter(({ id }) => unused.has(id)) ?? []
    // A new reply may have begun during the await, so the state is tested again before the queue
    // is touched.
    if (!isWanted() || !inputs.length) return
    // Forgotten before they are passed on, so that a later settling does not find the same texts
    // again.
    stream.forget(chat.id, inputs.map(({ id }) => id))
    const reply = lastReply(messages.value)
    if (reply?.retryable || reply?.interrupted) returnToInput(joined(inputs))
    else void sendHint(joined(inputs))
  }

  watch(isAtRest, (isResting) => { if (isResting) void settleQueue() })
  watch(mode, (next) => { if (next === 'stop' && hasQueue()) void stream.reinjectQueued(chat.id) })

  return { injectAvailable, injectMessage, withdrawQueue, settleQueue }
}

function joined(inputs: QueuedInput[]): string {
  return inputs.map(({ text }) => text).join('\n\n')
}
