/*
 * Wires the stream client to this app: requests, chat store, shared state, account and translation
 * all reach it as one object of dependencies. Each call builds a new client, but the useState
 * records and the maps of the page are shared, so clients on the same page see the same chats
 * underway. Most dependencies are functions that look up the token, the user or the shell when
 * called, so the client works with current values and not with those of its creation.
 */
import { appThemeHeader } from '~/composables/apps/appTheme'
import { useChatRequests } from '~/composables/service/chatServiceRequests'
import { useFolderCheckpoints } from '~/composables/chat/useFolderCheckpoints'
import { readComposerDraft, saveComposerDraft } from '~/composables/composer/drafts'
import { refreshSystemStatus, useSystemStatus } from '~/composables/service/systemStatus'
import { buildApiOptions, useApiToken } from '~/composables/service/requestOptions'
import { useShell } from '~/composables/look/useShell'
import { useUserState } from '~/composables/service/useUserState'
import { useChatsStore } from '~/stores/chats'
import type { ChatTurn, QueuedInput } from '~/utils/chat/records'
import { systemClock } from '~/utils/chat/stream/clock'
import type { ChatService, ChatStore, ChatTable, PendingPermissions, SharedChatState, StreamDependencies } from '~/utils/chat/stream/dependencies'
import { isMaintenance } from '~/utils/chat/stream/send-failure'
import { createStreamClient } from '~/utils/chat/stream/stream-client'

/** The chat engine on this page: its store, its service and its user. */
export function useVeskStream() {
  const pendingPermissions = useState<Record<string, PendingPermissions>>('vesk-pending-permissions', () => ({}))
  const stoppingChats = useState<Record<string, true>>('vesk-stopping', () => ({}))
  const queuedInputs = useState<Record<string, QueuedInput[]>>('vesk-queued-inputs', () => ({}))
  const dependencies: StreamDependencies = {
    service: useChatService(),
    store: useChatStore(),
    shared: { ...pageTables, pendingPermissions: tableOf(pendingPermissions), stopping: tableOf(stoppingChats), queuedInputs: tableOf(queuedInputs) },
    clock: systemClock,
    random: Math.random,
    account: useAccount(),
    translate: useNuxtApp().$i18n.t as StreamDependencies['translate'],
    serviceAway: useDraftKeeper(),
    folderFilesChanged: useFolderCheckpoints().load,
  }
  // These are the very states behind the client's tables: what it writes there shows here at once,
  // and the other way round.
  return { ...createStreamClient(dependencies), dependencies, pendingPermissions, stoppingChats, queuedInputs }
}

// It lives as long as the page. Nothing of it shows, so it needs no reactive state; but what a reload needs hangs on doubts.
const pageTables: Pick<SharedChatState, 'sending' | 'adding' | 'readers' | 'pausedCalls' | 'doubted'> = {
  sending: new Map(), adding: new Map(), readers: new Map(), pausedCalls: new Map(), doubted: shallowReactive(new Map()),
}

/**
 * Lets the client use a reactive record like a map, without knowing of Vue.
 */
function tableOf<T>(state: Ref<Record<string, T>>): ChatTable<T> {
  return {
    get: (chat) => state.value[chat],
    set: (chat, value) => {
      // Setting undefined removes the key instead of keeping an empty entry: from { a: 1, b: 2 },
      // setting a to undefined leaves { b: 2 }. The record is replaced and not changed in place.
      const { [chat]: _, ...others } = state.value
      state.value = value === undefined ? others : { ...others, [chat]: value }
    },
  }
}

function useChatService(): ChatService {
  const { urlOf } = useChatRequests()
  const token = useApiToken()
  const { shell } = useShell()
  // Read for each request, so a renewed token counts from the next one on.
  const authorization = () => ({ Authorization: `Bearer ${token.value ?? ''}` })
  // Spreading false adds nothing, so the theme header goes along only with the shell called next.
  const design = () => ({ 'X-Vesk-Design': shell.value, ...(shell.value === 'next' && appThemeHeader()) })
  return {
    // Plain fetch resolves with the response even for an error status, so the caller has to check
    // it. Without a body there is no content type either, and JSON.stringify(undefined) leaves the
    // request empty. Only messages and resume carry the design headers.
    post: (chat, path, body, signal) => fetch(urlOf(chat, path), {
      method: 'POST',
      headers: {
        ...authorization(),
        ...(body !== undefined && { 'Content-Type': 'application/json' }),
        ...((path === 'messages' || path === 'resume') && design()),
      },
      body: JSON.stringify(body),
      signal,
    }),
    stream: (chat, signal) => fetch(urlOf(chat, 'stream'), { headers: authorization(), signal }),
    // Unlike the two above, $fetch parses the answer and rejects on an error status.
    turns: async (chat, signal) => (await $fetch<{ data: ChatTurn[] }>(`/chats/${chat}/turns`, buildApiOptions({ signal }))).data,
  }
}

function useChatStore(): ChatStore {
  const chats = useChatsStore()
  return {
    messages: (chat) => chats.init(chat).messages,
    assistantStream: chats.assistantStream,
    push: chats.push,
    catchUp: chats.catchUp,
    renameChat: chats.renameChat,
    setActivity: chats.setActivity,
    setContext: chats.setContext,
    refreshAfterTurn: chats.refreshAfterTurn,
  }
}

function useAccount(): StreamDependencies['account'] {
  const user = useUserState()
  return () => {
    const { is_guest, view_mode, package: plan, organization } = user.value
    // A plan, an organization, view mode or being a guest each rule out subscribing; only a user
    // with none of the four may.
    return { isGuest: is_guest, maySubscribe: !is_guest && !view_mode && !plan && !organization, hasOrganization: Boolean(organization) }
  }
}

/** A message that an update of the service turned away waits in the composer. */
function useDraftKeeper(): StreamDependencies['serviceAway'] {
  // Fetched during setup, because the function below runs later, outside of it.
  const status = useSystemStatus()
  // Its author may have gone to another chat by then, or written more.
  const path = location.pathname
  return async (_, failure, question) => {
    // The order of the spread matters: the nulls only fill in for a status that isn't there yet,
    // known values replace them, and updating is true in either case. Any other failure says
    // nothing certain about an update, so the status is asked for first.
    if (isMaintenance(failure)) status.value = { message: null, started_at: null, ...status.value, updating: true }
    else await refreshSystemStatus(status)
    // The question goes before what has been typed since: "A" and a draft "B" become "A", a blank
    // line and "B". An empty draft is filtered out and leaves no blank line behind.
    if (status.value?.updating) saveComposerDraft([question, readComposerDraft(path)].filter(Boolean).join('\n\n'), path)
  }
}
