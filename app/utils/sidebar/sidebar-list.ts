import { isChatActivityDone } from '~/utils/chat/constants'
import type { Translate } from '~/utils/kit/translate'
import { groupChatsByDate } from '~/utils/sidebar/chat-dates'
import { type ChatGroup, type ChatSummary, chatTime, isTaskChat } from '~/utils/sidebar/chat-list'
import type { MarkedPiece } from '~/utils/sidebar/marked-text'

/** `blink`: a reply runs; `still`: jobs do; `urgent`: the user must decide; `hop`: there is news. */
export type ActivityDot = 'blink' | 'still' | 'urgent' | 'hop'

export interface SidebarRow { chat: ChatSummary; title: string; dot?: ActivityDot; /** At work: it can't be deleted now. */ live: boolean }

/** Where in a chat a search found something. */
export interface SearchHitRef { turnId: number | null; field: string | null; snippet?: MarkedPiece[] }

export type SidebarListItem = { key: string } & (
  | { kind: 'head'; label: string }
  | { kind: 'group'; group: ChatGroup; collapsed: boolean; count: number }
  /** Starts a chat in the group. */
  | { kind: 'new'; group: ChatGroup }
  | { kind: 'chat'; row: SidebarRow; hit?: SearchHitRef }
)

export interface SidebarLists {
  chats: ChatSummary[]
  groups: ChatGroup[]
  /** Grouped chats may be missing in `chats`. */
  chatOf: (id: string) => ChatSummary | undefined
  openChat?: string
  /** Only chats and groups whose name holds this. */
  query: string
  now: Date
  isUtc: boolean
}

/** Tasks, pinned chats, groups, then days. A grouped chat also stands under its day. */
export function sidebarItems({ chats, groups, chatOf, openChat, query, now, isUtc }: SidebarLists, translate: Translate): SidebarListItem[] {
  const wanted = query.trim().toLowerCase()
  const isFound = ({ name }: { name: string | null }) => !wanted || Boolean(name?.toLowerCase().includes(wanted))
  const row = (chat: ChatSummary, key = chat.id): SidebarListItem => ({ kind: 'chat', key, row: sidebarRow(chat, openChat, translate) })
  const section = (key: string, label: string, members: ChatSummary[]): SidebarListItem[] => [{ kind: 'head', key: `h-${key}`, label }, ...members.map((chat) => row(chat))]

  function groupSection(group: ChatGroup): SidebarListItem[] {
    const members = group.chatIds.flatMap((id) => chatOf(id) ?? []).filter(isFound).sort((a, b) => chatTime(b) - chatTime(a))
    if (!members.length && !isFound(group)) return []
    const collapsed = group.collapsed && !wanted
    const head: SidebarListItem = { kind: 'group', key: `gh:${group.id}`, group, collapsed, count: members.length }
    if (collapsed) return [head]
    const start: SidebarListItem[] = wanted ? [] : [{ kind: 'new', key: `gn:${group.id}`, group }]
    return [head, ...start, ...members.map((chat) => row(chat, `g:${group.id}:${chat.id}`))]
  }

  const shown = chats.filter((chat) => isFound(chat) && (!isTaskChat(chat) || chat.activity || chat.id === openChat))
  const tasks = shown.filter(isTaskChat)
  const days = groupChatsByDate(shown.filter((chat) => !isTaskChat(chat)), now, isUtc, translate)
    .map(({ key, label, chats: members }) => section(key, key === 'pinned' ? translate('sidebar.groups.pinned') : label, members))
  const pinned = days[0]?.[0]?.key === 'h-pinned' ? days.shift() : undefined

  return [
    ...(tasks.length ? section('tasks', translate('sidebar.groups.tasks'), tasks) : []),
    ...(pinned ?? []), ...groups.flatMap(groupSection), ...days.flat(),
  ]
}

export function sidebarRow(chat: ChatSummary, openChat: string | undefined, translate: Translate): SidebarRow {
  const { id, name, activity } = chat
  return {
    chat, title: name || translate('sidebar.newChat'), dot: activityDot(activity, id === openChat),
    live: activity === 'running' || activity === 'waiting' || activity === 'jobs',
  }
}

/** The open chat shows by itself what waits for its user. */
function activityDot(activity: ChatSummary['activity'], isOpen: boolean): ActivityDot | undefined {
  if (activity === 'running') return 'blink'
  if (activity === 'jobs') return 'still'
  if (isOpen) return undefined
  if (activity === 'waiting') return 'urgent'
  return isChatActivityDone(activity) ? 'hop' : undefined
}
