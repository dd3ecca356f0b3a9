import { useServiceUnavailable } from '~/composables/shell/useServiceUnavailable'
import { useUserState } from '~/composables/shell/useUserState'

export default defineNuxtRouteMiddleware(() => {
  if (!useServiceUnavailable().value && !useUserState().value.own_assistants_enabled) return navigateTo('/assistants')
})
