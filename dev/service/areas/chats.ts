/*
 * Keeps the chats of the service and answers for listing, searching, opening, changing and rating
 * them. All routes work on one array per started service, and its chats and turns are changed in
 * place, so other areas that look a chat up here see the same object. Lookups throw a 404 when
 * nothing matches, which lets the handlers go on without checks. Lists carry summaries without
 * turns; opening a chat adds the latest ones.
 */
import { randomUUID } from 'node:crypto'
import type { ChatPolicy } from '../../../code-protocol/tools.ts'
import { type Area, type Call, found, kept, refuse } from '../area.ts'
import type { Service } from '../service.ts'
import { seedConversations } from '../seed/chats.ts'
import { type Turn, textOf } from '../turns.ts'
import { assistants } from './assistants.ts'

export type FolderPolicy = ChatPolicy | 'bypass'

export interface Chat {
  id: string
  name: string
  is_pinned: boolean
  is_hidden: boolean
  /**
   * What the chat list shows beside the name; null when there is nothing to show.
   */
  activity: 'running' | 'jobs' | 'waiting' | 'unread' | 'failed' | 'offline' | null
  /**
   * The list is sorted by this text, so it has to stay an ISO time in the form that toISOString
   * gives.
   */
  last_activity_at: string
  created_at: string
  schedule: number | null
  schedule_talked: boolean
  persona: string | null
  assistant_id: number
  device_id: string | null
  workspace_id: string | null
  device_policy: FolderPolicy | null
  browser_device_id: string | null
  browser_policy: string | null
  workspace_grants: Record<string, string>
  workspace_mode: 'cloud' | null
  auto_compaction: boolean
  /**
   * This and the next two hold the choice of the latest message that named one.
   */
  last_used_llm_model_id: number | null
  last_used_image_generator_id: number | null
  last_used_video_generator_id: number | null
  turns: Turn[]
}

const PAGE = 30
const TURNS_AT_ONCE = 20
/** Around what a search found. */
const MARKS = ['\uE000', '\uE001']

export const chats = kept((service): Chat[] => seedConversations(service).map(({ conversation, at, turns }) => {
  // The first turn gives the creation time, so a seeded conversation needs at least one turn.
  const { name, isPinned = false, isUnread, hasComputer } = conversation
  return makeChat(service, { name, is_pinned: isPinned, activity: isUnread ? 'unread' : null, created_at: turns[0]!.created_at, last_activity_at: at, workspace_mode: hasComputer ? 'cloud' : null, turns })
}))

/**
 * What is given is spread last and wins over the defaults. A key given as undefined wins too, so
 * leave a key out to get its default.
 */
export function makeChat(service: Service, given: Partial<Chat> = {}): Chat {
  const now = service.now().toISOString()
  return {
    id: randomUUID(), name: 'Новый чат', is_pinned: false, is_hidden: false, activity: null, last_activity_at: now, created_at: now,
    schedule: null, schedule_talked: false, persona: null, assistant_id: 1, device_id: null, workspace_id: null, device_policy: null,
    browser_device_id: null, browser_policy: null, workspace_grants: {}, workspace_mode: null, auto_compaction: true,
    last_used_llm_model_id: null, last_used_image_generator_id: null, last_used_video_generator_id: null, turns: [], ...given,
  }
}

export function chatOf(service: Service, id: string | undefined): Chat {
  return found(chats(service).find((chat) => chat.id === id), 'Такого чата нет')
}

/**
 * Ids are unique over all chats, not just within one: with turns 4 and 9 in one chat and 7 in
 * another the next is 10. The 0 makes the first id 1 when there are no turns, where Math.max would
 * else give -Infinity.
 */
export function nextTurnId(service: Service): number {
  return Math.max(0, ...chats(service).flatMap(({ turns }) => turns.map(({ id }) => id))) + 1
}

/** A chat as lists show it. */
export function summary({ turns: _turns, ...chat }: Chat) {
  return chat
}

export default {
  user: {
    'GET /chats': ({ service, query }) => {
      // The filter makes a new array, so sorting leaves the kept one in its order.
      const newestFirst = chats(service).filter((chat) => !chat.is_hidden && !chat.persona).sort((a, b) => b.last_activity_at.localeCompare(a.last_activity_at))
      const others = newestFirst.filter((chat) => !chat.is_pinned)
      const after = query.get('from_uuid')
      // Only unpinned chats are paged. An unknown id gives -1 + 1 = 0, which the next line reads
      // as not found; a cursor at index 29 starts the next page at 30.
      const start = after ? others.findIndex(({ id }) => id === after) + 1 : 0
      if (after && !start) refuse(404, 'Такого чата нет')
      // The presence of a value counts, not its meaning: 'false' leaves the pinned chats out as
      // well.
      const pinned = query.get('skip_pinned') ? [] : newestFirst.filter((chat) => chat.is_pinned)
      // The last id is that of the whole unpinned list, not of this page, so a page that ends with
      // it is the final one.
      return { data: [...pinned, ...others.slice(start, start + PAGE)].map(summary), last_chat_id: others.at(-1)?.id ?? null }
    },
    'DELETE /chats': ({ service }) => {
      // Emptied in place, because the memory of the service goes on handing out this same array.
      chats(service).splice(0)
      service.push('user.1', 'chat.deleted')
    },
    'GET /chats/search': ({ service, query }) => {
      // Without a query the wanted text is empty and matches every visible chat.
      const wanted = (query.get('q') ?? '').toLowerCase()
      const hits = chats(service).filter((chat) => !chat.is_hidden && !chat.persona).flatMap((chat) => {
        // The earliest matching turn stands for the chat, so a chat gives one hit at most.
        const turn = chat.turns.find(({ input, output }) => textOf([...input, ...output]).toLowerCase().includes(wanted))
        // The name counts only when no turn matches.
        if (!turn && !chat.name.toLowerCase().includes(wanted)) return []
        return [{ chat: summary(chat), match: turn ? { turn_id: turn.id, snippet: marked(textOf([...turn.input, ...turn.output]), wanted) } : { turn_id: null, field: 'name' } }]
      })
      // Chats are appended as they are made, so reversing puts the latest made first, whatever
      // their activity.
      return { data: hits.reverse().slice(0, 20), highlight: MARKS }
    },
    'GET /chats/:id': showChat,
    'GET /external-assistants/:assistant/chats/:id': showChat,
    'PUT /chats/:id': ({ service, params, body }) => {
      const chat = chatOf(service, params.id)
      chat.name = body<{ name?: string }>().name ?? chat.name
      return { data: summary(chat) }
    },
    'DELETE /chats/:id': ({ service, params }) => {
      const chat = chatOf(service, params.id)
      chats(service).splice(chats(service).indexOf(chat), 1)
      service.push('user.1', 'chat.deleted', { chat: chat.id })
    },
    'PATCH /chats/:id/pin': ({ service, params }) => ({ data: summary(Object.assign(chatOf(service, params.id), { is_pinned: true })) }),
    'PATCH /chats/:id/unpin': ({ service, params }) => ({ data: summary(Object.assign(chatOf(service, params.id), { is_pinned: false })) }),
    'POST /chats/:id/read': ({ service, params }) => {
      const chat = chatOf(service, params.id)
      // Just the marks that reading settles are cleared; a running or waiting chat keeps its
      // state.
      if (chat.activity === 'unread' || chat.activity === 'failed') chat.activity = null
    },
    'GET /chats/:id/turns': ({ service, params, query }) => {
      const { turns } = chatOf(service, params.id)
      // A missing or unreadable number falls to Infinity, which means from the newest turn.
      const from = Number(query.get('from_id')) || Infinity
      // The bound itself is left out: with turns 1 to 50 and from_id 45 the answer is 25 to 44,
      // oldest first.
      return { data: turns.filter(({ id }) => id < from).slice(-TURNS_AT_ONCE) }
    },
    'DELETE /chats/:id/turns/:turn': ({ service, params }) => {
      const { turns } = chatOf(service, params.id)
      // An unknown turn throws while the index is being looked up, so splice is never given -1.
      turns.splice(turns.indexOf(turnOf(service, params)), 1)
    },
    'PUT /chats/:id/turns/:turn/feedback': ({ service, params, body }) => {
      // A rating alone leaves the comment null and is not final; a comment makes it so.
      const { rating, comment = null } = body<{ rating: 'like' | 'dislike'; comment?: string }>()
      return { data: turnOf(service, params).feedback = { rating, comment, is_final: comment !== null } }
    },
    'DELETE /chats/:id/turns/:turn/feedback': ({ service, params }) => { turnOf(service, params).feedback = null },
    'PATCH /chats/:id/compaction': ({ service, params, body }) => ({ data: summary(Object.assign(chatOf(service, params.id), body<{ auto_compaction: boolean }>())) }),
  },
} satisfies Area

/** A chat with its latest turns, as a screen opens it. */
function showChat({ service, params }: Call) {
  // The id of the very first turn goes along even when that turn is not among the latest 20, so
  // the reader can tell whether older ones remain.
  const chat = chatOf(service, params.id)
  return {
    data: {
      ...chat, turns: chat.turns.slice(-TURNS_AT_ONCE), first_turn_id: chat.turns[0]?.id ?? null, context_thresholds: null,
      assistant: assistants(service).find(({ id }) => id === chat.assistant_id),
    },
  }
}

function turnOf(service: Service, { id, turn }: Record<string, string>): Turn {
  return found(chatOf(service, id).turns.find((one) => one.id === Number(turn)), 'Такого хода нет')
}

/**
 * Expects the wanted text in lower case and present in the content. A match of 6 letters at 100
 * gives 60 to 100, the marked 100 to 106, then 106 to 166. Near the start Math.max holds the cut
 * at 0, since a negative index would count from the end.
 */
function marked(content: string, wanted: string): string {
  const at = content.toLowerCase().indexOf(wanted)
  const end = at + wanted.length
  return `${content.slice(Math.max(0, at - 40), at)}${MARKS[0]}${content.slice(at, end)}${MARKS[1]}${content.slice(end, end + 60)}`
}
