/*
 * Sends questions and repeats or continues replies, and derives from the messages whether the chat
 * can send or only stop. sendMessage puts the question and an empty reply into the list, then
 * hands the stream the input together with the pending save of folder and browser. If a video
 * request awaits its confirmation, the message is held instead, until sendHeld sends it or
 * backToVideoRequest returns it to the composer. Retry and continue reuse the existing exchange
 * and take the models now chosen in the composer.
 */
import { cloneFnJSON } from '@vueuse/core'
import type { SessionScene } from '~/composables/chat/session/scene'
import type { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import type { useSelections } from '~/composables/chat/session/useSelections'
import { clearBlockedQuestion } from '~/composables/feed/blockedQuestion'
import type { useStickToBottom } from '~/composables/feed/useStickToBottom'
import { scrollBehavior } from '~/composables/kit/springs'
import { useVideoRequestsStore } from '~/stores/videoRequests'
import type { MessagePart } from '~/utils/chat/records'
import { messageText, newQuestion, newReply } from '~/utils/chat/reply'
import { questionOf } from '~/utils/chat/stored-reply'
import type { ChatSessionOptions, ComposerInput } from '~/utils/composer/input'

/** A message with the options it is sent with. */
export type SendRequest = Pick<ComposerInput, 'message' | 'options'>

/** Sending, and trying again, in an open chat. */
export function useSending(scene: SessionScene, selections: ReturnType<typeof useSelections>, { startEdit }: ReturnType<typeof useComposerReturn>, list: ReturnType<typeof useStickToBottom>) {
  const { chat, chats, stream, messages, sessionState, toast, t } = scene
  const videoRequests = useVideoRequestsStore()
  /** Between the click and the question's place in the list. */
  const sending = ref(false)
  const legacyDismissed = ref(false)
  const heldSend = shallowRef<{ request: SendRequest; videoRequestId: string } | null>(null)

  const videoGenerating = computed(() => Boolean(videoRequests.generatingIn(chat.id)))
  const streaming = computed(() => sending.value || messages.value.some(({ role, streaming }) => role === 'assistant' && streaming))
  // A running video blocks sending as well, even when no reply is being written.
  const mode = computed<'send' | 'stop'>(() => (streaming.value || videoGenerating.value ? 'stop' : 'send'))

  async function sendMessage(request: SendRequest, force = false): Promise<void> {
    // A message that comes while something runs is dropped here without a notice; callers that
    // must not lose a text check the mode first.
    if (mode.value !== 'send') return
    // With force the waiting video request is not looked up; otherwise a held message would be
    // held again when sendHeld sends it.
    const awaiting = force ? undefined : videoRequests.awaitingIn(chat.id)
    if (awaiting) {
      // The request is kept with its own options, so later changes in the composer do not alter
      // what is sent.
      heldSend.value = { request, videoRequestId: awaiting.id }
      return
    }
    legacyDismissed.value = true
    list.stickToBottom.value = true
    sending.value = true
    chats.clearRetryable(chat.id)
    chats.dropBlocked(chat.id)
    clearBlockedQuestion(chat.id)
    chats.touchChat(chat.id)

    const { content } = request.message
    // The question must come before its reply, since the list keeps the order in which messages
    // are pushed.
    chats.push(chat.id, newQuestion(content, new Date().toISOString()))
    chats.push(chat.id, newReply())
    sending.value = false
    list.scrollToBottomSoon()

    const { options } = request
    // Not awaited here: the question is on screen at once, and the stream receives the promise to
    // wait on.
    const saved = selections.persistSelections(options)
    rememberLastUsed(options)
    await stream.send(chat.id, { input: content, llm_model_id: options.model_id, image_generator_id: options.image_generator_id, video_generator_id: options.video_generator_id }, saved)
    void videoRequests.refreshAwaiting(chat.id)
  }

  function rememberLastUsed(options: ChatSessionOptions = sessionState.input.options) {
    // An empty choice is stored as null, whether it was undefined, an empty string or 0.
    chat.last_used_llm_model_id = options.model_id || null
    chat.last_used_image_generator_id = options.image_generator_id || null
    chat.last_used_video_generator_id = options.video_generator_id || null
  }

  function sendHint(text: string): Promise<void> {
    const content: MessagePart[] = [{ type: 'text', text }]
    // A JSON copy, so that the message does not share its options with the reactive composer
    // state.
    return sendMessage({ message: newQuestion(content, new Date().toISOString()), options: cloneFnJSON(sessionState.input.options) })
  }

  async function sendHeld(): Promise<void> {
    const held = heldSend.value
    // Cleared before the await, so a second click finds nothing to send.
    heldSend.value = null
    if (held) await sendMessage(held.request, true)
  }

  /** Not yet: first the film that waits for its confirmation. */
  function backToVideoRequest(scroll = true) {
    const held = heldSend.value
    heldSend.value = null
    if (!held) return
    startEdit(held.request.message)
    // The message is back in the composer by now; without scrolling, the list keeps following its
    // end as before.
    if (!scroll) return
    // Following is switched off first, or the next growth of the list would pull the view away
    // from the video request.
    list.stickToBottom.value = false
    document.querySelector(`[data-video-request="${CSS.escape(held.videoRequestId)}"]`)?.scrollIntoView({ behavior: scrollBehavior(), block: 'center' })
  }

  async function stopMessage(): Promise<void> {
    // When only a video runs there is no reply to stop, so the user just gets a notice and the
    // stream is not called.
    if (!streaming.value && videoGenerating.value) {
      toast.add({ title: t('composer.toasts.videoRuns'), color: 'neutral' })
    } else if (!await stream.stop(chat.id)) {
      toast.add({ title: t('composer.toasts.replyRuns'), color: 'error' })
    }
  }

  async function retryMessage(): Promise<void> {
    // A second click comes before the button is gone.
    if (streaming.value) return
    const reply = messages.value.findLast(({ retryable }) => retryable)
    const question = reply && questionOf(messages.value, reply)
    // A question that an update of the service turned away waits in the composer as well.
    const { message } = sessionState.input
    // Emptied only if the composer still holds exactly this question, which would otherwise wait
    // there for a second sending. Any other draft stays. The question is looked up before
    // replaceRetryable touches the list.
    if (question && messageText(question) === messageText(message)) message.content = [{ type: 'text', text: '' }]
    chats.replaceRetryable(chat.id)
    chats.touchChat(chat.id)
    rememberLastUsed()
    const { model_id: modelId, image_generator_id: imageGeneratorId, video_generator_id: videoGeneratorId } = sessionState.input.options
    await stream.retry(chat.id, { modelId, imageGeneratorId, videoGeneratorId })
  }

  async function continueMessage(): Promise<void> {
    chats.touchChat(chat.id)
    rememberLastUsed()
    const { model_id: modelId, image_generator_id: imageGeneratorId } = sessionState.input.options
    await stream.continueTurn(chat.id, { modelId, imageGeneratorId })
  }

  /** Another model may not refuse. */
  async function switchModelAfterRefusal(model: number): Promise<void> {
    // Must be set before the call, because continueMessage reads the model from these options.
    sessionState.input.options.model_id = model
    await continueMessage()
  }

  // Offers nothing unless the assistant lets the user choose a model, and leaves out the model
  // used last.
  const refusalModels = computed(() => (chat.assistant?.model_selector_shown ? chat.assistant.chat_models.filter(({ id }) => id !== chat.last_used_llm_model_id) : []))

  return {
    mode, sending, streaming, videoGenerating, videoRequests, legacyDismissed, heldSend, sendHeld, backToVideoRequest,
    sendMessage, sendHint, stopMessage, retryMessage, continueMessage, switchModelAfterRefusal, refusalModels, rememberLastUsed,
  }
}
