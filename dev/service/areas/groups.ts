/*
 * Sorts chats into groups and keeps the assistant's plans for sorting the rest. A group holds only
 * chat ids, and the chats are looked up again for each answer. A plan changes nothing until it is
 * applied: then its parts become ordinary groups, while cancelling only marks it.
 */
import { randomUUID } from 'node:crypto'
import { type Area, found, kept } from '../area.ts'
import type { Service } from '../service.ts'
import { chats, summary } from './chats.ts'

interface Group { id: number; name: string; is_collapsed: boolean; chat_ids: string[] }

/**
 * The chats are found by name, so the starting groups depend on the names in the chats area. A
 * name that isn't there is left out.
 */
export const groups = kept((service): Group[] => [
  { id: 1, name: 'Работа', is_collapsed: false, chat_ids: named(service, 'Письмо клиенту о переносе сроков', 'Собеседование на продакта', 'Резюме на английском') },
  { id: 2, name: 'Дом и семья', is_collapsed: true, chat_ids: named(service, 'Смета ремонта кухни', 'Почему небо голубое', 'Подарок папе на юбилей') },
])

/**
 * Holds the chats' titles as they were when the plan was made.
 */
interface GroupPlan { id: string; status: 'proposed' | 'applied' | 'cancelled'; note: string; groups: { name: string; is_new: boolean; chats: { id: string; title: string }[] }[] }

const plans = kept((): GroupPlan[] => [])

/** How the assistant would sort the chats that lie in no group. */
export function proposeGroups(service: Service): GroupPlan {
  // Hidden chats and those already in a group are not proposed.
  const loose = chats(service).filter((chat) => !chat.is_hidden && !groups(service).some((group) => group.chat_ids.includes(chat.id)))
  // The split goes by position, not by content: of five loose chats the first, third and fifth go
  // to one group, the second and fourth to the other.
  const pieces = [['Работа и учёба', loose.filter((_, index) => index % 2 === 0)], ['Дом и отдых', loose.filter((_, index) => index % 2 === 1)]] as const
  const plan: GroupPlan = {
    id: randomUUID(), status: 'proposed', note: 'Рабочее отдельно, личное отдельно.',
    groups: pieces.map(([name, members]) => ({ name, is_new: true, chats: members.map(({ id, name: title }) => ({ id, title })) })),
  }
  plans(service).push(plan)
  return plan
}

export default {
  user: {
    'GET /group-plans/:id': ({ service, params }) => ({ data: planOf(service, params.id) }),
    'POST /group-plans/:id/apply': ({ service, params }) => {
      const plan = planOf(service, params.id)
      // `nextId` is asked again after each push, so the new groups get different ids.
      for (const { name, chats: members } of plan.groups) groups(service).push({ id: nextId(service), name, is_collapsed: false, chat_ids: members.map(({ id }) => id) })
      plan.status = 'applied'
      return { data: plan }
    },
    'POST /group-plans/:id/cancel': ({ service, params }) => ({ data: Object.assign(planOf(service, params.id), { status: 'cancelled' }) }),

    'GET /chat-groups': ({ service }) => ({ data: groups(service).map((group) => withChats(service, group)) }),
    'POST /chat-groups': ({ service, body }) => {
      const group = { id: nextId(service), name: body<{ name: string }>().name, is_collapsed: false, chat_ids: [] }
      groups(service).push(group)
      return { data: withChats(service, group) }
    },
    'PATCH /chat-groups/:id': ({ service, params, body }) => {
      const group = found(groups(service).find(({ id }) => id === Number(params.id)))
      return { data: withChats(service, Object.assign(group, body<Partial<Group>>())) }
    },
    'DELETE /chat-groups/:id': ({ service, params }) => {
      const group = found(groups(service).find(({ id }) => id === Number(params.id)))
      // Only the group goes, its chats stay.
      groups(service).splice(groups(service).indexOf(group), 1)
    },
    'PUT /chats/:id/groups': ({ service, params, body }) => {
      const wanted = body<{ groups: number[] }>().groups
      for (const group of groups(service)) {
        // The chat is first taken out of each group and then added where wanted, so it can't
        // appear twice. In a group that it stays in, it moves to the end. An empty `wanted` leaves
        // it in none.
        group.chat_ids = group.chat_ids.filter((id) => id !== params.id)
        if (wanted.includes(group.id)) group.chat_ids.push(params.id!)
      }
      return { data: wanted }
    },
  },
} satisfies Area

function withChats(service: Service, { chat_ids: ids, ...group }: Group) {
  // Keeps the order of the ids, not of the chat list. An id whose chat no longer exists is
  // skipped.
  return { ...group, chats: ids.flatMap((id) => chats(service).filter((chat) => chat.id === id).map(summary)) }
}

function nextId(service: Service): number {
  // The 0 makes the first id 1 when no groups are left.
  return Math.max(0, ...groups(service).map(({ id }) => id)) + 1
}

function planOf(service: Service, id: string | undefined): GroupPlan {
  return found(plans(service).find((plan) => plan.id === id), 'Такого плана нет')
}

function named(service: Service, ...names: string[]): string[] {
  return names.flatMap((name) => chats(service).filter((chat) => chat.name === name).map(({ id }) => id))
}
