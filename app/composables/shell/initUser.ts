/*
 * Turns the stored token into the user's state. Without a token nothing is requested; with one the
 * profile is fetched and split between the user state and the chats store, which takes the
 * balance. Any failure puts the interface into view mode, but only an outage makes the result
 * false and raises the shared unavailable flag. `initialized` is set in every case, so whoever
 * waits for it is not left hanging.
 */
import { forgetTextsOfOthers } from '~/composables/composer/drafts'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'
import { useUserToken } from '~/composables/service/tokens'
import { type UserState, useUserState } from '~/composables/service/useUserState'
import { useSessionEnded } from '~/composables/shell/useSessionEnded'
import { type BalanceRecord, useChatsStore } from '~/stores/chats'
import { isServiceDown, requestStatus } from '~/utils/service/request-status'

/** A service that takes the call and says nothing is as good as away. */
const LONGEST_WAIT = 30_000

/**
 * The balance is left out of the user's fields because it goes to the chats store; the rest is
 * optional, as services may omit fields.
 */
type Profile = Partial<Omit<UserState, 'balance'>> & BalanceRecord

/** Loads the signed-in user. Without a valid token the interface stays in view mode. False when the service is down. */
export async function initUser(): Promise<boolean> {
  const user = useUserState()
  const token = useUserToken()
  user.value.is_guest = false
  user.value.view_mode = !token.value
  // `loadProfile` writes into this same state object and may clear the token through its ref.
  const isUp = !token.value || await loadProfile(user.value, token)
  if (!isUp) useServiceUnavailable().value = true
  user.value.initialized = true
  return isUp
}

async function loadProfile(user: UserState, token: Ref<string | null>): Promise<boolean> {
  // Taken before the request, so the chats store learns how old the balance may be, not when the
  // answer arrived.
  const since = Date.now()
  try {
    const { data } = await $fetch<{ data: Profile }>('/profile', {
      baseURL: useRuntimeConfig().public.apiUrl,
      retry: 0,
      timeout: LONGEST_WAIT,
      headers: { Accept: 'application/json', Authorization: `Bearer ${token.value}` },
    })
    Object.assign(user, profileFields(data))
    // Needs the id that the line above has just written.
    forgetTextsOfOthers(user.id)
    useChatsStore().applyProfileBalance(data, since)
    return true
  } catch (failure) {
    user.view_mode = true
    // Only a 401 says that the token itself is no longer accepted. After other failures, such as a
    // timeout, it is kept for the next attempt.
    if (requestStatus(failure) === 401) {
      token.value = null
      useSessionEnded().value = true
    }
    // True here means the service answered, not that the user was loaded: the app then starts in
    // view mode.
    return !isServiceDown(failure)
  }
}

/** What the profile says about the user; features that older services don't name keep their usual setting. */
function profileFields(profile: Profile): Partial<UserState> {
  // `ref` is a field of the profile here and hides Vue's function of that name.
  const { id, name, email, phone, avatar, avatar_url, domain, ref, created_at, package: plan, organization } = profile
  // `??` replaces only null and undefined, so an explicit `gallery_enabled: false` stays false.
  // Fields are picked by name; others in the answer don't reach the state.
  return {
    id, name, email, phone, avatar, avatar_url, domain, ref, created_at, package: plan, organization,
    gallery_enabled: profile.gallery_enabled ?? true,
    apps_enabled: profile.apps_enabled ?? true,
    own_assistants_enabled: profile.own_assistants_enabled ?? true,
    pricing_page: profile.pricing_page ?? true,
    address_by_name: profile.address_by_name ?? true,
    balance_packages_available: profile.balance_packages_available ?? false,
    has_payments: profile.has_payments ?? false,
    sign_in_notice: profile.sign_in_notice ?? false,
    name_prompt: profile.name_prompt ?? false,
    adult_content: profile.adult_content ?? false,
    personas_enabled: profile.personas_enabled ?? false,
    appearance: profile.appearance ?? null,
    experiments: profile.experiments ?? {},
    locale: profile.locale ?? null,
  }
}
