import { initUser } from '~/composables/shell/initUser'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'

/** Nobody gets past the sign-in page without signing in, and nobody needs it afterwards. */
export default defineNuxtRouteMiddleware(async (to) => {
  const user = useUserState()
  if (!user.value.initialized) await initUser()
  if (useServiceUnavailable().value) return
  const isLogin = to.path === '/login'
  if (user.value.view_mode && !isLogin) return navigateTo('/login', { replace: true })
  if (!user.value.view_mode && isLogin) return navigateTo('/', { replace: true })
})
