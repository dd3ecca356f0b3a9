import type { ChatActivity } from '~/utils/chat/constants'

/** A chat as the sidebars list it. */
export interface ChatSummary {
  id: string
  name: string | null
  is_pinned: boolean
  activity: ChatActivity | null
  last_activity_at?: string | null
  created_at: string
  /** The task that created the chat. */
  schedule?: string | number | null
  /** The user has written in a task's chat. */
  schedule_talked?: boolean
  persona?: string | number | null
  device_id?: string | null
  workspace_id?: string | null
}

/** Chats that the user keeps together. */
export interface ChatGroup { id: string; name: string; collapsed: boolean; chatIds: string[] }

/** When each chat was last changed here. An answer that was asked for earlier doesn't know of it yet. */
export interface LocalChanges {
  /** Name or pin. */
  named: Map<string, number>
  activity: Map<string, number>
  /** Moved up because a reply started here, and not seen in the service's list since: that may never hear of it. */
  touched: Map<string, number>
  removed: Map<string, number>
  /** Chats at the end of the list whose true place lies in pages that aren't loaded. */
  parked: Set<string>
}

export interface FirstPage {
  chats: ChatSummary[]
  /** The oldest unpinned chat; none when there is no unpinned chat, undefined when the service didn't say. */
  lastChatId: string | null | undefined
  /** When it was asked for. */
  since: number
}

export function noLocalChanges(): LocalChanges {
  return { named: new Map(), activity: new Map(), touched: new Map(), removed: new Map(), parked: new Set() }
}

export function chatTime(chat: ChatSummary): number {
  return Date.parse(chat.last_activity_at ?? chat.created_at)
}

/** Made by a task and untouched by the user. */
export function isTaskChat(chat: ChatSummary): boolean {
  return chat.schedule != null && !chat.schedule_talked && !chat.is_pinned
}

/** Lays a fresh first page over the list: what changed here meanwhile stays, what is gone on the service goes. */
export function mergeFirstPage(list: ChatSummary[], page: FirstPage, changes: LocalChanges): ChatSummary[] {
  const { since } = page
  const known = new Map(list.map((chat) => [chat.id, chat]))
  const kept: ChatSummary[] = []
  for (const chat of withoutRemoved(page.chats, since, changes)) {
    const local = known.get(chat.id)
    if (local && isSince(changes.named, chat.id, since)) {
      if (local.is_pinned !== chat.is_pinned) continue
      chat.name = local.name
    }
    if (local && isSince(changes.activity, chat.id, since)) chat.activity = local.activity
    changes.parked.delete(chat.id)
    changes.touched.delete(chat.id)
    kept.push(chat)
  }

  const keptIds = new Set(kept.map(({ id }) => id))
  const tasks = new Set(kept.map(({ schedule }) => schedule).filter((schedule) => schedule != null))
  const isGone = goneFrom(page, changes)
  const rest = list.filter((chat) => !keptIds.has(chat.id) && !isGone(chat) && !isReplacedRun(chat, tasks))
  return rest.filter((chat) => chat.is_pinned).reduce((merged, chat) => {
    // The first page holds every pinned chat: one that is missing was pinned here just now, or unpinned elsewhere.
    if (!isSince(changes.named, chat.id, since)) chat.is_pinned = false
    const { list: placed, atEnd } = placeByPin(merged, chat)
    if (atEnd && !chat.is_pinned) changes.parked.add(chat.id)
    return placed
  }, [...kept, ...rest])
}

/** Appends a later page. Once it shows where parked chats belong, the whole list is put in order. */
export function appendPage(list: ChatSummary[], page: ChatSummary[], since: number, changes: LocalChanges): ChatSummary[] {
  const known = new Set(list.map(({ id }) => id))
  const all = [...list, ...withoutRemoved(page, since, changes).filter(({ id }) => !known.has(id))]
  if (!changes.parked.size) return all
  for (const { id } of page) changes.parked.delete(id)
  return [
    ...all.filter((chat) => chat.is_pinned),
    ...all.filter((chat) => !chat.is_pinned).sort((a, b) => chatTime(b) - chatTime(a)),
  ]
}

/** Moves a chat to its place after its pin was set or taken off. `atEnd` says that nothing older is loaded. */
export function placeByPin(list: ChatSummary[], chat: ChatSummary): { list: ChatSummary[]; atEnd: boolean } {
  const others = list.filter(({ id }) => id !== chat.id)
  const isOlder = (other: ChatSummary) => chatTime(other) < chatTime(chat)
  const index = others.findIndex((other) => (chat.is_pinned ? !other.is_pinned || isOlder(other) : !other.is_pinned && isOlder(other)))
  if (index < 0) return { list: [...others, chat], atEnd: true }
  return { list: others.toSpliced(index, 0, chat), atEnd: false }
}

function withoutRemoved(page: ChatSummary[], since: number, changes: LocalChanges): ChatSummary[] {
  return page.filter(({ id }) => !isSince(changes.removed, id, since))
}

/** Chats that the page would hold if they still existed. */
function goneFrom(page: FirstPage, changes: LocalChanges): (chat: ChatSummary) => boolean {
  const unpinned = page.chats.filter((chat) => !chat.is_pinned)
  const isWhole = page.lastChatId === null || unpinned.some(({ id }) => id === page.lastChatId)
  const oldest = isWhole ? -Infinity : Math.min(...unpinned.map(chatTime))
  const wasListed = new Set(page.chats.map(({ id }) => id))
  return (chat) => chatTime(chat) > oldest
    && !wasListed.has(chat.id)
    && !isSince(changes.named, chat.id, page.since)
    && !changes.touched.has(chat.id)
}

/** An older run of a task gives way to the newer run's chat. */
function isReplacedRun(chat: ChatSummary, tasks: Set<ChatSummary['schedule']>): boolean {
  return isTaskChat(chat) && tasks.has(chat.schedule)
}

function isSince(times: Map<string, number>, id: string, since: number): boolean {
  return (times.get(id) ?? -Infinity) >= since
}
