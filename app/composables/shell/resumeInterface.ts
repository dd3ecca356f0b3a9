import { initUser } from '~/composables/shell/initUser'
import { startForUser } from '~/composables/shell/startForUser'
import { useServiceUnavailable } from '~/composables/service/useServiceUnavailable'

/** Goes on where the pause began: nothing typed or opened is lost. False when the service is still down. */
export async function resumeInterface(): Promise<boolean> {
  if (!await initUser()) return false
  useServiceUnavailable().value = false
  if (useError().value) await clearError()

  // During the pause the guards let everything pass.
  const router = useRouter()
  await router.replace({ ...router.resolve(router.currentRoute.value.fullPath), force: true })

  startForUser()
  return true
}
