import { loadChatRecord } from '~/composables/chat/loadChatRecord'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'
import { isUuid } from '~/utils/kit/uuid'

/** A chat opens with its record at hand. What was written since then the open chat asks for itself. */
export default defineNuxtRouteMiddleware(async (to) => {
  if (useServiceUnavailable().value) return
  const uuid = String(to.params.uuid)
  if (!isUuid(uuid)) return navigateTo('/')
  if (useUserState().value.view_mode) return navigateTo({ path: '/', query: { auth: 'chat', return: to.fullPath } })
  if (!await loadChatRecord(uuid, `/chats/${uuid}`)) return navigateTo('/')
})
