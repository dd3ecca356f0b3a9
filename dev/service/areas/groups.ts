import { type Area, found, kept } from '../area.ts'
import type { Service } from '../index.ts'
import { chats, summary } from './chats.ts'

interface Group { id: number; name: string; is_collapsed: boolean; chat_ids: string[] }

export const groups = kept((): Group[] => [])

export default {
  user: {
    'GET /chat-groups': ({ service }) => ({ data: groups(service).map((group) => withChats(service, group)) }),
    'POST /chat-groups': ({ service, body }) => {
      const group = { id: Math.max(0, ...groups(service).map(({ id }) => id)) + 1, name: body<{ name: string }>().name, is_collapsed: false, chat_ids: [] }
      groups(service).push(group)
      return { data: withChats(service, group) }
    },
    'PATCH /chat-groups/:id': ({ service, params, body }) => {
      const group = found(groups(service).find(({ id }) => id === Number(params.id)))
      return { data: withChats(service, Object.assign(group, body<Partial<Group>>())) }
    },
    'DELETE /chat-groups/:id': ({ service, params }) => {
      const group = found(groups(service).find(({ id }) => id === Number(params.id)))
      groups(service).splice(groups(service).indexOf(group), 1)
    },
    'PUT /chats/:id/groups': ({ service, params, body }) => {
      const wanted = body<{ groups: number[] }>().groups
      for (const group of groups(service)) {
        group.chat_ids = group.chat_ids.filter((id) => id !== params.id)
        if (wanted.includes(group.id)) group.chat_ids.push(params.id!)
      }
      return { data: wanted }
    },
  },
} satisfies Area

function withChats(service: Service, { chat_ids: ids, ...group }: Group) {
  return { ...group, chats: ids.flatMap((id) => chats(service).filter((chat) => chat.id === id).map(summary)) }
}
