/*
 * Sends users without `apps_enabled` to the start page, unless the service is unavailable.
 */
import { useServiceUnavailable } from '~/composables/shell/useServiceUnavailable'
import { useUserState } from '~/composables/shell/useUserState'

export default defineNuxtRouteMiddleware(() => {
  if (!useServiceUnavailable().value && !useUserState().value.apps_enabled) return navigateTo('/')
})
