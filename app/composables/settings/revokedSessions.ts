import { useUserToken } from '~/composables/service/tokens'

/** Sign-ins were ended elsewhere. When this one is among them the app starts anew, signed out. */
export function leaveRevokedSession(sessions: (number | string)[]): boolean {
  const token = useUserToken()
  const session = Number(token.value?.split('|')[0])
  if (!sessions.some((id) => Number(id) === session)) return false
  token.value = null
  reloadNuxtApp({ path: '/', force: true })
  return true
}
