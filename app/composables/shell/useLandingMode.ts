/*
 * Combines the switch, the visitor's state and the path into one computed value. While the switch
 * is false the result is false everywhere, and neither user nor path is looked at.
 */
import { useUserState } from '~/composables/service/useUserState'
import { isLandingPath } from '~/utils/look/route-sets'

/** Public pages as landing pages for visitors: switched off. */
export function landingEnabled() {
  return computed(() => false)
}

export function useLandingMode() {
  const enabled = landingEnabled()
  const user = useUserState()
  const { currentRoute } = useRouter()
  return computed(() => enabled.value && (user.value.view_mode || user.value.is_guest) && isLandingPath(currentRoute.value.path))
}
