import { useMounted, useNow } from '@vueuse/core'
import { isChatSearchEnabled } from '~/composables/service/buildFacts'
import { useChatSearch } from '~/composables/sidebar/useChatSearch'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useChatsStore } from '~/stores/chats'
import type { ChatSummary } from '~/utils/sidebar/chat-list'
import { splitHighlights } from '~/utils/sidebar/marked-text'
import { sidebarItems, type SidebarListItem, sidebarRow } from '~/utils/sidebar/sidebar-list'

const JUST_MADE = 60_000

/** The rows of the next design's sidebar: the user's chats, or what the service found for a typed query. */
export function useSidebarList() {
  const chats = useChatsStore()
  const groups = useChatGroupsStore()
  const search = useChatSearch()
  const { currentRoute } = useRouter()
  const { t } = useI18n()
  const isMounted = useMounted()
  // Days pass while the list is open.
  const now = useNow({ interval: 60_000 })

  const isSearching = computed(() => isChatSearchEnabled() && search.active.value)
  const openChat = computed(() => (currentRoute.value.name === 'chat-uuid' ? String(currentRoute.value.params.uuid) : undefined))

  const found = computed<SidebarListItem[]>(() => search.results.value.map(({ chat, match }) => ({
    kind: 'chat', key: `s-${chat.id}`, row: sidebarRow(chat, openChat.value, t),
    hit: { turnId: match.turn_id, field: match.field ?? null, ...(match.snippet && { snippet: splitHighlights(match.snippet, search.highlight.value) }) },
  })))
  const listed = computed(() => sidebarItems({
    chats: chats.chats, groups: groups.groups, chatOf: groups.chat, openChat: openChat.value, query: search.query.value, now: now.value, isUtc: !isMounted.value,
  }, t))
  const items = computed(() => (isSearching.value ? found.value : listed.value))

  /** What stands below a list that a query has emptied. */
  const note = computed(() => {
    if (!search.query.value.trim()) return null
    if (isSearching.value && search.failed.value) return t('sidebar.search.unavailable')
    const isWaiting = isSearching.value && search.loading.value
    return isWaiting || items.value.length ? null : t('sidebar.search.nothing')
  })

  return { items, note, search, takeFresh: useFreshChats() }
}

/** Tells once of each chat that was made while the sidebar was open: its title types itself in. */
function useFreshChats() {
  const chats = useChatsStore()
  const since = Date.now() - JUST_MADE
  let known: Set<string> | undefined

  watch(() => chats.chats, (list) => { if (list.length) known ??= new Set(list.map(({ id }) => id)) }, { immediate: true })

  return ({ id, created_at: madeAt }: Pick<ChatSummary, 'id' | 'created_at'>): boolean => {
    if (!known || known.has(id)) return false
    known.add(id)
    return Date.parse(madeAt) > since
  }
}
