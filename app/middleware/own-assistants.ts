/*
 * Sends users without `own_assistants_enabled` to the list of assistants, unless the service is
 * unavailable.
 */
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'

export default defineNuxtRouteMiddleware(() => {
  if (!useServiceUnavailable().value && !useUserState().value.own_assistants_enabled) return navigateTo('/assistants')
})
