import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'

// The start page tells why it asks to sign in.
const REASONS: Record<string, string> = { 'tasks': 'tasks', 'tasks-id': 'tasks', 'my-assistants-id': 'assistant' }

/** For signed-in users, not for guests. */
export default defineNuxtRouteMiddleware((to) => {
  const { view_mode, is_guest } = useUserState().value
  if (useServiceUnavailable().value || (!view_mode && !is_guest)) return
  const auth = REASONS[String(to.name)]
  return navigateTo(auth ? { path: '/', query: { auth, return: to.fullPath } } : '/')
})
