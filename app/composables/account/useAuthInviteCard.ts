import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { useAppStore } from '~/stores/app'

/** Invites whoever isn't signed in: a guest to an account, others to sign in. Both sidebars and the chat's header show it. */
export function useAuthInviteCard() {
  const user = useUserState()
  const domain = useDomainConfig()
  const app = useAppStore()
  const { currentRoute } = useRouter()
  const { t } = useI18n()
  const knownUser = useCookie<unknown>('vesk_known_user')

  const guest = computed(() => user.value.is_guest)
  const returning = computed(() => !guest.value && Boolean(knownUser.value))
  const say = (key: string) => t(`sidebar.authInvite.${key}`)
  const texts = computed(() => {
    if (guest.value) return ['guestTitle', 'guestText']
    if (returning.value) return ['returningTitle', 'returningText']
    return ['signInTitle', domain.value?.access?.free ? 'signInTextFree' : 'signInText']
  })

  function primary() {
    const reason = guest.value ? say('guestReason') : returning.value ? say('returningText') : undefined
    app.requestAuth(reason, currentRoute.value.fullPath)
  }

  return {
    guest, returning, primary,
    title: computed(() => say(texts.value[0]!)),
    text: computed(() => say(texts.value[1]!)),
    primaryLabel: computed(() => say(guest.value ? 'createAccount' : 'signIn')),
    /** For a guest who has an account: the guest's chats don't come along. */
    signInExisting: () => app.requestAuth(say('existingReason'), currentRoute.value.fullPath),
  }
}
