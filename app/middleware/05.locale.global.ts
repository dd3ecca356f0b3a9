import { useUserState } from '~/composables/service/useUserState'

/** The interface speaks the language of the signed-in user's profile. */
export default defineNuxtRouteMiddleware(async () => {
  const { view_mode, is_guest, id, locale } = useUserState().value
  if (view_mode || is_guest || !id) return
  const { $i18n } = useNuxtApp()
  const wanted = locale === 'en' ? 'en' : 'ru'
  if ($i18n.locale.value !== wanted) await $i18n.setLocale(wanted)
})
