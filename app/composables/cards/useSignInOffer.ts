import { useUserState } from '~/composables/service/useUserState'
import { useAppStore } from '~/stores/app'

/** The assistant needs the user to have an account; whoever has signed in meanwhile only asks again. */
export function useSignInOffer() {
  const user = useUserState()
  const app = useAppStore()
  return {
    needsAccount: computed(() => user.value.is_guest || user.value.view_mode),
    signIn: () => { app.authShown = true },
  }
}
