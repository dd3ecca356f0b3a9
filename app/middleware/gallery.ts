/*
 * Sends users without `gallery_enabled` to the start page, unless the service is unavailable.
 */
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserState } from '~/composables/service/useUserState'

export default defineNuxtRouteMiddleware(() => {
  if (!useServiceUnavailable().value && !useUserState().value.gallery_enabled) return navigateTo('/')
})
