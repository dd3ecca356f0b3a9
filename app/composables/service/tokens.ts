import { createGlobalState } from '@vueuse/core'

const YEAR = 365 * 24 * 60 * 60

// One live value for the whole page: a component's own `useCookie` would hear of changes only later.

/** Kept over restarts; signing in writes it, a refused one is dropped. */
export const useUserToken = createGlobalState(() => tokenCookie('user_token'))
export const useGuestToken = createGlobalState(() => tokenCookie('guest_token'))

function tokenCookie(name: string) {
  return useCookie<string | null>(name, {
    default: () => null, maxAge: YEAR, secure: true, sameSite: 'lax',
    // A token is text, also one of digits only.
    decode: decodeURIComponent,
  })
}
