import { buildApiOptions } from '~/composables/service/requestOptions'
import { type Locale, useUserState } from '~/composables/service/useUserState'

/** The interface's language: the user's choice is kept in the profile. */
export function useLocaleSwitch() {
  const { $i18n } = useNuxtApp()
  const user = useUserState()
  const locale = computed<Locale>(() => ($i18n.locale.value === 'en' ? 'en' : 'ru'))

  async function set(next: Locale) {
    if (next === locale.value) return
    const isSignedIn = !user.value.view_mode && !user.value.is_guest
    // Before the switch: the guard that follows the profile would turn it back.
    if (isSignedIn) user.value.locale = next
    await $i18n.setLocale(next)
    if (isSignedIn) await $fetch('/profile', buildApiOptions({ method: 'PATCH', body: { locale: next } })).catch(() => {})
  }

  return { locale, options: [{ id: 'ru', label: 'Русский' }, { id: 'en', label: 'English' }] as const, set }
}
