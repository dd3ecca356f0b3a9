/*
 * Builds one open chat from its record and joins the parts into the single object that a screen
 * binds to. The record's turns go into the message buffer first; then each part is set up on a
 * shared scene, in the order in which they need one another. Mounting opens the channel, catches
 * up with the service and sends a message carried over from another screen; unmounting closes what
 * was opened. The buffer lives in the chats store, so a chat that is opened again still has its
 * messages.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { useAssistantPreferences } from '~/composables/assistants/useAssistantPreferences'
import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { CHAT_ARTIFACTS_KEY, CHAT_COMPUTER_KEY, CHAT_UUID_KEY, type SessionScene, STEPS_PANEL_KEY } from '~/composables/chat/session/scene'
import { useChatHead } from '~/composables/chat/session/useChatHead'
import { useComposerReturn } from '~/composables/chat/session/useComposerReturn'
import { useContextSpace } from '~/composables/chat/session/useContextSpace'
import { useImages } from '~/composables/chat/session/useImages'
import { useInputQueue } from '~/composables/chat/session/useInputQueue'
import { usePanels } from '~/composables/chat/session/usePanels'
import { usePermissions } from '~/composables/chat/session/usePermissions'
import { useSelections } from '~/composables/chat/session/useSelections'
import { useSending } from '~/composables/chat/session/useSending'
import { useUnsentTexts } from '~/composables/chat/session/useUnsentTexts'
import { useChatChannel } from '~/composables/chat/useChatChannel'
import { useFolderCheckpoints } from '~/composables/chat/useFolderCheckpoints'
import { useVeskStream } from '~/composables/chat/useVeskStream'
import { useInputCache } from '~/composables/composer/useInputCache'
import { useChatPagination } from '~/composables/feed/useChatPagination'
import { useJumpToTurn } from '~/composables/feed/useJumpToTurn'
import { useQuoteSelection } from '~/composables/feed/useQuoteSelection'
import { useStickToBottom } from '~/composables/feed/useStickToBottom'
import { isCodeBridgeEnabled } from '~/composables/service/buildFacts'
import { useUserState } from '~/composables/service/useUserState'
import { useAppStore } from '~/stores/app'
import { useChatsStore } from '~/stores/chats'
import { useDevicesStore } from '~/stores/devices'
import { collectArtifactVersions, listSharedArtifacts } from '~/utils/chat/artifacts'
import { isChatActivityDone } from '~/utils/chat/constants'
import type { ChatMessage, ChatRecord, Citation } from '~/utils/chat/records'
import { latestContext, turnLabels } from '~/utils/chat/session'
import { turnsToMessages } from '~/utils/chat/turns'
import { type ComposerInput, defaultComposerInput } from '~/utils/composer/input'
import { folderAccessMode } from '~/utils/devices/access'
import { join } from '~/utils/kit/join'

export interface ChatSessionProps {
  chat: ChatRecord
  /** Where a new chat with this assistant starts. */
  newChatTo?: string
  /** Inside another screen: nothing beside the chat. */
  embedded?: boolean
  /** Shown to somebody else than its owner: no channel, no read marks. */
  external?: boolean
  /** Without page head, document preview and carried message. */
  headless?: boolean
}

export type ChatSession = ReturnType<typeof useChatSession>

/** One open chat: all that its screen shows, in either design, and all that its user does. */
export function useChatSession(props: ChatSessionProps) {
  const { chat } = props
  const chats = useChatsStore()
  const user = useUserState()
  const stream = useVeskStream()
  const currentAssistant = useCurrentAssistant()
  currentAssistant.data.value = chat.assistant
  currentAssistant.initialized.value = true

  // Has to run before the parts below: some read the messages during setup, such as
  // useUnsentTexts, and usePanels takes the apps already in the history as its starting point.
  const wasOpenBefore = takeHistory(chat, stream)
  // Read through the store at each change, so a buffer that is replaced is picked up too. A chat
  // without a buffer counts as empty.
  const messages = computed(() => chats.messages[chat.id]?.messages ?? [])
  const sessionState = reactive({ input: inputOf(chat) })
  // The parts share these very objects: a change to the input or the record in one of them is seen
  // by the others.
  const scene: SessionScene = { chat, isEmbedded: props.embedded ?? false, chats, stream, messages, sessionState, toast: useToast(), t: useNuxtApp().$i18n.t }

  const list = useStickToBottom(() => messages.value)
  const pagination = useChatPagination(chat, list.scroll, list.scrollY, () => messages.value)
  const chatJump = useJumpToTurn({ ...list, ...pagination, messages: () => messages.value })
  const composer = useComposerReturn(scene)
  const selections = useSelections(scene)
  // The order matters: sending needs the selections and the composer, and permissions, queue,
  // context space and panels need sending.
  const sending = useSending(scene, selections, composer, list)
  const permissions = usePermissions(scene, selections, sending)
  const queue = useInputQueue(scene, sending, composer, list)
  useUnsentTexts(scene)
  const contextSpace = useContextSpace(scene, sending, composer, list)
  const panels = usePanels(scene, sending)
  const images = useImages(scene)
  const { chatTitle } = useChatHead(scene, { newChatTo: props.newChatTo, isHeadless: props.headless ?? false })

  // ── Quotes ──
  const quote = ref<string | null>(null)
  const canQuote = computed(() => chat.assistant !== null && !user.value.view_mode)
  const { selection: quoteSelection, take: takeQuoteSelection } = useQuoteSelection(list.scroll)
  function quoteSelected() {
    // Without a selection the earlier quote stays, so an empty grab does not erase it.
    quote.value = takeQuoteSelection() || quote.value
  }

  // ── What the screen binds ──
  const chatInputRef = ref<HTMLElement | { $el: HTMLElement } | null>(null)
  const messagesListRef = ref<HTMLElement | null>(null)
  // Runs when the composer or the list changes its size. It moves to the end only while the user
  // follows it, so reading further up is not disturbed.
  const followEnd = () => { if (list.stickToBottom.value) list.scrollToBottomSoon() }
  useResizeObserver(computed(() => elementOf(chatInputRef.value)), followEnd)
  useResizeObserver(messagesListRef, followEnd)

  const chatArtifacts = computed(() => collectArtifactVersions(messages.value))
  provide(CHAT_UUID_KEY, chat.id)
  provide(CHAT_ARTIFACTS_KEY, chatArtifacts)
  // True only for a cloud chat without a chosen device. It is computed, so choosing a device takes
  // effect without a new setup.
  provide(CHAT_COMPUTER_KEY, computed(() => !sessionState.input.options.device_id && chat.workspace_mode === 'cloud'))
  provide(STEPS_PANEL_KEY, !props.embedded)

  // ── Coming and going ──
  const chatEcho = useChatChannel(chat.id, stream)
  const folderCheckpoints = useFolderCheckpoints()
  const inputCache = useInputCache()
  // Hidden tabs leave the chat unread; the listener for visibility below makes up for it when the
  // user returns.
  const markReadWhenVisible = () => { if (document.visibilityState === 'visible') void chats.markRead(chat.id) }
  const isOwn = !props.external

  onMounted(() => {
    if (sessionState.input.options.device_id) void folderCheckpoints.load(chat.id)
    if (isOwn) {
      chatEcho.subscribe()
      void chats.markRead(chat.id)
    }
    // Not awaited, so a slow network delays neither the carried message nor the scrolling.
    void comeBack()
    if (!props.headless) sendCarriedInput()
    list.stickToBottom.value = true
    list.scrollToBottomSoon()
    if (!props.headless) void chatJump.consumeQuery()
  })
  if (isOwn) useEventListener(document, 'visibilitychange', markReadWhenVisible)
  // Applies to a chat shown to others as well, since it concerns the stream and not the read mark.
  useEventListener(window, 'online', () => void comeBack())
  // A video can end after its turn did, so the end of the turn alone would not cover it. The mark
  // waits until the user is present.
  watch(sending.videoGenerating, (isGenerating) => { if (!isGenerating && isOwn) chatEcho.markReadWhenPresent() })

  onBeforeUnmount(() => {
    if (!props.headless) panels.documentPreview.close()
    // Comes before the early return, because a chat shown to somebody else has a stream to end
    // too, though no channel.
    stream.abort()
    if (!isOwn) return
    chatEcho.leave()
    // The activity is taken from the chats list, not from the record. Leaving in the middle of a
    // reply sets no read mark, so its result can still show up as unread.
    if (isChatActivityDone(chats.chats.find(({ id }) => id === chat.id)?.activity)) markReadWhenVisible()
  })

  /** Takes up what was going on, or was left undone, while nobody looked or the network was away. */
  async function comeBack() {
    // A buffer kept from an earlier visit may lack turns written since, so it is compared with the
    // history; a freshly filled one only has to find a running reply. The choice is made at setup
    // and stays the same for later returns of the network.
    await (wasOpenBefore ? stream.syncWithHistory(chat.id) : stream.reconnect(chat.id))
    // Checked after the await: if a reply was found, or the carried message started one, the queue
    // is left alone and settles when the chat comes to rest.
    if (sending.mode.value === 'send') await queue.settleQueue()
  }

  /** The message that this chat was started with. */
  function sendCarriedInput() {
    const carried = inputCache.value
    // A message meant for another chat stays in the cache for it. One without a chat id is taken
    // by whichever chat mounts first.
    if (!carried || (carried.chatId && carried.chatId !== chat.id)) return
    // Emptied before sending, so that mounting again does not send the message a second time.
    inputCache.value = null
    // The composer takes over the carried choices, so the next message starts with the same models
    // and devices. A missing policy becomes 'auto'.
    Object.assign(sessionState.input.options, { ...carried.options, policy: carried.options.policy ?? 'auto' })
    void sending.sendMessage(carried)
  }

  // Several names lead to one function: veskReconnect, veskNotifyTurnCompleted and
  // veskFinalizeFromHistory are all stream.reconnect, so a change there affects the callers of all
  // three.
  return join({
    veskSend: stream.send, veskReconnect: stream.reconnect, veskRetry: stream.retry, veskContinue: stream.continueTurn, veskCompact: stream.compact,
    veskInject: stream.inject, veskReinject: stream.reinjectQueued, veskWithdraw: stream.withdrawQueued, veskAbort: stream.abort, veskStop: stream.stop,
    veskIsConnected: stream.isConnected, veskResume: stream.resume, veskNotifyTurnCompleted: stream.reconnect,
    veskFinalizeFromHistory: stream.reconnect, veskReleasePending: stream.releasePending,
    queuedInputs: stream.queuedInputs, takeQueuedInputs: stream.takeQueuedInputs,
    pendingPermissions: stream.pendingPermissions, stoppingChats: stream.stoppingChats, seedPending: stream.seedPending,

    newChatTo: props.newChatTo, chatsStore: chats, appStore: useAppStore(), userState: user, inputCache, chat, assistant: chat.assistant,
    currentAssistant, initialized: currentAssistant.initialized, devicesStore: useDevicesStore(), codeBridgeEnabled: isCodeBridgeEnabled(), folderCheckpoints,
    folderChatId: computed(() => (sessionState.input.options.device_id ? chat.id : undefined)),

    sessionState, quote, canQuote, quoteSelection, takeQuoteSelection, quoteSelected, chatInputRef,
    messages, chatArtifacts, messageUids, messageKey,
    turnLabels: computed(() => turnLabels(messages.value)),
    sharedFiles: computed(() => listSharedArtifacts(messages.value)),
    citations: shallowRef<Citation[] | null>(null),
    feedbackChatId: computed(() => (chat.assistant?.slug === 'chat' && !user.value.view_mode && !chat.scheduled_run ? chat.id : undefined)),
    scheduledRun: Boolean(chat.scheduled_run),
    previewHints: computed(() => scene.isEmbedded && !messages.value.length && Boolean(chat.assistant?.hints.length)),

    chatJump, jumpView: chatJump.jumpView, messagesListRef, chatEcho, markReadWhenVisible, chatTitle,
  }, selections, composer, permissions, sending, queue, contextSpace, panels, images, list, pagination)
}

/** Puts the turns that came with the record into the chat's buffer; says whether the chat was open before. */
function takeHistory(chat: ChatRecord, stream: ReturnType<typeof useVeskStream>): boolean {
  const chats = useChatsStore()
  const turns = chat.turns ?? []
  // Read before the fill below, which would make a first visit look like a return.
  const wasOpenBefore = chats.messages[chat.id]?.wasFilled ?? false
  chats.fill(chat.id, turnsToMessages(turns))
  chats.setContext(chat.id, latestContext(turns))
  // Only the last turn can still wait for a permission. A chat without turns passes undefined.
  stream.seedPending(chat.id, turns.at(-1)?.permission_requests)
  // From here on the buffer holds the history; the emptied record keeps no second copy that could
  // grow stale.
  chat.turns = []
  return wasOpenBefore
}

/** A new message with the chat's last choices. */
function inputOf(chat: ChatRecord): ComposerInput {
  const preferences = useAssistantPreferences().of(chat.assistant)
  const input = defaultComposerInput(chat.assistant, chat.last_used_llm_model_id, chat.last_used_image_generator_id, preferences, chat.last_used_video_generator_id)
  // Laid over the defaults, so the chat's stored folder and browser win. The fallbacks match the
  // starting keys in useSelections; with others, merely opening a chat could count as a change to
  // be saved.
  Object.assign(input.options, {
    device_id: chat.device_id ?? null,
    workspace_id: chat.workspace_id ?? null,
    policy: folderAccessMode(chat.device_policy).value,
    browser_device_id: chat.browser_device_id ?? null,
    browser_policy: chat.browser_policy ?? 'act',
  })
  return { ...input, chatId: chat.id }
}

/**
 * Keyed weakly, so an entry goes away with its message. The counter serves the whole module, which
 * keeps keys distinct between chats.
 */
const messageUids = new WeakMap<ChatMessage, string>()
let lastUid = 0

/** Stays the same while a message learns its id or grows. */
function messageKey(message: ChatMessage): string | number {
  if (message.id) return message.id
  // The reactive proxy and the plain object are different map keys. Unwrapped, both lead to the
  // same entry: the first message without an id gets "uid-1" and keeps that entry when asked
  // through either.
  const known = toRaw(message)
  if (!messageUids.has(known)) messageUids.set(known, `uid-${++lastUid}`)
  return messageUids.get(known)!
}

function elementOf(bound: HTMLElement | { $el: HTMLElement } | null): HTMLElement | null {
  // A template ref to a component gives an instance, whose root is in $el; a plain element or null
  // is passed through. The resize observer needs the element itself.
  return bound && '$el' in bound ? bound.$el : bound
}
