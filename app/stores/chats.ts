/*
 * Keeps the chat list, the balance and the context usage of open chats in step with the service,
 * while local changes and pushed values arrive in between. Every load notes the time before it
 * asks; local changes are stamped in a shared record, and the merge gets both, so it can tell
 * which side is newer. First pages pass through takeFirstPage, later ones through loadPageAfter,
 * which needs a first page to have been taken. Changes to a chat mostly go through change(), and
 * many are mirrored into the groups store, which holds chats of its own. The balance follows the
 * same rule with a single stamp.
 */
import { defineStore } from 'pinia'
import { useChatRecord } from '~/composables/chat/loadChatRecord'
import { useChatBuffers } from '~/composables/chat/useChatBuffers'
import { useChatList } from '~/composables/sidebar/useChatList'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useSchedulesStore } from '~/stores/schedules'
import type { ChatContextUsage } from '~/utils/chat/records'
import { appendPage, type ChatSummary, mergeFirstPage, noLocalChanges, placeByPin } from '~/utils/sidebar/chat-list'
import { type ChatActivity, isChatActivityDone } from '~/utils/chat/constants'
import { joinRunning } from '~/utils/kit/join-running'
import { isServiceDown, requestStatus } from '~/utils/service/request-status'

interface ListAnswer { data?: ChatSummary[]; last_chat_id?: string | null }

/** What is left to spend, as the profile and the realtime channel tell it. */
export interface BalanceRecord { balance?: number | null; extra_balance?: number | null; extra_balance_usable?: boolean | null }

/**
 * Indexed by the attempt that failed: two entries mean at most three requests for one page. A
 * retry after a vanished cursor uses up an attempt, too, though it doesn't wait.
 */
const RETRY_WAITS = [1000, 3000]

/**
 * The user's chats and the messages of the open ones. Changes show at once; a list that was asked for before a change
 * never undoes it.
 */
export const useChatsStore = defineStore('chats', () => {
  const user = useUserState()
  const groups = useChatGroupsStore()

  // ── The list ──
  const chats = useChatList()
  // The id at which the whole list ends, as the service tells it; loadNextPage stops when its
  // cursor gets there.
  const lastChatId = ref<string | null>(null)
  const initialized = ref(false)
  const loadFailed = ref(false)
  const loadingMore = ref(false)
  const exhausted = ref(false)
  // Times of local changes by chat id, one map for each kind, and the set of parked chats, which
  // may not serve as a cursor.
  const changes = noLocalChanges()
  // Starts below any time, so that the first answer is always taken.
  let mergedSince = -Infinity

  async function refreshInitial() {
    if (initialized.value || user.value.view_mode) return
    await loadFirst()
  }

  // Calls made during a run join it. If the list or the groups reject, the page isn't taken and
  // initialized stays as it was, so a later refreshInitial() tries again.
  const loadFirst = joinRunning(async () => {
    const since = Date.now()
    try {
      const [answer] = await Promise.all([requestList(), groups.load()])
      takeFirstPage(answer, since)
      exhausted.value = false
      loadFailed.value = false
    } catch (failure) {
      loadFailed.value = true
      console.error('[chats] refreshInitial:', failure)
    }
  })

  const refresh = reloading('refresh', () => { loadFailed.value = true })
  /** Nobody waits for this one: its failure changes nothing. */
  const refreshAfterTurn = reloading('refreshAfterTurn')

  // Each returned function has its own joined run, so refresh and refreshAfterTurn can still
  // overlap; takeFirstPage then sorts out their answers. Failures are logged and don't reach the
  // caller.
  function reloading(name: string, whenFailed = () => {}) {
    const run = joinRunning(async () => {
      try {
        await reload()
      } catch (failure) {
        whenFailed()
        console.error(`[chats] ${name}:`, failure)
      }
    })
    return async () => { if (!user.value.view_mode) await run() }
  }

  async function reload() {
    const since = Date.now()
    // The list and the profile stand or fall together: if one request fails, neither answer is
    // applied.
    const [answer, profile] = await Promise.all([requestList(), $fetch<{ data: BalanceRecord }>('/profile', buildApiOptions())])
    takeFirstPage(answer, since)
    applyProfileBalance(profile.data, since)
    loadFailed.value = false
    if (groups.groups.length) void groups.load()
  }

  function takeFirstPage({ data = [], last_chat_id }: ListAnswer, since: number) {
    // Of two loads at once the one that was asked for later knows more.
    if (since < mergedSince) return
    mergedSince = since
    // These same objects are looked at again after the merge, so a pin counts as lost only if the
    // merge clears it in place.
    const pinned = chats.value.filter((chat) => chat.is_pinned)
    chats.value = mergeFirstPage(chats.value, { chats: data, lastChatId: last_chat_id, since }, changes)
    // Those that have lost their pin by being missing may have been deleted, too.
    for (const chat of pinned) if (!chat.is_pinned) void removeIfGone(chat.id)
    // A missing field keeps the known end; null replaces it.
    if (last_chat_id !== undefined) lastChatId.value = last_chat_id
    initialized.value = true
  }

  /** Loads the next page; says whether the list grew. */
  async function loadMore(): Promise<boolean> {
    if (!initialized.value || loadingMore.value || exhausted.value) return false
    // Set before the first await, so a second call made while a page loads returns false and
    // doesn't ask for the same page.
    loadingMore.value = true
    try {
      // The await matters: without it the finally block would clear loadingMore while the page is
      // still on its way.
      return await loadNextPage(0)
    } finally {
      loadingMore.value = false
    }
  }

  async function loadNextPage(attempt: number): Promise<boolean> {
    // Pinned chats stand outside the order of the pages, and parked ones only seem to be at their
    // place, so the cursor is the last chat that is neither.
    const cursor = chats.value.findLast((chat) => !chat.is_pinned && !changes.parked.has(chat.id))?.id
    // With no cursor and a null last id both sides are null, so an empty list ends here without a
    // request.
    if ((cursor ?? null) === lastChatId.value) {
      exhausted.value = true
      return false
    }
    try {
      return await loadPageAfter(cursor)
    } catch (failure) {
      const isLast = attempt >= RETRY_WAITS.length
      if (!isLast && cursor && requestStatus(failure) === 404) {
        // With the vanished chat removed, the next attempt finds the chat above it as its cursor.
        // For a, b with b gone it asks from a.
        removeChat(cursor)
        return loadNextPage(attempt + 1)
      }
      if (!isLast && isServiceDown(failure)) {
        await new Promise((resolve) => setTimeout(resolve, RETRY_WAITS[attempt]))
        return loadNextPage(attempt + 1)
      }
      console.error('[chats] loadMore:', failure)
      return false
    }
  }

  async function loadPageAfter(cursor: string | undefined): Promise<boolean> {
    const since = Date.now()
    const { data = [], last_chat_id } = await requestList({ skip_pinned: 1, from_uuid: cursor })
    if (last_chat_id !== undefined) lastChatId.value = last_chat_id
    // An empty page ends the list even if the cursor never met lastChatId.
    if (!data.length) exhausted.value = true
    const before = chats.value.length
    chats.value = appendPage(chats.value, data, since, changes)
    // Counts rows and not the answer: a page that adds nothing new gives false.
    return chats.value.length > before
  }

  // Only a 404 removes the chat; after any other failure it stays listed, as nothing is known
  // about it.
  async function removeIfGone(id: string) {
    try {
      await $fetch(`/chats/${id}`, buildApiOptions())
    } catch (failure) {
      if (requestStatus(failure) === 404) removeChat(id)
    }
  }

  function requestList(query?: Record<string, string | number | undefined>) {
    return $fetch<ListAnswer>('/chats', buildApiOptions({ query }))
  }

  // ── Changes made here ──
  function renameChat(id: string, name: string | null) {
    // The groups are patched first and in any case, since a chat may be in a group without being
    // on a loaded page.
    groups.patchChat(id, { name })
    change(id, 'named', (chat) => { chat.name = name })
  }

  function removeChat(id: string) {
    groups.dropChat(id)
    // Stamped even if the chat isn't listed, so that an answer asked for earlier can't bring it
    // back.
    changes.removed.set(id, Date.now())
    changes.parked.delete(id)
    chats.value = chats.value.filter((chat) => chat.id !== id)
    buffers.drop(id)
    useChatRecord(id).value = null
  }

  function setPinned(id: string, isPinned: boolean) {
    groups.patchChat(id, { is_pinned: isPinned })
    // A pin shares the 'named' stamp with the name, so one change guards both against older
    // answers.
    change(id, 'named', (chat) => {
      chat.is_pinned = isPinned
      changes.parked.delete(id)
      const { list, atEnd } = placeByPin(chats.value, chat)
      chats.value = list
      // An unpinned chat that lands at the end of the loaded rows may be much older than its
      // neighbour. With 9, 8 loaded and 2 put after them, a page asked for after 2 would pass over
      // 7 to 3, so 2 is parked until it moves.
      if (atEnd && !isPinned && !exhausted.value) changes.parked.add(id)
    })
  }

  /** A reply starts: the chat moves up. */
  function touchChat(id: string) {
    change(id, 'touched', (chat) => {
      chat.last_activity_at = new Date().toISOString()
      changes.parked.delete(id)
      // A pinned chat keeps its place; only its time and stamp change.
      if (chat.is_pinned) return
      const others = chats.value.filter((other) => other.id !== id)
      // Goes right below the last pinned chat. Without pins findLastIndex gives -1, so the index
      // is 0.
      chats.value = others.toSpliced(others.findLastIndex((other) => other.is_pinned) + 1, 0, chat)
    })
  }

  function setActivity(id: string, activity: ChatActivity | null) {
    groups.patchChat(id, { activity })
    const isListed = change(id, 'activity', (chat) => { chat.activity = activity })
    // An active chat that isn't listed is new here, so the list is loaded again; a cleared
    // activity isn't worth a request.
    if (!isListed && activity) void refreshAfterTurn()
  }

  async function markRead(id: string) {
    if (user.value.view_mode) return
    const chat = groups.chat(id)
    // The mark goes before the service answers and isn't put back if the request fails.
    if (isChatActivityDone(chat?.activity)) {
      groups.patchChat(id, { activity: null })
      change(id, 'activity', (listed) => { listed.activity = null })
    }
    try {
      await $fetch(`/chats/${id}/read`, buildApiOptions({ method: 'POST' }))
      if (chat?.schedule) void useSchedulesStore().refreshUnseen()
    } catch (failure) {
      // Deleted while nobody here listened.
      if (requestStatus(failure) === 404) return removeChat(id)
      console.error('[chats] markRead:', failure)
    }
  }

  function applyDeviceSelection(id: string, deviceId: string | null, workspaceId: string | null) {
    const chat = chats.value.find((listed) => listed.id === id)
    if (chat) Object.assign(chat, { device_id: deviceId, workspace_id: workspaceId })
  }

  // Stamps and applies a change to a listed chat, with the stamp set first. For an unlisted chat
  // it does nothing and returns false, which setActivity uses.
  function change(id: string, kind: 'named' | 'activity' | 'touched', apply: (chat: ChatSummary) => void): boolean {
    const chat = chats.value.find((listed) => listed.id === id)
    if (!chat) return false
    changes[kind].set(id, Date.now())
    apply(chat)
    return true
  }

  // ── The balance ──
  const balance = ref(0)
  const extraBalance = ref(0)
  const extraBalanceUsable = ref(false)
  // With 3 and an extra 4 this is 7 if the extra is usable, otherwise 3.
  const spendable = computed(() => balance.value + (extraBalanceUsable.value ? extraBalance.value : 0))
  let balancePushedAt = -Infinity

  /** A balance from the realtime channel: newer than any profile that was asked for before. */
  function pushBalance(record: BalanceRecord) {
    balancePushedAt = Date.now()
    setBalance(record)
  }

  function applyProfileBalance(profile: BalanceRecord, since: number) {
    // On equal times the profile wins. A push at 1050 beats a profile asked for at 1000, however
    // late that one arrives.
    if (balancePushedAt <= since) setBalance(profile)
  }

  // A record replaces all three values: a field it lacks becomes 0 or false and doesn't keep its
  // old value.
  function setBalance(record: BalanceRecord) {
    balance.value = record.balance ?? 0
    extraBalance.value = record.extra_balance ?? 0
    extraBalanceUsable.value = record.extra_balance_usable ?? false
  }

  // ── Open chats ──
  const buffers = useChatBuffers()
  const contexts = ref<Record<string, ChatContextUsage>>({})

  function setContext(id: string, context: ChatContextUsage | null | undefined) {
    // An empty context leaves the last known one in place.
    if (context) contexts.value[id] = context
  }

  // drop stays inside the store: buffers are dropped by removeChat, together with the rest of the
  // chat.
  const { drop: _drop, ...bufferOperations } = buffers
  return {
    chats, lastChatId, initialized, loadFailed, loadingMore, exhausted,
    refreshInitial, refresh, refreshAfterTurn, loadMore,
    renameChat, removeChat, setPinned, touchChat, setActivity, markRead, applyDeviceSelection,
    balance, extraBalance, extraBalanceUsable, spendable, pushBalance, applyProfileBalance,
    contexts, setContext,
    ...bufferOperations,
  }
})
