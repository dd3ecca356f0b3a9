/*
 * Passes the user's changes of chat groups to the store and turns a refusal into a toast and a log
 * entry. All of them go through one helper, which swallows the failure, so callers get no
 * rejection from a refused change. Names are trimmed and cut on the way in, and changes that would
 * alter nothing are skipped for renaming and choosing.
 */
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import { useChatGroupsStore } from '~/stores/chatGroups'
import type { ChatGroup, ChatSummary } from '~/utils/sidebar/chat-list'

const LONGEST_NAME = 100

/** What the user does to chat groups. The store changes them back when the service refuses; here the user hears of it. */
export function useGroupActions() {
  const groups = useChatGroupsStore()
  const { t } = useI18n()
  const refuse = useRefusalToast()

  // The change is already under way when it arrives here; this only waits for its end. After a
  // failure the result is undefined, which is how create tells its caller that there is no group.
  async function attempt<T>(text: string, log: string, change: Promise<T>): Promise<T | undefined> {
    try {
      return await change
    } catch (failure) {
      refuse(t(`sidebar.chatGroups.errors.${text}`), log, failure)
      return undefined
    }
  }

  async function create(name: string): Promise<ChatGroup | undefined> {
    return attempt('create', '[next/GroupPicker] create:', groups.create(groupName(name)))
  }

  async function rename(group: ChatGroup, wanted: string) {
    const name = groupName(wanted)
    // A blank name or the present one sends nothing.
    if (name && name !== group.name) await attempt('rename', '[next/Sidebar] rename group:', groups.update(group.id, { name }))
  }

  async function toggle({ id, collapsed }: ChatGroup) {
    await attempt('collapse', '[next/Sidebar] collapse group:', groups.update(id, { collapsed: !collapsed }))
  }

  /** Its chats stay. */
  async function remove({ id }: ChatGroup) {
    await attempt('delete', '[next/Sidebar] remove group:', groups.remove(id))
  }

  /** The chat stands in these groups and in no other. */
  async function choose(chat: ChatSummary, groupIds: string[]) {
    // Compared as sets, so order and duplicates don't matter: 1, 2 against 2, 1 differs in
    // nothing, while 1 against 2 differs in both.
    const isSame = new Set(groupIds).symmetricDifference(new Set(groups.groupsOf(chat.id))).size === 0
    if (!isSame) await attempt('save', '[next/GroupPicker] save:', groups.setChatGroups(chat, groupIds))
  }

  return { create, rename, toggle, remove, choose }
}

function groupName(text: string): string {
  // Trimmed before the cut, so that leading blanks don't use up the 100 characters.
  return text.trim().slice(0, LONGEST_NAME)
}
