const YEAR = 365 * 24 * 60 * 60

/** Kept over restarts; signing in writes it, a refused one is dropped. */
export const useUserToken = () => tokenCookie('user_token')
export const useGuestToken = () => tokenCookie('guest_token')

function tokenCookie(name: string) {
  return useCookie<string | null>(name, {
    default: () => null, maxAge: YEAR, secure: true, sameSite: 'lax',
    // A token is text, also one of digits only.
    decode: decodeURIComponent,
  })
}
