/*
 * Opens a chat only if its id is well formed, the user isn't in view mode and the record loads,
 * checked in that order; otherwise leads to that assistant's page.
 */
import { loadChatRecord } from '~/composables/chat/loadChatRecord'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'
import { isUuid } from '~/utils/kit/uuid'

/** As `chat`, for a chat with an external assistant. */
export default defineNuxtRouteMiddleware(async (to) => {
  // No redirect during an outage, and no record is loaded.
  if (useServiceUnavailable().value) return
  const { external, uuid } = to.params as { external: string; uuid: string }
  const isOpen = isUuid(uuid) && !useUserState().value.view_mode
    && await loadChatRecord(uuid, `/external-assistants/${external}/chats/${uuid}`)
  if (!isOpen) return navigateTo(`/assistant/external/${external}`)
})
