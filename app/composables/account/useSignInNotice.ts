/*
 * Decides whether the notice shows: the user's record must ask for it and the domain must offer
 * sign-in by phone or social network. Opening leads to the account settings, and dismissing clears
 * the flag in the shared user state.
 */
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { useAppStore } from '~/stores/app'

/** Suggests a second way to sign in to whoever has only one. */
export function useSignInNotice() {
  const user = useUserState()
  const domain = useDomainConfig()
  const app = useAppStore()
  const shown = computed(() => user.value.sign_in_notice === true && Boolean(domain.value?.auth.phone_enabled || domain.value?.auth.social_enabled))

  async function dismiss() {
    // Cleared before the request, so the notice goes at once and stays away on this page even if
    // the request fails.
    user.value.sign_in_notice = false
    await $fetch('/profile/sign-in/notice/dismiss', buildApiOptions({ method: 'POST' })).catch(() => {})
  }

  return { shown, open: () => app.openSettings('account'), dismiss }
}
