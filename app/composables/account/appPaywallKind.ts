import { useUserState } from '~/composables/service/useUserState'
import type { AccessKind } from '~/utils/cards/access'

/** What the user needs once nothing is left to spend; nothing can be told before somebody has signed in. */
export function appPaywallKind(): AccessKind | null {
  const { view_mode: isViewing, is_guest: isGuest, organization, package: plan } = useUserState().value
  if (isViewing) return null
  if (isGuest) return 'auth'
  if (organization) return 'organization'
  return plan ? 'topup' : 'subscribe'
}
