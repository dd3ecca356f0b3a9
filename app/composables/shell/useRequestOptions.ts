import type { FetchOptions } from 'ofetch'
import { useGuestToken, useUserToken } from '~/composables/shell/useTokens'
import { useUserState } from '~/composables/shell/useUserState'

export type RequestOptions = Omit<FetchOptions<'json'>, 'baseURL' | 'headers'> & { headers?: Record<string, string> }

/** The bearer token of authenticated calls: none in view mode, the guest's for guests, else the user's. */
export function useApiToken() {
  const user = useUserState()
  const userToken = useUserToken()
  const guestToken = useGuestToken()
  return computed(() => {
    if (user.value.view_mode) return null
    return (user.value.is_guest ? guestToken.value : userToken.value) ?? null
  })
}

/** For the REST API as the signed-in user. The caller's options replace the built ones key by key. */
export function buildApiOptions<T extends RequestOptions>(options?: T) {
  return {
    baseURL: useRuntimeConfig().public.apiUrl,
    retry: 0 as const,
    headers: { ...commonHeaders(), Authorization: `Bearer ${useApiToken().value ?? ''}` } as Record<string, string>,
    ...options,
  }
}

/** For the public REST API; `authenticatedBase` asks the base of the signed-in one, still without a token. */
export function buildPublicApiOptions<T extends RequestOptions>(options?: T, authenticatedBase = false) {
  const { apiUrl } = useRuntimeConfig().public
  return {
    baseURL: authenticatedBase ? apiUrl : `${apiUrl}/public`,
    retry: 0 as const,
    headers: commonHeaders(),
    ...options,
  }
}

// Browsers set `Referer` themselves and ignore the one given here.
function commonHeaders(): Record<string, string> {
  return {
    Accept: 'application/json',
    'Accept-Language': useNuxtApp().$i18n.locale.value,
    Referer: window.location.origin,
  }
}
