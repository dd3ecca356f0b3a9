import { loadChatRecord } from '~/composables/shell/loadChatRecord'
import { useServiceUnavailable } from '~/composables/shell/useServiceUnavailable'
import { useUserState } from '~/composables/shell/useUserState'
import { isUuid } from '~/utils/shell/uuid'

/** A chat opens with its record at hand. What was written since then the open chat asks for itself. */
export default defineNuxtRouteMiddleware(async (to) => {
  if (useServiceUnavailable().value) return
  const uuid = String(to.params.uuid)
  if (!isUuid(uuid)) return navigateTo('/')
  if (useUserState().value.view_mode) return navigateTo({ path: '/', query: { auth: 'chat', return: to.fullPath } })
  if (!await loadChatRecord(uuid, `/chats/${uuid}`)) return navigateTo('/')
})
