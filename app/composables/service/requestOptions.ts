import { useGuestToken, useUserToken } from '~/composables/service/tokens'
import { useUserState } from '~/composables/service/useUserState'

export interface RequestOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  body?: BodyInit | Record<string, unknown>
  query?: Record<string, unknown>
  headers?: Record<string, string>
  retry?: number
  timeout?: number
  signal?: AbortSignal
}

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
export function buildApiOptions(options: RequestOptions = {}): RequestOptions & { baseURL: string } {
  return {
    baseURL: useRuntimeConfig().public.apiUrl,
    retry: 0,
    headers: { ...commonHeaders(), Authorization: `Bearer ${useApiToken().value ?? ''}` },
    ...options,
  }
}

/** For the public REST API; `authenticatedBase` asks the base of the signed-in one, still without a token. */
export function buildPublicApiOptions(options: RequestOptions = {}, authenticatedBase = false): RequestOptions & { baseURL: string } {
  const { apiUrl } = useRuntimeConfig().public
  return {
    baseURL: authenticatedBase ? apiUrl : `${apiUrl}/public`,
    retry: 0,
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
