/*
 * Keeps the groups, and copies of the chats in them, in step with the service. A change marks its
 * time, alters the local state and then sends its request; `orTakeBack` undoes it on failure and
 * passes the error on to the caller. Creating a group is the exception: it waits for the service,
 * which gives the id. `load` compares its start with the time of the last change and drops an
 * answer that may be out of date.
 */
import { defineStore } from 'pinia'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useChatList } from '~/composables/sidebar/useChatList'
import { useUserState } from '~/composables/service/useUserState'
import type { ChatGroup, ChatSummary } from '~/utils/sidebar/chat-list'
import { joinRunning } from '~/utils/kit/join-running'

interface ServerGroup { id: string; name: string; is_collapsed: boolean; chats?: ChatSummary[] }

/** The user's chat groups. Changes show at once and are taken back when the service refuses them. */
export const useChatGroupsStore = defineStore('chatGroups', () => {
  const user = useUserState()
  const chatList = useChatList()

  const groups = ref<ChatGroup[]>([])
  const loaded = ref(false)
  /** Grouped chats may lie outside the loaded pages of the chat list. */
  const grouped = ref(new Map<string, ChatSummary>())
  // Starts below any time, so that the first load is accepted.
  let changedAt = -Infinity

  const request = joinRunning(async () => {
    const since = Date.now()
    try {
      const { data } = await $fetch<{ data: ServerGroup[] }>('/chat-groups', buildApiOptions())
      // An answer that was asked for before a change here doesn't know of it.
      if (changedAt >= since) return
      groups.value = data.map(toGroup)
      grouped.value = new Map(data.flatMap((group) => group.chats ?? []).map((chat) => [chat.id, chat]))
      loaded.value = true
    } catch (failure) {
      console.error('[chatGroups] load:', failure)
    }
  })

  async function load() {
    if (user.value.view_mode || !user.value.id) return
    await request()
  }

  function chat(id: string): ChatSummary | undefined {
    // The chat list's copy wins; the grouped copy serves chats that the list doesn't hold.
    return chatList.value.find((listed) => listed.id === id) ?? grouped.value.get(id)
  }

  function groupsOf(chatId: string): string[] {
    return groups.value.filter((group) => group.chatIds.includes(chatId)).map(({ id }) => id)
  }

  function patchChat(chatId: string, patch: Partial<ChatSummary>) {
    const known = grouped.value.get(chatId)
    if (known) Object.assign(known, patch)
  }

  function dropChat(chatId: string) {
    // Leaves before `noteChange`, so that an unrelated chat doesn't void a running load.
    if (!grouped.value.has(chatId) && !groupsOf(chatId).length) return
    noteChange()
    grouped.value.delete(chatId)
    for (const group of groups.value) group.chatIds = group.chatIds.filter((id) => id !== chatId)
  }

  async function create(name: string): Promise<ChatGroup> {
    noteChange()
    const { data } = await $fetch<{ data: ServerGroup }>('/chat-groups', buildApiOptions({ method: 'POST', body: { name } }))
    // Marked again because a load begun while the request was under way may not know the new
    // group.
    noteChange()
    // News of it may have come first.
    if (!groups.value.some(({ id }) => id === data.id)) groups.value.push({ ...toGroup(data), chatIds: [] })
    // Read back from the store, so that the caller gets the reactive object and not the plain one.
    return groups.value.find(({ id }) => id === data.id)!
  }

  async function update(id: string, patch: { name?: string; collapsed?: boolean }) {
    const group = groups.value.find((known) => known.id === id)
    if (!group) return
    const { name, collapsed } = group
    noteChange()
    Object.assign(group, patch)
    // A field left out of the patch is undefined here and drops out of the JSON.
    const body = { name: patch.name, is_collapsed: patch.collapsed }
    await orTakeBack(
      $fetch(`/chat-groups/${id}`, buildApiOptions({ method: 'PATCH', body })),
      () => Object.assign(group, { name, collapsed }),
    )
  }

  async function remove(id: string) {
    const index = groups.value.findIndex((known) => known.id === id)
    if (index < 0) return
    noteChange()
    const [group] = groups.value.splice(index, 1)
    await orTakeBack(
      $fetch(`/chat-groups/${id}`, buildApiOptions({ method: 'DELETE' })),
      () => groups.value.splice(index, 0, group!),
    )
  }

  /** The chat stands in these groups and in no other. */
  async function setChatGroups(of: ChatSummary, groupIds: string[]) {
    // Keeping the arrays themselves is enough, since `chatIds` is always replaced here and never
    // changed in place.
    const before = new Map(groups.value.map((group) => [group.id, group.chatIds]))
    noteChange()
    // A copy is kept so that `chat` still finds it when the list doesn't hold it.
    if (!grouped.value.has(of.id)) grouped.value.set(of.id, { ...of })
    for (const group of groups.value) {
      const isIn = group.chatIds.includes(of.id)
      if (groupIds.includes(group.id) && !isIn) group.chatIds = [...group.chatIds, of.id]
      if (!groupIds.includes(group.id) && isIn) group.chatIds = group.chatIds.filter((id) => id !== of.id)
    }
    await orTakeBack(
      $fetch(`/chats/${of.id}/groups`, buildApiOptions({ method: 'PUT', body: { groups: groupIds } })),
      () => { for (const group of groups.value) group.chatIds = before.get(group.id) ?? group.chatIds },
    )
  }

  async function orTakeBack(change: Promise<unknown>, takeBack: () => void) {
    try {
      await change
    } catch (failure) {
      // Taking back is a change as well: a load begun before it is dropped.
      noteChange()
      takeBack()
      throw failure
    }
  }

  function noteChange() {
    changedAt = Date.now()
  }

  return { groups, loaded, load, chat, groupsOf, patchChat, dropChat, create, update, remove, setChatGroups }
})

function toGroup({ id, name, is_collapsed, chats }: ServerGroup): ChatGroup {
  return { id, name, collapsed: is_collapsed, chatIds: (chats ?? []).map((chat) => chat.id) }
}
