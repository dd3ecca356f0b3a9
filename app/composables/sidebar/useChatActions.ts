import { useTimeoutFn } from '@vueuse/core'
import { useShell } from '~/composables/look/useShell'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useChatsStore } from '~/stores/chats'
import { requestStatus } from '~/utils/service/request-status'
import type { ChatSummary } from '~/utils/sidebar/chat-list'

const RENAMED_FOR = 400

/** What each design calls these in the log. */
const LOG = {
  next: { rename: '[next/Sidebar] rename:', pin: '[next/Sidebar] pin:', remove: '[next/Sidebar] remove:' },
  classic: { rename: '[Sidebar] rename chat:', pin: '[NavChat] toggle pin:', remove: '[Sidebar] remove chat:' },
}

/**
 * What the user does to a chat of a list, in either design. Names, pins and groups change at once and change back when the
 * service refuses; a chat goes only when the service has deleted it. All say whether it worked.
 */
export function useChatActions() {
  const chats = useChatsStore()
  const groups = useChatGroupsStore()
  const { currentRoute, push } = useRouter()
  const { shell } = useShell()
  const { t } = useI18n()
  const refuse = useRefusalToast()

  /** The chat that was just renamed here: its title doesn't need to draw attention. */
  const renamed = ref<string | null>(null)
  const { start: forgetSoon, stop: remember } = useTimeoutFn(() => { renamed.value = null }, RENAMED_FOR, { immediate: false })

  /** A blank name changes nothing; none at all takes the name away. */
  async function rename({ id, name: before }: Pick<ChatSummary, 'id' | 'name'>, wanted: string | null): Promise<boolean> {
    const name = wanted?.trim() ?? null
    if (name === '' || name === before) return true
    remember()
    renamed.value = id
    chats.renameChat(id, name)
    // Until the answer comes the user may have chosen yet another one.
    const settle = (settled: string | null) => { if ((groups.chat(id)?.name ?? null) === name) chats.renameChat(id, settled) }
    try {
      const { data } = await $fetch<{ data: { name: string | null } }>(`/chats/${id}`, buildApiOptions({ method: 'PUT', body: { name, is_summary_completed: true } }))
      settle(data.name)
      return true
    } catch (failure) {
      settle(before)
      refuse(t('sidebar.errors.rename'), LOG[shell.value].rename, failure)
      return false
    } finally {
      if (renamed.value === id) forgetSoon()
    }
  }

  /** Pins the chat, or takes its pin off. */
  async function pin({ id, is_pinned: before }: Pick<ChatSummary, 'id' | 'is_pinned'>): Promise<boolean> {
    const isPinned = !before
    chats.setPinned(id, isPinned)
    const settle = (settled: boolean) => { if (groups.chat(id)?.is_pinned === isPinned) chats.setPinned(id, settled) }
    try {
      await $fetch(`/chats/${id}/${isPinned ? 'pin' : 'unpin'}`, buildApiOptions({ method: 'PATCH' }))
      // Once more: a list that was asked for meanwhile may not know of it.
      settle(isPinned)
      void chats.refreshAfterTurn()
      return true
    } catch (failure) {
      settle(before)
      refuse(t(isPinned ? 'sidebar.errors.pin' : 'sidebar.errors.unpin'), LOG[shell.value].pin, failure)
      return false
    }
  }

  async function remove({ id }: Pick<ChatSummary, 'id'>): Promise<boolean> {
    const isClassic = shell.value === 'classic'
    const failure = await $fetch(`/chats/${id}`, buildApiOptions({ method: 'DELETE' })).then(() => null, (reason: { data?: { message?: string } }) => reason)
    // Gone already, deleted elsewhere: that is what the user wants.
    if (failure && requestStatus(failure) !== 404) {
      if (isClassic) refuse('Ошибка', LOG.classic.remove, failure, failure.data?.message)
      else refuse(t('sidebar.errors.delete'), LOG.next.remove, failure)
      return false
    }
    chats.removeChat(id)
    if (isClassic) await chats.refresh()
    if (currentRoute.value.params.uuid === id) await push('/')
    return true
  }

  return { renamed: readonly(renamed), rename, pin, remove }
}
