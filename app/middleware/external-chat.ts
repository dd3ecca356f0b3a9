import { loadChatRecord } from '~/composables/shell/loadChatRecord'
import { useServiceUnavailable } from '~/composables/shell/useServiceUnavailable'
import { useUserState } from '~/composables/shell/useUserState'
import { isUuid } from '~/utils/shell/uuid'

/** As `chat`, for a chat with an external assistant. */
export default defineNuxtRouteMiddleware(async (to) => {
  if (useServiceUnavailable().value) return
  const { external, uuid } = to.params as { external: string; uuid: string }
  const isOpen = isUuid(uuid) && !useUserState().value.view_mode
    && await loadChatRecord(uuid, `/external-assistants/${external}/chats/${uuid}`)
  if (!isOpen) return navigateTo(`/assistant/external/${external}`)
})
